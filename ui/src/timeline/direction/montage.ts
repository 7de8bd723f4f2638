// Arranges films and pictures one after another, each lasting a number of beats.
import { linkedWith } from '../scene/clips'
import { trim } from '../scene/edits/cut'
import { placeClips } from '../scene/edits/place'
import { shifted } from '../scene/edits/shift'
import type { LengthOf } from '../scene/edits/source'
import type { Clip, Edit, Scene } from '../scene/scene'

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
    const rest = { ...scene, tracks: scene.tracks.filter(({ id }) => !moved.has(id)) }
    return placeClips(clips)(rest)
  }
