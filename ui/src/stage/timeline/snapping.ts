// A drag in time stops at the nearest line that one of the moved edges comes close to.
export function snapped(by: number, edges: number[], lines: number[], reach: number): number {
  let best = by
  let least = reach
  for (const edge of edges) {
    for (const line of lines) {
      const far = Math.abs(line - edge - by)
      if (far <= least) [least, best] = [far, line - edge]
    }
  }
  return best
}
