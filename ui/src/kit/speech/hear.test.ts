import { expect, test } from 'vitest'
import type { SpeechTranscript, SpeechWord } from '../../native/commands'
import { hearWords } from './hear'

const word = (text: string, start: number, end = start + 0.3): SpeechWord => ({ text, start, end })

test('a stretch begins at the last pause of the one before', async () => {
  const asked: [number, number][] = []
  const hear = async (start: number, duration: number): Promise<SpeechTranscript> => {
    asked.push([start, duration])
    // A word every ten seconds, and a pause shortly before each.
    const times = Array.from({ length: 31 }, (_, index) => index * 10).filter(
      time => time >= start && time < start + duration,
    )
    return {
      seconds: duration,
      pauses: times.filter(time => time > start).map(time => [time - start - 2, time - start - 1]),
      words: times.map(time => word(`${time}`, time - start)),
    }
  }
  const words = await hearWords({ start: 5, end: 300 }, hear, () => true)
  expect(asked).toEqual([
    [5, 120],
    [118.5, 120],
    [228.5, 71.5],
  ])
  expect(words.map(({ text }) => text)).toEqual(Array.from({ length: 29 }, (_, index) => `${index * 10 + 10}`))
  expect(words[12]!.start).toBe(130)

  asked.length = 0
  await hearWords({ start: 0, end: 300 }, hear, () => false) // cancelled
  expect(asked.length).toBe(1)
})
