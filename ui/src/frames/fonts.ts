// Embeds the program's fonts in the style sheets of scenes and components that use them, since frames can't load any
// files. Each font contains only the letters that are needed.
import { shippedFamilies, shippedFonts, type ShippedFont } from '../kit/fonts/shipped'

// "Interview" doesn't mention the font "Inter". Most names don't occur at all, which `includes` finds out much faster.
export const fontsIn = (text: string) =>
  shippedFamilies.filter(family => text.includes(family) && new RegExp(`\\b${family}\\b`).test(text))

const between = (first: number, last: number) =>
  String.fromCodePoint(...Array.from({ length: last - first + 1 }, (_, i) => first + i))
// Scripts and styles can also produce digits, signs and capitals that aren't in the text.
const usual = `${between(0x20, 0xff)}${between(0x2010, 0x2044)}€₩™←↑→↓−`
export const lettersOf = (text: string) =>
  [...new Set([usual, text, text.toUpperCase(), text.toLowerCase(), text.normalize('NFC')].join(''))].sort().join('')

async function ruleOf({ family, file, weight, italic }: ShippedFont, text: string, letters: string): Promise<string> {
  const { call } = await import('../native/native') // imported only here, since tests run without a page
  const bytes = new Uint8Array(await call('design_page_font', { font: file, text: letters }))
  let data = ''
  for (let at = 0; at < bytes.length; at += 0x8000) data += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  // Without this, the web view would make the boldest font even bolder, and its letters would run together.
  const isBoldest = !shippedFonts.some(other => other.family === family && other.weight[1] > weight[1])
  const most = isBoldest ? 1000 : weight[1]
  const look = `font-weight: ${weight[0]} ${most}; font-style: ${italic ? 'italic' : 'normal'}`
  const src = `url(data:font/ttf;base64,${btoa(data)}) format("truetype")`
  // Some pages use a font's second name.
  return [family, `${family} Variable`]
    .filter((name, i) => !i || text.includes(name))
    .map(name => `@font-face { font-family: "${name}"; ${look}; src: ${src} }`)
    .join('\n')
}

export async function fontsFor(text: string): Promise<string> {
  const [named, letters] = [fontsIn(text), lettersOf(text)]
  const wanted = shippedFonts.filter(({ family }) => named.includes(family))
  return (await Promise.all(wanted.map(font => ruleOf(font, text, letters)))).join('\n')
}
