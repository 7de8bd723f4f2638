// Spoken words as captions: where one ends and the next begins.

export interface Spoken {
  text: string // one that begins a new line in its caption has the line's end before it
  from: number // frames of the film, also between two
  to: number
  speech: string // the file in which it is said
}
export interface Division {
  chars: number // letters in a caption
  single: boolean // each word is a caption of its own
}
export const usualDivision: Division = { chars: 14, single: false }

// Two narrow letters take the place of one.
export const widthOf = (text: string) => [...text].length - (text.match(/[\u0021-\u024f]/g)?.length ?? 0) / 2

const breath = 0.4 // seconds of silence that end a caption
const longest = 7 // seconds that one stays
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

// As few captions as can be, about equally long, and rather cut at a comma: nobody wants to read a single last word.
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

export function linesOf(words: readonly Spoken[], { chars, single }: Division, fps: number): Spoken[][] {
  const plain = words.map(word => (word.text.startsWith('\n') ? { ...word, text: word.text.trim() } : word))
  return single ? plain.map(word => [word]) : phrasesOf(plain, fps).flatMap(phrase => divided(phrase, chars, fps))
}
