// Finds speech in the film's own sounds, so that music can be quieter there.
import type { EditorMediaEntry, SpeechTranscript } from '../../native/commands'
import { isSound, lastOf, mapClips, startOf } from '../scene/clips'
import { soundRuns, type Run } from '../scene/edits/story'
import type { Clip, Edit, Scene } from '../scene/scene'
import { playsOn } from '../transcript/words'
import { without } from '../scene/stretches'

const breath = 0.4 // seconds between two words of the same sentence
const round = (seconds: number) => Math.round(seconds * 100) / 100

type Said = [start: number, end: number][] // seconds of the file
export function saidIn({ words }: Pick<SpeechTranscript, 'words'>): Said {
  const all: Said = []
  for (const { start, end } of words) {
    const last = all.at(-1)
    if (last && start - last[1] < breath) last[1] = Math.max(last[1], round(end))
    else all.push([round(start), round(end)])
  }
  return all
}

// Without a speech model only pauses are known. The user has them found where somebody speaks, so that everything
// between them is speech.
export const saidWithoutWords = (heard: Pick<SpeechTranscript, 'pauses' | 'seconds'>): Said =>
  playsOn(heard)
    ? []
    : without(
        heard.pauses.map(([from, to]) => [round(from), round(to)]),
        0,
        round(heard.seconds),
      )

const isUnknown = ({ sound }: Clip) => !sound || !!sound.said
// Returns sounds that nobody has classified yet.
export const unknownSounds = ({ tracks }: Scene): Clip[] =>
  tracks.filter(clip => isSound(clip) && !clip.muted && isUnknown(clip))

// By its pauses alone, music sounds like speech. But who wants it to be lowered has some, so the longest sound under most of
// the film is music, if the film has no other. `hasWords` tells where a speech model has listened.
export function songUnder(scene: Scene, hasWords: (clip: Clip) => boolean): string[] {
  const all = mapClips(scene, clip => (isUnknown(clip) ? { ...clip, sound: undefined } : clip))
  const heard = all.tracks.filter(clip => isSound(clip) && !clip.muted)
  if (heard.some(({ sound }) => sound?.role === 'bgm')) return []
  const lasts = ({ clips }: Run) => lastOf(clips) - startOf(clips)
  const song = soundRuns(all)
    .filter(({ clips, isMusic }) => isMusic && !clips.some(clip => clip.link_id || clip.muted || hasWords(clip)))
    .sort((a, b) => lasts(b) - lasts(a))[0]?.clips
  return song && song.length < heard.length ? song.map(({ id }) => id) : []
}

export const noteSpeech =
  (mediaOf: (clip: Clip) => EditorMediaEntry | undefined, saidBy: (media: EditorMediaEntry) => Said): Edit =>
  scene => {
    const unknown = new Set(unknownSounds(scene))
    return mapClips(scene, clip => {
      const media = unknown.has(clip) && !clip.locked ? mediaOf(clip) : undefined
      const said = media ? saidBy(media) : []
      if (!said.length || JSON.stringify(said) === JSON.stringify(clip.sound?.said)) return clip
      return { ...clip, sound: { role: 'voice', said } }
    })
  }
