// Divides the transcript into paragraphs: one for each speaker, and a new one at a pause after many sentences.
import type { Passage, Word } from './words'

export interface Paragraph {
  id: string
  name: string // the speaker, or "" if the same one continues
  from: number
  words: { word: Word; at: number }[] // `at` is the number of the word in the whole film
}

const long = 30 // words
const ends = /[.?!。？！…]["'”’]?$/

export function paragraphsOf(passages: readonly Passage[], fps: number): Paragraph[] {
  const all: Paragraph[] = []
  let [speaker, at, full]: [string, number, boolean] = ['', 0, false]
  for (const { clip, media, words } of passages) {
    if (!words) continue
    let paragraph: Paragraph | undefined = media.id === speaker && !full ? all.at(-1) : undefined
    for (const word of words) {
      if (!paragraph) {
        const name = media.id === speaker ? '' : clip.label.replace(/\.\w{2,4}$/, '')
        paragraph = { id: `${clip.id} ${word.id}`, name, from: word.from, words: [] }
        all.push(paragraph)
        speaker = media.id
      }
      paragraph.words.push({ word, at: at++ })
      const before = paragraph.words.at(-2)?.word
      full =
        paragraph.words.length > long &&
        word.is === 'pause' &&
        word.to - word.from > 0.5 * fps &&
        ends.test(before?.text ?? '')
      if (full) paragraph = undefined
    }
  }
  return all
}
