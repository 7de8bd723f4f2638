let count = 0
// Returns an id that isn't used in the film yet.
export const newId = (start: string) => `${start}-${Date.now().toString(36)}${(count++).toString(36)}`
