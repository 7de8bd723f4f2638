// The spoken words of a film, and the pauses between them.
import { playingTime, sourceTime } from '../../frames/player/source'
import type { EditorMediaEntry, SpeechTranscript } from '../../native/commands'
import type { Clip, MediaParams, Scene } from '../scene/scene'
import type { Stretch } from '../scene/stretches'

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

// Returns what goes when neighbouring words are deleted. Between pauses without a word, somebody may speak whose words
// aren't known.
export function stretchesOf(words: readonly Word[]): Stretch[] {
  const gone = words.every(({ is }) => is === 'pause') ? words : [{ from: words[0]!.from, to: words.at(-1)!.to }]
  return gone.map(({ from, to }) => [Math.round(from), Math.round(to)])
}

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
