// Finds sounds that were recorded together with the speech, for example by a separate recorder. They must be cut with it
// to stay in time. Music mustn't, and only the pauses tell them apart: it plays on.
import { joined, type Stretch } from '../scene/stretches'
import type { Clip, Scene } from '../scene/scene'
import { betweenPauses } from './pauses'
import type { Passage } from './words'

export function recorders(
  { tracks }: Scene,
  speech: readonly Passage[],
  peaksOf: (clip: Clip) => Uint8Array | undefined,
): Clip[] {
  const known = new Set(speech.map(({ clip }) => clip))
  const sounds = tracks.filter(clip => clip.kind === 'audio' && !clip.sound && !known.has(clip))
  const spoken = joined(speech.flatMap(betweenPauses))
  const pauses = spoken.slice(1).map(([from], at): Stretch => [spoken[at]![1], from])
  // All parts of a file count together, since a short one may have no pause.
  const files = new Map<unknown, Record<'paused' | 'spoken', Loudness>>()
  for (const sound of sounds) {
    const peaks = peaksOf(sound)
    if (!peaks) continue
    const file = files.get(sound.params.media_id) ?? { paused: new Loudness(), spoken: new Loudness() }
    files.set(sound.params.media_id, file)
    for (const stretch of pauses) file.paused.add(sound, peaks, stretch)
    for (const stretch of spoken) file.spoken.add(sound, peaks, stretch)
  }
  return sounds.filter(({ params }) => {
    const file = files.get(params.media_id)
    return file && file.paused.count > 0 && 3 * file.paused.mean < file.spoken.mean
  })
}

class Loudness {
  #sum = 0
  count = 0
  get mean() {
    return this.#sum / Math.max(1, this.count)
  }
  add({ start_frame, end_frame }: Clip, peaks: Uint8Array, [from, to]: Stretch) {
    if (to <= start_frame || from >= end_frame) return
    const at = (frame: number) =>
      Math.max(0, Math.round(((frame - start_frame) / (end_frame - start_frame)) * peaks.length))
    const part = peaks.subarray(at(from), at(to))
    for (const peak of part) this.#sum += peak
    this.count += part.length
  }
}
