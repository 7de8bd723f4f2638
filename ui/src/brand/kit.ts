// The look and language of a brand.
export interface Kit {
  id?: string // missing if it was never saved
  name: string
  logo: string // path of the file, or "" for none
  colors: KitColors
  font: string // for titles
  body_font: string
  voice: string
  words: string[] // words to use
  avoid: string[] // words to avoid
  handle: string
  cta: string
  // Set by the program
  main?: boolean
  logo_missing?: boolean
}
export interface KitColors {
  background: string // "#RRGGBB", like all of them
  text: string
  accent: string
  second: string
}

export const newKit = (): Kit => ({
  name: '',
  logo: '',
  colors: { background: '#14323F', text: '#F9ECD9', accent: '#FF9A5C', second: '#7FB7B0' },
  font: 'Pretendard',
  body_font: 'Pretendard',
  voice: '',
  words: [],
  avoid: [],
  handle: '',
  cta: '',
})

export const isColor = (value: unknown): value is string =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value.trim())
const textOf = (value: unknown, usual = '') => (typeof value === 'string' ? value : usual)
const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.filter((one): one is string => typeof one === 'string' && !!one.trim()) : []

// Reads a stored kit, which may come from anywhere. Missing values are those of a new kit.
export function readKit(stored: unknown): Kit {
  const from = { ...(stored as Record<string, unknown>) }
  const usual = newKit()
  const colors = { ...(from.colors as Record<string, unknown>) }
  const color = (name: keyof KitColors) =>
    isColor(colors[name]) ? colors[name].trim().toUpperCase() : usual.colors[name]
  return {
    ...from, // keeps members that others have added
    name: textOf(from.name),
    logo: textOf(from.logo),
    colors: { background: color('background'), text: color('text'), accent: color('accent'), second: color('second') },
    font: textOf(from.font, usual.font),
    body_font: textOf(from.body_font, usual.body_font),
    voice: textOf(from.voice),
    words: textsOf(from.words),
    avoid: textsOf(from.avoid),
    handle: textOf(from.handle),
    cta: textOf(from.cta),
  }
}

// The program's own fonts have different names in pages.
export const faceOf = (font: string) => `"${font}", "${font} Variable", var(--sans)`
