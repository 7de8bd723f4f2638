// Recognizes the words in a sound of any length.
import type { SpeechTranscript, SpeechWord } from '../../native/commands'

const stretch = 120 // seconds that are recognized at once

// Recognizes a sound piece by piece. Each piece begins at the last pause of the previous one, so that no word is cut.
export async function hearWords(
  range: { start: number; end: number },
  hear: (start: number, duration: number) => Promise<SpeechTranscript>,
  tell: (words: SpeechWord[], until: number) => boolean,
) {
  const words: SpeechWord[] = []
  for (let at = range.start; range.end - at > 0.05;) {
    const duration = Math.min(stretch, range.end - at)
    const heard = await hear(at, duration)
    const last = at + duration > range.end - 0.05 || heard.seconds < duration - 0.5 // or the file ends
    const pause = heard.pauses.findLast(([from, to]) => (from + to) / 2 > duration / 2)
    const until = last ? duration : pause ? (pause[0] + pause[1]) / 2 : duration
    for (const word of heard.words)
      if (word.start < until)
        words.push({ text: word.text, start: at + word.start, end: at + Math.min(word.end, until) })
    at += until
    if (!tell([...words], Math.min(at, range.end)) || last) break
  }
  return words
}
