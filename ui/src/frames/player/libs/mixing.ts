// Blends two values: numbers, colours, or texts that differ only in their numbers.
import { alphaOf, styleColor } from '../../../kit/color/color'

const number = /-?(?:\d*\.)?\d+(?:e[-+]?\d+)?/gi

function channels(text: string): string | undefined {
  if (!/^(#[\da-f]{3,8}|[a-z]+|(rgb|hsl)a?\([^)]*\))$/i.test(text) || !CSS.supports('color', text)) return undefined
  const color = styleColor(text)
  return `rgba(${[1, 3, 5].map(at => parseInt(color.slice(at, at + 2), 16))},${alphaOf(color)})`
}

const neutral = (text: string) =>
  text.replace(/([a-z-]*)\(([^()]*)\)/gi, (_, name: string, inner: string) => {
    const one = /brightness|contrast|saturate|opacity|scale/.test(name)
    return `${name}(${inner.replace(number, one ? '1' : '0')})`
  })

export type Mix = (k: number) => unknown

export function mixer(from: unknown, to: unknown): Mix {
  if (typeof from === 'number' && typeof to === 'number') return k => from + (to - from) * k
  let [a, b] = [String(from).trim(), String(to).trim()]
  const colors = [channels(a), channels(b)]
  if (colors[0] && colors[1]) [a, b] = colors as [string, string]
  if (a === 'none' && b !== 'none') a = neutral(b)
  if (b === 'none' && a !== 'none') b = neutral(a)
  const [starts, ends] = [a.match(number) ?? [], b.match(number) ?? []].map(list => list.map(Number)) as [
    number[],
    number[],
  ]
  if (!ends.length || starts.length !== ends.length || a.replace(number, '0') !== b.replace(number, '0'))
    return k => (k < 1 ? from : to)
  const whole = !!colors[0]
  return k => {
    if (k === 1) return to
    let at = 0
    return b.replace(number, () => {
      const value = starts[at]! + (ends[at]! - starts[at]!) * k
      return `${whole && at++ % 4 < 3 ? Math.round(value) : (whole || at++, Math.round(value * 1e4) / 1e4)}`
    })
  }
}
