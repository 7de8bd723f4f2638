// Our own fonts for scenes and components that name them: a frame can load nothing, so they come with its style sheet.
// Most come in pieces, of which it gets those that hold its letters.
import webFonts from './web-fonts.json'

interface OwnFont {
  family: string
  load: () => Promise<string>
  base: string // of the addresses in the sheet
}

const sheet = (path: string) => async () => (await fetch(path)).text()
const webFolder = (family: string) => `/google-fonts/${family.toLowerCase().replaceAll(' ', '-')}/`
const fonts: OwnFont[] = [
  {
    family: 'Pretendard',
    load: sheet('/studio-fonts/pretendard/pretendardvariable-dynamic-subset.css'),
    base: '/studio-fonts/pretendard/',
  },
  {
    family: 'JetBrains Mono',
    load: async () =>
      `@font-face { font-family: "JetBrains Mono"; font-weight: 100 800; src: url(jetbrains-mono-latin-wght-normal.woff2) format("woff2") }`,
    base: '/studio-fonts/jetbrains-mono/',
  },
  ...Object.keys(webFonts).map(family => ({
    family,
    load: sheet(`${webFolder(family)}index.css`),
    base: webFolder(family),
  })),
]
// As people and films name them.
export const ownFonts = fonts.map(({ family }) => family)

// As their Korean makers name them.
export const koreanNames: Record<string, string> = {
  'Black And White Picture': '흑백사진',
  'Black Han Sans': '검은고딕',
  'Do Hyeon': '도현체',
  Dongle: '동글',
  Gaegu: '개구체',
  'Gamja Flower': '감자꽃마을',
  'Gowun Batang': '고운바탕',
  'Gowun Dodum': '고운돋움',
  Hahmlet: '함렡',
  Jua: '주아체',
  'Nanum Gothic': '나눔고딕',
  'Nanum Myeongjo': '나눔명조',
  'Noto Sans KR': '본고딕',
  'Noto Serif KR': '본명조',
  Pretendard: '프리텐다드',
  Sunflower: '해바라기',
}

// "Inter" isn't meant where a text says "Interview". Most aren't in it at all, which is known much sooner.
export const fontsIn = (text: string) =>
  ownFonts.filter(family => text.includes(family) && new RegExp(`\\b${family}\\b`).test(text))

// For a page that shows words in a font of these. The page itself has the two others.
export const sheetOf = (family: string) => (family in webFonts ? `${webFolder(family)}index.css` : undefined)

// Of a rule without ranges all letters count.
export function holds(rule: string, letters: Set<number>): boolean {
  const ranges = rule.match(/unicode-range:\s*([^;}]+)/)?.[1]
  if (!ranges) return true
  return ranges.split(',').some(range => {
    const [from, to = from] = range
      .trim()
      .slice(2)
      .split('-')
      .map(text => parseInt(text, 16)) as [number, number?]
    for (const letter of letters) if (letter >= from && letter <= to!) return true
    return false
  })
}

// Each piece is read once: a page may show many frames.
const pieces = new Map<string, Promise<string>>()
async function read(address: string): Promise<string> {
  const bytes = new Uint8Array(await (await fetch(address)).arrayBuffer())
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return `url(data:font/woff2;base64,${btoa(text)})`
}
async function inline(rule: string, base: string): Promise<string> {
  const [whole, path] = rule.match(/url\(["']?([^"')]+)["']?\)/)!
  const { href } = new URL(path!, location.origin + base)
  const piece = pieces.get(href) ?? read(href)
  pieces.set(href, piece)
  piece.catch(() => pieces.delete(href))
  return rule.replace(whole, await piece)
}

export async function fontsFor(text: string): Promise<string> {
  const letters = new Set([...text].map(letter => letter.codePointAt(0)!))
  const named = fontsIn(text)
  const rules = await Promise.all(
    fonts
      .filter(({ family }) => named.includes(family))
      .map(async ({ load, base }) => {
        const fitting = (await load()).match(/@font-face\s*{[^}]*}/g)!.filter(rule => holds(rule, letters))
        return Promise.all(fitting.map(rule => inline(rule, base)))
      }),
  )
  return rules.flat().join('\n')
}
