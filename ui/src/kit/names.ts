// Returns the first free name, with a number if necessary.
export function freeName(base: string, taken: Iterable<string>): string {
  const names = new Set(taken)
  for (let number = 1; ; number++) {
    const name = number === 1 ? base : `${base} ${number}`
    if (!names.has(name)) return name
  }
}
