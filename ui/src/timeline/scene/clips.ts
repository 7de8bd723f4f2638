// Clips of a scene: what they are, which belong together, and new ones among them.
import type { Clip, ClipKind, Edit, Scene } from './scene'

export const isSound = ({ kind }: Clip) => kind === 'audio'
export const isMedia = ({ kind }: Clip) => kind === 'media' || kind === 'audio'
// Captions lie on a lane of their own, wherever the speech is.
export const captionModule = 'caption'
export const isCaption = ({ module_id }: Clip) => module_id === captionModule

// Where new clips lie, unless the user says otherwise.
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

// Free in this scene, and in all that undo can bring back.
export const newId = (kind: string) => `${kind}-${crypto.randomUUID().slice(0, 8)}`

export const linkedWith = ({ tracks }: Scene, ids: readonly string[]): string[] => {
  const wanted = new Set(ids)
  const links = new Set(tracks.flatMap(clip => (wanted.has(clip.id) && clip.link_id ? [clip.link_id] : [])))
  return tracks.filter(clip => wanted.has(clip.id) || (clip.link_id && links.has(clip.link_id))).map(({ id }) => id)
}

// What is locked holds all that it is linked to: sound and picture stay together.
export function heldIn({ tracks }: Scene): (clip: Clip) => boolean {
  const links = new Set(tracks.flatMap(({ locked, link_id }) => (locked && link_id ? link_id : [])))
  return ({ locked, link_id }) => !!locked || (!!link_id && links.has(link_id))
}

// The clips that `edit` gives back as they were stay shared.
export function mapClips(scene: Scene, edit: (clip: Clip) => Clip): Scene {
  const tracks = scene.tracks.map(edit)
  return tracks.every((clip, at) => clip === scene.tracks[at]) ? scene : { ...scene, tracks }
}
// Locked clips never change.
export function editClips(scene: Scene, ids: readonly string[], edit: (clip: Clip) => Clip): Scene {
  const wanted = new Set(ids)
  return mapClips(scene, clip => (wanted.has(clip.id) && !clip.locked ? edit(clip) : clip))
}

// Some clips linked to none but each other, and an edit that takes them so.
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
