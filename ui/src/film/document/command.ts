// An edit as the program takes it: the operation's name and its arguments.
export type Command = { op: string } & Record<string, unknown>
