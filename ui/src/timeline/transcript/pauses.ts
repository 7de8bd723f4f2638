// Finds the pauses and fillers that can be removed from speech, and where somebody speaks.
import { overlap } from '../scene/clips'
import { joined, without, type Stretch } from '../scene/stretches'
import type { Passage, Word } from './words'

export interface Tidy {
  pauses: boolean
  fillers: boolean
  longest: number // seconds: longer pauses are shortened
  keep: number // seconds that remain of a shortened pause
  spared: ReadonlySet<string>
}
export interface SpeechCut {
  at: Stretch
  words: Word[]
}

// Finds the pauses and fillers to remove. Pauses on both sides of a filler count as one, so that only one short pause
// remains.
export function speechCuts({ clip, words, onlyPauses }: Passage, tidy: Tidy, fps: number): SpeechCut[] {
  const near = 0.15 * fps
  const runs: Word[][] = []
  for (const word of words ?? []) {
    const goes = word.is === 'pause' ? tidy.pauses : word.is === 'filler' && tidy.fillers
    if (!goes || tidy.spared.has(word.id)) continue
    const last = runs.at(-1)
    if (last && word.from - last.at(-1)!.to < near) last.push(word)
    else runs.push([word])
  }
  const said = (words ?? []).filter(word => word.is === 'word' || tidy.spared.has(word.id))
  const scrap = onlyPauses ? 0.2 : 0.5 // seconds. A "yes" may be short, a click or a knock is shorter
  return closed(
    runs.flatMap(run => cutsIn(run, tidy, fps)),
    [clip.start_frame, clip.end_frame],
    ([from, to]) => to - from < scrap * fps && !said.some(word => word.from < to - 1 && word.to > from + 1),
  ).flatMap(({ at: [from, to], words }) => {
    const at: Stretch = [Math.ceil(from - 1e-3), Math.floor(to + 1e-3)]
    return at[1] - at[0] > 1 ? [{ at, words }] : []
  })
}
// Joins cuts if the part between them is very short and has no words.
function closed(cuts: SpeechCut[], [start, end]: Stretch, isScrap: (at: Stretch) => boolean): SpeechCut[] {
  const all: SpeechCut[] = []
  for (const { at, words } of cuts) {
    const last = all.at(-1)
    const before = last ? last.at[1] : start
    if (last && isScrap([before, at[0]]))
      all[all.length - 1] = { at: [last.at[0], at[1]], words: [...last.words, ...words] }
    else
      all.push({ at: [!last && isScrap([start, at[0]]) ? start : Math.max(start, at[0]), Math.min(end, at[1])], words })
  }
  const last = all.at(-1)
  if (last && isScrap([last.at[1], end])) last.at = [last.at[0], end]
  return all
}
function cutsIn(run: Word[], { longest, keep }: Tidy, fps: number): SpeechCut[] {
  const [first, last] = [run[0]!, run.at(-1)!]
  const silence = run.filter(({ is }) => is === 'pause').reduce((sum, { from, to }) => sum + to - from, 0) / fps
  if (silence <= longest + 1e-3)
    return run.filter(({ is }) => is === 'filler').map(word => ({ at: [word.from, word.to], words: [word] }))
  const [before, behind] = [first, last].map(({ is }) => Number(is === 'pause')) as [number, number]
  const breath = (keep * fps) / Math.max(1, before + behind)
  return [{ at: [first.from + before * breath, last.to - behind * breath], words: run }]
}

// Returns everything that would be removed, except where somebody else is speaking.
export const planned = (passages: readonly Passage[], tidy: Tidy, fps: number): SpeechCut[] =>
  passages.flatMap(passage => {
    const others = passages
      .filter(other => other !== passage && overlap(other.clip, passage.clip) > 0)
      .flatMap(spokenIn)
    const breath = (tidy.keep / 2) * fps
    return speechCuts(passage, tidy, fps).flatMap(({ at, words }) => {
      const spoken = others.filter(([from, to]) => from < at[1] && to > at[0])
      if (spoken.length && words.some(({ is }) => is !== 'pause')) return []
      const heard = joined(spoken.map(([from, to]) => [Math.floor(from - breath), Math.ceil(to + breath)]))
      return without(heard, ...at)
        .filter(([from, to]) => to - from > (spoken.length ? (tidy.longest - tidy.keep) * fps : 0))
        .map(at => ({ at, words }))
    })
  })

// Returns where somebody speaks, or may speak if only the pauses are known.
const spokenIn = (passage: Passage): Stretch[] =>
  passage.onlyPauses
    ? betweenPauses(passage)
    : (passage.words ?? []).filter(({ is }) => is === 'word').map(({ from, to }) => [from, to])
export const betweenPauses = ({ clip, words }: Passage): Stretch[] =>
  without(
    (words ?? []).flatMap(({ is, from, to }): Stretch[] => (is === 'pause' ? [[from, to]] : [])),
    clip.start_frame,
    clip.end_frame,
  )
