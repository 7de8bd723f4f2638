// Stretches of the film's time.
export type Stretch = [from: number, to: number] // in frames, the end isn't included

// Sorts stretches and joins those that touch or overlap.
export function joined(stretches: readonly Stretch[]): Stretch[] {
  const all: Stretch[] = []
  for (const [from, to] of [...stretches].sort((a, b) => a[0] - b[0])) {
    const last = all.at(-1)
    if (last && from <= last[1]) last[1] = Math.max(last[1], to)
    else all.push([from, to])
  }
  return all
}

// Returns what is left of a time without these parts, which are in order.
export function without(parts: readonly Stretch[], start: number, end: number): Stretch[] {
  const edges = [start, ...parts.flat(), end]
  return edges.flatMap((from, at): Stretch[] => (at % 2 || from >= edges[at + 1]! ? [] : [[from, edges[at + 1]!]]))
}
