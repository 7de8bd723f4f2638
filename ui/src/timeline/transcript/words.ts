// The spoken words of a film, and the pauses and fillers that can be removed from it.
import { playingTime, sourceTime } from '../../frames/player/source'
import type { EditorMediaEntry, SpeechTranscript } from '../../native/commands'
import type { Clip, MediaParams, Scene } from '../scene/scene'

export interface Word {
  is: 'word' | 'filler' | 'pause'
  id: string // stays the same wherever the clip is moved
  text: string // with corrections. Empty if the text was merged into a neighbour
  heard: string
  speech: string // the file with the speech
  from: number // frames of the film, not always whole
  to: number
}
// The words of a clip, with the pauses between them.
export interface Passage {
  clip: Clip
  media: EditorMediaEntry
  words: Word[] | null // null if it hasn't been transcribed
  onlyPauses: boolean // somebody may speak everywhere between them
}

// ---- Converts a time in a clip's source to a frame of the film

export function frameAtSource(clip: Clip, seconds: number, fps: number): number {
  const { source_offset: from = 0, source_span: span, start_frame, end_frame } = clip
  const params = clip.params as MediaParams
  const played = params.reverse && span !== undefined ? from + span - seconds : seconds - from
  return Math.min(end_frame, Math.max(start_frame, start_frame + playingTime(span ?? 0, params, played) * fps))
}

// ---- Words

const sounds = /^(어+|음+|으+음*|흠+|u+m+|u+h+|e+r+m*|h+m+)$/i
const hesitations = /^(그|뭐|저|막|그니까)$/ // only fillers if a pause follows: "그, 뭐,"
export function isFiller(text: string): boolean {
  const [, word = '', stop = ''] = /^(.*?)([.,…~!?]*)$/.exec(text.trim()) ?? []
  return sounds.test(word) || (!!stop && hesitations.test(word))
}

const least = 0.4 // seconds: shorter pauses aren't noticeable

export type Corrections = NonNullable<Scene['corrections']>
const none: Corrections = {}

export function heardWords(clip: Clip, heard: SpeechTranscript, fps: number, corrections = none): Word[] {
  const speech = `${clip.params.media_id}`
  const times = [sourceTime(clip, 0, 0), sourceTime(clip, (clip.end_frame - clip.start_frame) / fps, 0)]
  const [first, last] = [Math.min(...times), Math.max(...times)]
  const place = (start: number, end: number) => {
    const [a, b] = [frameAtSource(clip, start, fps), frameAtSource(clip, end, fps)]
    return { from: Math.min(a, b), to: Math.max(a, b) }
  }
  const said = heard.words
    .filter(({ start, end }) => (start + end) / 2 > first && (start + end) / 2 < last)
    .map(({ text, start, end }): Word => {
      const id = `${speech} ${start}`
      const corrected = corrections[id]
      return {
        is: corrected === undefined && isFiller(text) ? 'filler' : 'word',
        id,
        text: corrected ?? text.trim(),
        heard: text.trim(),
        speech,
        ...place(start, end),
      }
    })
  const pauses = heard.pauses
    .map(([start, end]) => [Math.max(start, first), Math.min(end, last)] as const)
    .filter(([start, end]) => end - start >= least)
    .map(([start, end]): Word => ({
      is: 'pause',
      id: `${speech} pause ${start}`,
      text: '',
      heard: '',
      speech,
      ...place(start, end),
    }))
  return [...said, ...pauses].sort((a, b) => a.from + a.to - b.from - b.to)
}

// Words are only computed again when their clip, transcript or corrections change.
const kept = new WeakMap<Clip, { heard: SpeechTranscript; fps: number; corrections: Corrections; words: Word[] }>()
function keptWords(clip: Clip, heard: SpeechTranscript, fps: number, corrections = none): Word[] {
  const known = kept.get(clip)
  if (known?.heard === heard && known.fps === fps && known.corrections === corrections) return known.words
  const words = heardWords(clip, heard, fps, corrections)
  kept.set(clip, { heard, fps, corrections, words })
  return words
}

