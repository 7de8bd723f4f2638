// Makes clips from files. A film becomes two clips, picture and sound, which are linked.
import { playingTime } from '../../../frames/player/source'
import type { EditorMediaEntry } from '../../../native/commands'
import { isSound, mapClips, newId, usualLayer } from '../clips'
import type { Clip, ClipKind, Edit, MediaParams } from '../scene'
import { spanOf, withEnds } from './source'

const stillLength = 5 // seconds that a picture is shown

export const newClip = (
  kind: ClipKind,
  module_id: string,
  label: string,
  start_frame: number,
  end_frame: number,
): Clip => ({
  id: newId(kind),
  label,
  module_id,
  kind,
  layer: usualLayer[kind],
  start_frame,
  end_frame,
  muted: false,
  force_wireframe: false,
  gizmo_bounds: null,
  transform: null,
  keyframes: [],
  params: {},
})

// Places the clips one after another. `layer` isn't for sounds of films.
export function clipsOf(items: readonly EditorMediaEntry[], fps: number, at: number, layer?: number): Clip[] {
  return items.flatMap(item => {
    const seconds = item.kind === 'image' ? stillLength : item.duration
    const end = at + Math.max(1, Math.floor(seconds * fps + 1e-3))
    const make = (kind: 'media' | 'audio'): Clip => ({
      ...newClip(kind, kind, item.name, at, end),
      ...(layer !== undefined && (kind === 'media' || item.kind === 'audio') && { layer }),
      params: { media_id: item.id },
      ...(item.kind !== 'image' && { source_offset: 0, source_span: (end - at) / fps }),
    })
    const picture = item.kind === 'audio' ? null : make('media')
    const sound = item.kind === 'audio' || (item.kind === 'video' && item.has_audio) ? make('audio') : null
    at = end
    const link = picture && sound && { link_id: newId('link') }
    return [picture, sound].flatMap(clip => (clip ? [{ ...clip, ...link }] : []))
  })
}

export const withFile = (clip: Clip, old: string, media_id: string): Clip => {
  const values = Object.entries(clip.params)
  return values.some(([, value]) => value === old)
    ? { ...clip, params: Object.fromEntries(values.map(([key, value]) => [key, value === old ? media_id : value])) }
    : clip
}
// Ends a clip with its file, unless less than a frame is missing. A part that lies behind the file begins anew.
export function withinFile(clip: Clip, length: number, fps: number): Clip {
  const { source_offset: offset = 0, start_frame: start, params } = clip
  const source_offset = offset > length - 1 / fps ? 0 : offset
  const [span, left] = [spanOf(clip, fps), length - source_offset]
  if (span < left + 1 / fps) return source_offset === offset ? clip : { ...clip, source_offset }
  const frames = Math.floor(playingTime(span, params as MediaParams, left) * fps + 1e-3)
  return { ...withEnds(clip, start, start + Math.max(1, frames), fps), source_offset }
}
// Shows another file wherever one is used, also in values of modules. Cuts stay as they are, but a song that is shorter
// ends earlier, or nobody would see the silence behind it. Clips that are called after the file get its new name.
type File = Pick<EditorMediaEntry, 'id' | 'name'>
export const replaceFile =
  (old: File, { id, name, duration }: File & { duration?: number }): Edit =>
  scene =>
    mapClips(scene, clip => {
      const next = withFile(clip, old.id, id)
      if (next === clip) return clip
      const named = clip.label === old.name ? { ...next, label: name } : next
      return isSound(clip) && !clip.link_id && duration ? withinFile(named, duration, scene.fps) : named
    })
