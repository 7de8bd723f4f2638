// An edit for the program: the name of an operation and its arguments.
export type Command = { op: string } & Record<string, unknown>
