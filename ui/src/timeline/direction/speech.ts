// Finds speech in the film's own sounds, so that music can be quieter there.
import type { EditorMediaEntry, SpeechTranscript } from '../../native/commands'
import { mapClips } from '../scene/clips'
import type { Clip, Edit, Scene } from '../scene/scene'

const breath = 0.4 // seconds between two words of the same sentence
const round = (seconds: number) => Math.round(seconds * 100) / 100

export function saidIn({ words }: Pick<SpeechTranscript, 'words'>): [number, number][] {
  const all: [number, number][] = []
  for (const { start, end } of words) {
    const last = all.at(-1)
    if (last && start - last[1] < breath) last[1] = Math.max(last[1], round(end))
    else all.push([round(start), round(end)])
  }
  return all
}

// Returns sounds that nobody has classified yet.
export const unknownSounds = ({ tracks }: Scene): Clip[] =>
  tracks.filter(({ kind, muted, sound }) => kind === 'audio' && !muted && (!sound || !!sound.said))

export const noteSpeech =
  (
    mediaOf: (clip: Clip) => EditorMediaEntry | undefined,
    heard: (media: EditorMediaEntry) => SpeechTranscript | undefined,
  ): Edit =>
  scene => {
    const unknown = new Set(unknownSounds(scene))
    return mapClips(scene, clip => {
      const media = unknown.has(clip) && !clip.locked ? mediaOf(clip) : undefined
      const words = media && heard(media)
      const said = words ? saidIn(words) : []
      if (!said.length || JSON.stringify(said) === JSON.stringify(clip.sound?.said)) return clip
      return { ...clip, sound: { role: 'voice', said } }
    })
  }
