// Divides spoken words into captions.

export interface Spoken {
  text: string // begins with a line break if the word starts a new line in its caption
  from: number // frames of the film, not always whole
  to: number
  speech: string // the file that contains the speech
}
export interface Division {
  chars: number // the length of a caption in letters
  single: boolean // every word gets its own caption
}
export const usualDivision: Division = { chars: 14, single: false }

// The width of a text in Korean letters. Latin letters count half.
export const widthOf = (text: string) => [...text].length - (text.match(/[\u0021-\u024f]/g)?.length ?? 0) / 2

const breath = 0.4 // seconds: a longer silence ends a caption
const longest = 7 // seconds: the longest time of a caption
const ends = /[.?!…。？！]["'”’)]?$/
const halts = /[,;:、，]["'”’)]?$/

function phrasesOf(words: readonly Spoken[], fps: number): Spoken[][] {
  const all: Spoken[][] = []
  for (const word of words) {
    const before = all.at(-1)?.at(-1)
    const goesOn =
      before && before.speech === word.speech && !ends.test(before.text) && word.from - before.to < breath * fps
    if (goesOn) all.at(-1)!.push(word)
    else all.push([word])
  }
  return all
}

// Divides a phrase into as few captions as possible, of similar length and preferably at commas. A caption with a
// single last word is unpleasant to read.
function divided(phrase: readonly Spoken[], chars: number, fps: number): Spoken[][] {
  const until = [0]
  for (const { text } of phrase) until.push(until.at(-1)! + widthOf(text) + 1)
  const lengthOf = (from: number, to: number) => until[to]! - until[from]! - 1
  const whole = lengthOf(0, phrase.length)
  const wanted = whole / Math.ceil(whole / chars)
  const best: { cost: number; from: number }[] = [{ cost: 0, from: 0 }]
  for (let to = 1; to <= phrase.length; to++) {
    best[to] = { cost: Infinity, from: to - 1 }
    for (let from = to - 1; from >= 0; from--) {
      const fits = lengthOf(from, to) <= chars && phrase[to - 1]!.to - phrase[from]!.from <= longest * fps
      if (!fits && from < to - 1) break
      const halt = to < phrase.length && halts.test(phrase[to - 1]!.text) ? 0.12 : 0
      const cost = best[from]!.cost + 0.4 + ((lengthOf(from, to) - wanted) / chars) ** 2 - halt
      if (cost < best[to]!.cost) best[to] = { cost, from }
    }
  }
  const lines: Spoken[][] = []
  for (let to = phrase.length; to > 0; to = best[to]!.from) lines.unshift(phrase.slice(best[to]!.from, to))
  return lines
}

export function captionLines(words: readonly Spoken[], { chars, single }: Division, fps: number): Spoken[][] {
  const plain = words.map(word => (word.text.startsWith('\n') ? { ...word, text: word.text.trim() } : word))
  return single ? plain.map(word => [word]) : phrasesOf(plain, fps).flatMap(phrase => divided(phrase, chars, fps))
}
