// Colours as "#rrggbbaa", as in documents, and in the form that a picker needs.

// The fill for new things: the first of these that stands out against what is below.
const fills = ['#d9d9d9', '#6b8fd6', '#e0a458']
export function apart(below: string | null): string {
  const parts = (color: string) => [1, 3, 5].map(at => parseInt(color.slice(at, at + 2), 16))
  const away = (a: string, b: string) => Math.hypot(...parts(a).map((value, index) => value - parts(b)[index]!))
  return fills.find(fill => !below || away(fill, below) > 90) ?? fills[0]!
}
// The colour for text on that background.
export function ink(below: string | null): string {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map(at => parseInt((below ?? '#000000').slice(at, at + 2), 16))
  return 0.3 * red + 0.59 * green + 0.11 * blue > 150 ? '#1e1e1eff' : '#ffffffff'
}
export interface Hsva {
  h: number
  s: number
  v: number
  a: number
}

const pair = (hex: string, at: number) => parseInt(hex.slice(at, at + 2), 16) / 255
const byte = (value: number) =>
  Math.round(Math.min(1, Math.max(0, value)) * 255)
    .toString(16)
    .padStart(2, '0')

// The letters that the keys from A to F give while somebody types Korean.
const hangul: Record<string, string> = {
  '\u1106': 'a',
  '\u11b7': 'a',
  '\u1172': 'b',
  '\u110e': 'c',
  '\u11be': 'c',
  '\u110b': 'd',
  '\u11bc': 'd',
  '\u1103': 'e',
  '\u1104': 'e',
  '\u11ae': 'e',
  '\u1105': 'f',
  '\u11af': 'f',
  '\u11b1': 'fa',
}

// Reads what a user typed: three, six or eight digits. Without alpha digits, `alpha` is used.
export function readColor(text: string, alpha = 'ff'): string | null {
  const letters = [...text.trim().normalize('NFKD')].map(letter => hangul[letter] ?? letter)
  const digits = letters.join('').replace(/^#/, '').toLowerCase()
  if (!/^[0-9a-f]+$/.test(digits)) return null
  if (digits.length === 3) return `#${[...digits].map(digit => digit + digit).join('')}${alpha}`
  if (digits.length === 6) return `#${digits}${alpha}`
  return digits.length === 8 ? `#${digits}` : null
}

// Reads any colour that style sheets know, such as "white" or "rgb(0 0 0 / 50%)". Others are transparent.
let pen: CanvasRenderingContext2D | undefined
export function styleColor(text: string): string {
  if (/^#[0-9a-f]{6}$/i.test(text)) return `${text.toLowerCase()}ff`
  pen ??= document.createElement('canvas').getContext('2d')!
  pen.fillStyle = 'transparent'
  pen.fillStyle = text
  const told = `${pen.fillStyle}` // "#rrggbb", or "rgba(…)" if it has alpha
  if (told.startsWith('#')) return `${told}ff`
  const [red = 0, green = 0, blue = 0, alpha = 0] = (told.match(/[\d.]+/g) ?? []).map(Number)
  return `#${[red / 255, green / 255, blue / 255, alpha].map(byte).join('')}`
}

export const alphaOf = (color: string) => pair(color, 7)
export const withAlpha = (color: string, alpha: number) => color.slice(0, 7) + byte(alpha)

// Mixes two colours, channel by channel.
export const mix = (from: string, to: string, part: number) =>
  `#${[1, 3, 5, 7].map(at => byte(pair(from, at) + (pair(to, at) - pair(from, at)) * part)).join('')}`

export function toHsva(color: string): Hsva {
  const [r, g, b] = [pair(color, 1), pair(color, 3), pair(color, 5)]
  const v = Math.max(r, g, b)
  const range = v - Math.min(r, g, b)
  const turn = !range ? 0 : v === r ? ((g - b) / range + 6) % 6 : v === g ? (b - r) / range + 2 : (r - g) / range + 4
  return { h: turn * 60, s: v ? range / v : 0, v, a: alphaOf(color) }
}

export function fromHsva({ h, s, v, a }: Hsva): string {
  const channel = (offset: number) => {
    const k = (offset + h / 60) % 6
    return byte(v - v * s * Math.max(0, Math.min(k, 4 - k, 1)))
  }
  return `#${channel(5)}${channel(3)}${channel(1)}${byte(a)}`
}
