let count = 0
// An id that nothing in the film has yet.
export const newId = (start: string) => `${start}-${Date.now().toString(36)}${(count++).toString(36)}`
