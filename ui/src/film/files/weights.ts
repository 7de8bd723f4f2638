// The weight of a font that has only one. Pages know it from the name of its file, such as "NotoSansKR-Bold.otf".
import type { Font } from '../document/document'

const weights: [name: RegExp, weight: number][] = [
  [/(extra|ultra)[- _]?light/i, 200],
  [/(semi|demi)[- _]?bold/i, 600],
  [/(extra|ultra)[- _]?bold|heavy/i, 800],
  [/thin/i, 100],
  [/light/i, 300],
  [/medium/i, 500],
  [/bold/i, 700],
  [/black/i, 900],
]
// Letters that a font lacks come from others in the weight that it has, whatever the text asks for. Lighter ones are made
// bold instead.
export function shownWeight(wanted: number, family: string, fonts: readonly Font[] = []): number {
  const file = fonts.find(font => font.family === family)?.path.replace(/^.*\//, '')
  // Names of families such as "Black Han Sans" come before the hyphen.
  const style = /-(.+)$/.exec(file ?? '')?.[1] ?? ''
  return Math.max(wanted, weights.find(([name]) => name.test(style))?.[1] ?? 0)
}
