// Whether the design canvas was opened since the program started. Otherwise it can't have unsaved work, and there is no
// need to load it.
export const visited = { design: false }