// Music and sound effects from the library contain no speech.
const maySpeak = ({ kind, muted, sound }: Clip) =>
  kind === 'audio' && !muted && sound?.role !== 'bgm' && sound?.role !== 'sfx'

// Music and noise are silent only before they begin and after they end. They hide whether somebody speaks.
export const playsOn = ({ pauses, seconds }: Pick<SpeechTranscript, 'pauses' | 'seconds'>) =>
  seconds >= 15 && pauses.every(([start, end]) => start < 0.1 || end > seconds - 0.1)

export const passagesOf = (
  { tracks, fps, corrections }: Scene,
  mediaOf: (clip: Clip) => EditorMediaEntry | undefined,
  heard: (media: EditorMediaEntry) => SpeechTranscript | undefined,
  hasWords: (media: EditorMediaEntry) => boolean,
): Passage[] =>
  tracks
    .filter(maySpeak)
    .sort((a, b) => a.start_frame - b.start_frame)
    .flatMap((clip): Passage[] => {
      const media = mediaOf(clip)
      if (!media?.has_audio || media.missing) return []
      const known = heard(media)
      if (!known) return [{ clip, media, words: null, onlyPauses: false }]
      const hasOnlyPauses = !hasWords(media)
      const isHidden = hasOnlyPauses && playsOn(known)
      const words = isHidden && !clip.link_id ? [] : keptWords(clip, known, fps, corrections)
      return [{ clip, media, words, onlyPauses: hasOnlyPauses && !isHidden }]
    })

// Finds a text and returns the first and last word of each match.
export function findText(words: readonly Word[], text: string): [number, number][] {
  const plain = (text: string) =>
    text
      .normalize('NFC')
      .toLowerCase()
      .replace(/[\s.,…~!?]+/g, '')
  const wanted = plain(text)
  if (!wanted) return []
  const [letters, owners]: [string[], number[]] = [[], []]
  words.forEach((word, at) => {
    for (const letter of plain(word.text)) {
      letters.push(letter)
      owners.push(at)
    }
  })
  const all = letters.join('')
  const found: [number, number][] = []
  for (let at = all.indexOf(wanted); at >= 0; at = all.indexOf(wanted, at + wanted.length))
    found.push([owners[at]!, owners[at + wanted.length - 1]!])
  return found
}

// ---- Removing pauses and fillers

export type Stretch = [from: number, to: number] // in frames, the end isn't included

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
    const others = passages.filter(other => other !== passage && overlap(other.clip, passage.clip)).flatMap(spokenIn)
    const breath = (tidy.keep / 2) * fps
    return speechCuts(passage, tidy, fps).flatMap(({ at, words }) => {
      const spoken = others.filter(([from, to]) => from < at[1] && to > at[0])
      if (spoken.length && words.some(({ is }) => is !== 'pause')) return []
      return spoken
        .reduce(
          (silent, [from, to]) =>
            silent.flatMap(([start, end]): Stretch[] =>
              to + breath <= start || from - breath >= end
                ? [[start, end]]
                : [
                    [start, Math.floor(from - breath)],
                    [Math.ceil(to + breath), end],
                  ],
            ),
          [at],
        )
        .filter(([from, to]) => to - from > (spoken.length ? (tidy.longest - tidy.keep) * fps : 0))
        .map(at => ({ at, words }))
    })
  })
const overlap = (a: Clip, b: Clip) => a.start_frame < b.end_frame && b.start_frame < a.end_frame

// Returns where somebody speaks, or may speak if only the pauses are known.
const spokenIn = (passage: Passage): Stretch[] =>
  passage.onlyPauses
    ? betweenPauses(passage)
    : (passage.words ?? []).filter(({ is }) => is === 'word').map(({ from, to }) => [from, to])
export function betweenPauses({ clip, words }: Passage): Stretch[] {
  const pauses = (words ?? []).filter(({ is }) => is === 'pause')
  const edges = [clip.start_frame, ...pauses.flatMap(({ from, to }) => [from, to]), clip.end_frame]
  return edges.flatMap((from, at): Stretch[] => (at % 2 || from >= edges[at + 1]! ? [] : [[from, edges[at + 1]!]]))
}
