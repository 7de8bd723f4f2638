// Basics of clips: their kinds, the links between them, and ids for new ones.
import type { Clip, ClipKind, Edit, Scene } from './scene'

export const isSound = ({ kind }: Clip) => kind === 'audio'
export const isMedia = ({ kind }: Clip) => kind === 'media' || kind === 'audio'
// Captions have a lane of their own, wherever the speech is.
export const captionModule = 'caption'
export const isCaption = ({ module_id }: Clip) => module_id === captionModule

// The layers for new clips.
export const usualLayer: Record<ClipKind, number> = {
  'ui-component': 2,
  'anim-plugin': 4,
  'three-3d': 1,
  'vfx-shader': 0,
  transition: 6,
  media: 1,
  audio: 0,
  camera: 90,
}

// Ids are random, so that they also differ from those of clips that undo can bring back.
export const newId = (kind: string) => `${kind}-${crypto.randomUUID().slice(0, 8)}`

export const linkedWith = ({ tracks }: Scene, ids: readonly string[]): string[] => {
  const wanted = new Set(ids)
  const links = new Set(tracks.flatMap(clip => (wanted.has(clip.id) && clip.link_id ? [clip.link_id] : [])))
  return tracks.filter(clip => wanted.has(clip.id) || (clip.link_id && links.has(clip.link_id))).map(({ id }) => id)
}

// A locked clip also locks everything that is linked to it, so that sound and picture stay together.
export function heldIn({ tracks }: Scene): (clip: Clip) => boolean {
  const links = new Set(tracks.flatMap(({ locked, link_id }) => (locked && link_id ? link_id : [])))
  return ({ locked, link_id }) => !!locked || (!!link_id && links.has(link_id))
}

// Clips that `edit` doesn't change stay the same objects, and so does the scene if none changes.
export function mapClips(scene: Scene, edit: (clip: Clip) => Clip): Scene {
  const tracks = scene.tracks.map(edit)
  return tracks.every((clip, at) => clip === scene.tracks[at]) ? scene : { ...scene, tracks }
}
// Edits the given clips, except locked ones.
export function editClips(scene: Scene, ids: readonly string[], edit: (clip: Clip) => Clip): Scene {
  const wanted = new Set(ids)
  return mapClips(scene, clip => (wanted.has(clip.id) && !clip.locked ? edit(clip) : clip))
}

// Separates some clips from the clips that they are linked to. Links among them stay.
export function unlinked(scene: Scene, ids: readonly string[]): Scene {
  const own = new Set(ids)
  const links = new Set(scene.tracks.flatMap(({ id, link_id }) => (own.has(id) && link_id ? link_id : [])))
  return mapClips(scene, clip =>
    clip.link_id && links.has(clip.link_id) && !own.has(clip.id) ? { ...clip, link_id: undefined } : clip,
  )
}
export const alone =
  (ids: readonly string[], edit: Edit): Edit =>
  scene => {
    const bare = unlinked(scene, ids)
    const after = edit(bare)
    if (after === bare) return scene
    const links = new Map(
      scene.tracks.flatMap((clip, at) => (clip === bare.tracks[at] ? [] : [[clip.id, clip.link_id]])),
    )
    return mapClips(after, clip => (links.has(clip.id) ? { ...clip, link_id: links.get(clip.id) } : clip))
  }
