// Arranges films and pictures one after another, each lasting a number of beats.
import { isSound, isSpoken, linkedWith, mapClips, overlap } from '../scene/clips'
import { endedAt, isSong } from '../scene/edits/closing'
import { trim } from '../scene/edits/cut'
import { placeClips } from '../scene/edits/place'
import { shifted } from '../scene/edits/shift'
import { reach, withEnds, type LengthOf } from '../scene/edits/source'
import { seenEnd } from '../scene/edits/story'
import type { Clip, Edit, Scene } from '../scene/scene'

type Span = Pick<Clip, 'start_frame' | 'end_frame'>

// Titles stay over the pictures that they belong to, and as long as there is room. So do films, as far as they reach.
function above(title: Clip, was: Span, is: Span, fps: number, lengthOf: LengthOf): Clip {
  const [length, room] = [title.end_frame - title.start_frame, is.end_frame - is.start_frame]
  const offset = Math.max(0, Math.min(title.start_frame - was.start_frame, room - length))
  const next = shifted(title, is.start_frame + offset - title.start_frame)
  const end = title.end_frame === was.end_frame ? is.end_frame : Math.min(is.end_frame, next.end_frame)
  return withEnds(next, next.start_frame, Math.min(end, Math.max(next.end_frame, reach(next, fps, lengthOf).end)), fps)
}

// Returns the first and last picture that a title belongs to: the one that it is mostly over, or several that follow each
// other, such as the parts of a film with a freeze.
function under(title: Clip, pictures: readonly Clip[]): [Clip, Clip] | [] {
  const middle = (title.start_frame + title.end_frame) / 2
  const one = pictures.find(clip => clip.start_frame <= title.start_frame && middle < clip.end_frame)
  if (one) return [one, one]
  const all = pictures.filter(clip => overlap(clip, title) > 0)
  const [first, last] = [all[0], all.at(-1)]
  if (!first || !last || first.start_frame > title.start_frame || last.end_frame < title.end_frame) return []
  return pictures.indexOf(last) - pictures.indexOf(first) === all.length - 1 ? [first, last] : []
}

// A film that is too short gets fewer beats, but at least one.
export const montage =
  (ids: readonly string[], beats: readonly number[], every: number, lengthOf: LengthOf): Edit =>
  scene => {
    const known = new Map(scene.tracks.map(clip => [clip.id, clip]))
    const chosen = ids.flatMap(id => known.get(id) ?? []).filter(({ kind, locked }) => kind === 'media' && !locked)
    if (!chosen.length) return scene
    const first = Math.min(...chosen.map(({ start_frame }) => start_frame))
    // If the next beat is near, the first clip starts where it was, so that there is nothing black before it.
    const next = beats.findIndex(frame => frame >= first)
    const isNear = next >= 0 && beats[next]! - first <= (beats[next + 1] ?? 0) - beats[next]!
    const points = isNear ? [first, ...beats.slice(next + 1)] : beats.slice(next < 0 ? beats.length : next)
    let beat = 0
    const moved = new Map<string, Clip>()
    for (const clip of chosen) {
      if (points[beat + 1] === undefined) break
      // Edited without the other clips, so that nothing is in the way.
      const links = new Set(linkedWith(scene, [clip.id]))
      let own: Scene = { ...scene, tracks: scene.tracks.filter(({ id }) => links.has(id)) }
      const start = points[beat]!
      for (let count = Math.min(every, points.length - 1 - beat); count >= 1; count--) {
        const length = points[beat + count]! - start
        const edge = { edge: 'end', by: length - (clip.end_frame - clip.start_frame) } as const
        const next = trim(clip.id, edge, lengthOf)(own)
        const now = next.tracks.find(({ id }) => id === clip.id)!
        if (now.end_frame - now.start_frame < length && count > 1) continue
        own = next
        beat += count
        break
      }
      for (const one of own.tracks) moved.set(one.id, shifted(one, start - clip.start_frame))
    }
    if (!moved.size) return scene
    const lowest = Math.min(...chosen.map(({ layer }) => layer))
    const clips = [...moved.values()].map(clip => (clip.kind === 'media' ? { ...clip, layer: lowest } : clip))
    const titles = scene.tracks.flatMap(title => {
      if (moved.has(title.id) || title.locked || title.link_id || isSound(title) || isSpoken(title)) return []
      const [first, last] = under(title, chosen)
      const [from, to] = [moved.get(first?.id ?? ''), moved.get(last?.id ?? '')]
      if (!first || !last || !from || !to) return []
      const span = (a: Clip, b: Clip): Span => ({ start_frame: a.start_frame, end_frame: b.end_frame })
      return above(title, span(first, last), span(from, to), scene.fps, lengthOf)
    })
    const gone = new Set([...moved.keys(), ...titles.map(({ id }) => id)])
    const rest = { ...scene, tracks: scene.tracks.filter(({ id }) => !gone.has(id)) }
    return songsEnd(seenEnd(scene), placeClips(titles)(placeClips(clips)(rest)))
  }

// Music that lay under the whole film still does, and isn't heard behind the last picture.
const songsEnd = (was: number, scene: Scene): Scene => {
  const end = seenEnd(scene)
  const isUnder = (clip: Clip) => isSong(clip) && !clip.locked && clip.end_frame === was
  return mapClips(scene, clip => (isUnder(clip) ? (endedAt(clip, end, scene.fps) ?? clip) : clip))
}
