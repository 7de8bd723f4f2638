// The steps of a gradient: colours at offsets from 0 to 1.
import { mix } from './color'

export interface Stop {
  offset: number
  color: string
}

export const ramp = (stops: Stop[]) =>
  `linear-gradient(90deg, ${stops.length === 1 ? `${stops[0]!.color}, ${stops[0]!.color}` : stops.map(stop => `${stop.color} ${stop.offset * 100}%`).join()})`
export const sorted = (stops: Stop[]) => [...stops].sort((a, b) => a.offset - b.offset)

// Returns the gradient's colour at an offset, for a new step there.
export function colorAt(stops: Stop[], offset: number): string {
  const list = sorted(stops)
  const next = list.findIndex(stop => stop.offset > offset)
  const [a, b] = [list[next - 1], list[next]]
  if (!a || !b) return (next < 0 ? list.at(-1) : list[0])!.color
  return mix(a.color, b.color, (offset - a.offset) / (b.offset - a.offset))
}
