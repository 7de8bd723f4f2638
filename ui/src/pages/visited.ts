// Whether the design canvas was opened since the program's start: only then can it hold unsaved work, and asking it
// loads nothing anew.
export const visited = { design: false }
