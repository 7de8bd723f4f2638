// Films use sRGB, so the colours of a Display P3 design are converted to the nearest ones.
import { isRecord } from '../document/read'
import { fromLight, hexOf, toLight } from '../picture/colors'

const rows: readonly (readonly number[])[] = [
  [1.2249, -0.2249, 0],
  [-0.0421, 1.0421, 0],
  [-0.0196, -0.0786, 1.0983],
]

function narrowed(color: string): string {
  const light = [1, 3, 5].map(at => toLight(parseInt(color.slice(at, at + 2), 16) / 255))
  return hexOf(rows.map(row => fromLight(row.reduce((sum, share, at) => sum + share * light[at]!, 0)))) + color.slice(7)
}

const words = ['text', 'name'] // members in which text may look like a colour but isn't
export function withNarrowColors<T>(value: T): T {
  if (typeof value === 'string') return (/^#[0-9a-f]{8}$/.test(value) ? narrowed(value) : value) as T
  if (Array.isArray(value)) return value.map(withNarrowColors) as T
  if (!isRecord(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, part]) => [name, words.includes(name) ? part : withNarrowColors(part)]),
  ) as T
}
