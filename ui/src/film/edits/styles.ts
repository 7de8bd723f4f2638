// The styles of single letters: ranges in order, which never overlap.
import type { Props, StyleRange, Value } from '../document/document'

export const lettersOf = (text: string) => [...new Intl.Segmenter().segment(text)].map(part => part.segment)
// Converts a position in a text field to a number of letters.
export const letterAt = (text: string, place: number) => lettersOf(text.slice(0, place)).length

const same = (a: Props, b: Props) =>
  JSON.stringify(Object.entries(a).sort()) === JSON.stringify(Object.entries(b).sort())

// Sets a property for the letters from `start` to `end`, or removes it if there is no value. All other styles stay.
export function withStyle(
  styles: StyleRange[],
  start: number,
  end: number,
  prop: string,
  value: Value | undefined,
): StyleRange[] {
  const edges = [...new Set([start, end, ...styles.flatMap(style => [style.start, style.end])])].sort((a, b) => a - b)
  const pieces: StyleRange[] = []
  edges.slice(0, -1).forEach((from, index) => {
    const to = edges[index + 1]!
    const { [prop]: old, ...others } = styles.find(style => style.start <= from && style.end >= to)?.props ?? {}
    const inside = from >= start && to <= end
    const kept = inside ? value : old
    const props = kept === undefined ? others : { ...others, [prop]: kept }
    if (!Object.keys(props).length) return
    const last = pieces.at(-1)
    if (last?.end === from && same(last.props, props)) last.end = to
    else pieces.push({ start: from, end: to, props })
  })
  return pieces
}

// Rounds to a size that people would type, such as 24, 32 or 160.
export function roundSize(size: number): number {
  const unit = size < 20 ? 2 : size < 40 ? 4 : size < 100 ? 8 : 10 ** Math.floor(Math.log10(size)) / 5
  return Math.max(8, Math.round(size / unit) * unit)
}
