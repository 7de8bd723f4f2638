// Our own fonts for scenes and components that name them: a frame can load nothing, so they come with its style sheet,
// each with the letters that it needs.
import { shippedFamilies, shippedFonts, type ShippedFont } from '../kit/fonts/shipped'

// "Inter" isn't meant where a text says "Interview". Most aren't in it at all, which is known much sooner.
export const fontsIn = (text: string) =>
  shippedFamilies.filter(family => text.includes(family) && new RegExp(`\\b${family}\\b`).test(text))

const between = (first: number, last: number) =>
  String.fromCodePoint(...Array.from({ length: last - first + 1 }, (_, i) => first + i))
// Scripts and styles also make figures, signs and capitals that stand nowhere.
const usual = `${between(0x20, 0xff)}${between(0x2010, 0x2044)}€₩™←↑→↓−`
export const lettersOf = (text: string) =>
  [...new Set([usual, text, text.toUpperCase(), text.toLowerCase(), text.normalize('NFC')].join(''))].sort().join('')

async function ruleOf({ family, file, weight, italic }: ShippedFont, text: string, letters: string): Promise<string> {
  const { call } = await import('../native/native') // late: tests run without a page
  const bytes = new Uint8Array(await call('design_page_font', { font: file, text: letters }))
  let data = ''
  for (let at = 0; at < bytes.length; at += 0x8000) data += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  // Bolder letters than there are would run together when the web view makes them up.
  const isBoldest = !shippedFonts.some(other => other.family === family && other.weight[1] > weight[1])
  const most = isBoldest ? 1000 : weight[1]
  const look = `font-weight: ${weight[0]} ${most}; font-style: ${italic ? 'italic' : 'normal'}`
  const src = `url(data:font/ttf;base64,${btoa(data)}) format("truetype")`
  // Pages know some by a second name.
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
