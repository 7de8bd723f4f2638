// Our own fonts for a component that names them: it can load nothing, so they come with its style sheet. Of the Korean
// one only the pieces that hold its letters.

const folder = '/studio-fonts/'
const sheets = [
  {
    name: /Pretendard/,
    load: async () => (await fetch(`${folder}pretendard/pretendardvariable-dynamic-subset.css`)).text(),
    base: `${folder}pretendard/`,
  },
  {
    name: /JetBrains Mono/,
    load: async () =>
      `@font-face { font-family: "JetBrains Mono"; font-weight: 100 800; src: url(jetbrains-mono-latin-wght-normal.woff2) format("woff2") }`,
    base: `${folder}jetbrains-mono/`,
  },
  {
    name: /Noto Serif KR/,
    load: async () => (await fetch(`${folder}noto-serif-kr/index.css`)).text(),
    base: `${folder}noto-serif-kr/`,
  },
]
// As people and films name them.
export const ownFonts = ['Pretendard', 'JetBrains Mono', 'Noto Serif KR']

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

async function inline(rule: string, base: string): Promise<string> {
  const [whole, path] = rule.match(/url\(["']?([^"')]+)["']?\)/)!
  const bytes = new Uint8Array(await (await fetch(new URL(path!, location.origin + base))).arrayBuffer())
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return rule.replace(whole, `url(data:font/woff2;base64,${btoa(text)})`)
}

export async function fontsFor(text: string): Promise<string> {
  const letters = new Set([...text].map(letter => letter.codePointAt(0)!))
  const named = sheets.filter(({ name }) => name.test(text))
  const rules = await Promise.all(
    named.map(async ({ load, base }) => {
      const fitting = (await load()).match(/@font-face\s*{[^}]*}/g)!.filter(rule => holds(rule, letters))
      return Promise.all(fitting.map(rule => inline(rule, base)))
    }),
  )
  return rules.flat().join('\n')
}
