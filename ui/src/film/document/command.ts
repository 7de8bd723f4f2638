// An edit for the program: an operation with its fields, as the program's own table describes them.
import type { Edits } from '../../native/commands'

type Op = keyof Edits
type Field = { [Each in Op]: keyof Edits[Each] }[Op]
// Fields of other operations are missing, so that code can ask any command for them.
type Without<Fields> = { [Name in Exclude<Field, keyof Fields>]?: undefined }
export type Command<Some extends Op = Op> = { [Each in Some]: { op: Each } & Edits[Each] & Without<Edits[Each]> }[Some]

// Lets the compiler check a command where it can't see that it is one, such as in `...(visible ? [] : [{ … }])`.
export const asCommand = <Each extends Op>(command: { op: Each } & Edits[Each]) => command as Command<Each>
