// The text and the picture in the first seconds of a film, and versions of the film with others. Versions are films of
// their own, so locks don't matter.
import type { EditorMediaEntry } from '../../../native/commands'
import { isLogo } from '../../../brand/logo'
import type { Module } from '../../../frames/player/protocol'
import { shownText } from '../called'
import { isCaption, isMedia, mapClips } from '../clips'
import type { Clip, Edit, Scene } from '../scene'
import { split } from './cut'

export const hookSeconds = 3

export interface Hook {
  words?: { clip: Clip; key: string; text: string }
  film?: Clip
}
export interface Opening {
  text?: string
  media?: EditorMediaEntry
}
type ModuleOf = (clip: Clip) => Pick<Module, 'params_schema' | 'default_params'> | undefined

// Captions tell what is said, and straps who says it.
const isOpening = (clip: Clip) =>
  !isMedia(clip) && clip.kind !== 'camera' && !isCaption(clip) && clip.module_id !== 'name-strap'

// Finds the earliest text, the largest if several start together, and the earliest picture, the lowest if several do.
export function hookOf(scene: Scene, moduleOf: ModuleOf): Hook {
  const first = scene.tracks
    .filter(clip => clip.start_frame < hookSeconds * scene.fps && !clip.muted && clip.kind !== 'audio')
    .sort((a, b) => a.start_frame - b.start_frame)
  const words = first
    .filter(isOpening)
    .flatMap(clip => {
      const module = moduleOf(clip)
      const words = shownText(clip, module)
      const size = Number(clip.params.size ?? module?.default_params.size ?? 0) || 1
      return words ? [{ clip, ...words, room: size * words.text.length }] : []
    })
    .sort((a, b) => a.clip.start_frame - b.clip.start_frame || b.room - a.room)[0]
  const film = first
    .filter(clip => clip.kind === 'media' && !isLogo(clip) && !clip.params.ground)
    .sort((a, b) => a.start_frame - b.start_frame || a.layer - b.layer)[0]
  return { ...(words && { words }), ...(film && { film }) }
}

// Only the first seconds get the new picture. A blurred background is changed with it.
export const withOpening =
  ({ words, film }: Hook, { text, media }: Opening): Edit =>
  scene => {
    let next = scene
    if (text !== undefined) {
      if (!words) throw new Error(`첫 ${hookSeconds}초에 글이 없어요. 글을 먼저 놓아 주세요`)
      next = mapClips(next, clip =>
        clip.id === words.clip.id ? { ...clip, params: { ...clip.params, [words.key]: text } } : clip,
      )
    }
    if (!media) return next
    if (!film) throw new Error(`첫 ${hookSeconds}초에 영상이나 사진이 없어요`)
    if (media.kind === 'audio') throw new Error(`영상이나 사진이 아니에요: ${media.name}`)
    const seconds = media.kind === 'video' ? Math.min(hookSeconds, media.duration) : hookSeconds
    const same = next.tracks.filter(
      clip =>
        clip.kind === 'media' && clip.params.media_id === film.params.media_id && clip.start_frame === film.start_frame,
    )
    const ids = same.map(({ id }) => id)
    const end = Math.max(film.start_frame + 1, Math.round(seconds * scene.fps))
    next = split(ids, end, true)(next)
    return mapClips(next, clip => (ids.includes(clip.id) ? showing(clip, media, scene.fps) : clip))
  }

function showing(clip: Clip, media: EditorMediaEntry, fps: number): Clip {
  const { speed: _, ramp: __, reverse: ___, freeze: ____, ...params } = clip.params
  const { source_offset: _____, source_span: ______, ...rest } = clip
  return {
    ...rest,
    label: media.name,
    params: { ...params, media_id: media.id },
    ...(media.kind === 'video' && { source_offset: 0, source_span: (clip.end_frame - clip.start_frame) / fps }),
  }
}
