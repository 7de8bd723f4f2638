// Basics of clips: their kinds, the links between them, and ids for new ones.
import type { Clip, ClipKind, Edit, Scene } from './scene'

export const isSound = ({ kind }: Clip) => kind === 'audio'
export const isMedia = ({ kind }: Clip) => kind === 'media' || kind === 'audio'
// Captions have a lane of their own, wherever the speech is.
export const captionModule = 'caption'
export const isCaption = ({ module_id }: Clip) => module_id === captionModule
// Captions that were made from speech show each word when it is heard, so they never follow other captions.
export const isSpoken = (clip: Clip) => isCaption(clip) && !!clip.params.speech

type Time = Pick<Clip, 'start_frame' | 'end_frame'>
// Returns for how many frames both are there. It is negative if there is time between them.
export const overlap = (a: Time, b: Time) => Math.min(a.end_frame, b.end_frame) - Math.max(a.start_frame, b.start_frame)
// Finds clips near a stretch of time. There may be thousands, for example in a lecture without its pauses.
export function nearby(clips: readonly Clip[]): (time: Time) => readonly Clip[] {
  const parts: Clip[][] = []
  const partsOf = ({ start_frame, end_frame }: Time) => {
    const first = Math.floor(start_frame / 1000)
    return Array.from({ length: Math.floor(end_frame / 1000) - first + 1 }, (_, at) => Math.max(0, first + at))
  }
  for (const clip of clips) for (const part of partsOf(clip)) (parts[part] ??= []).push(clip)
  return time => [...new Set(partsOf(time).flatMap(part => parts[part] ?? []))]
}
// Returns those clips that may say a caption which was made from speech, the likeliest first: sounds before pictures, what
// is heard before what is muted, and then what lasts longest below it.
export function sayers(clips: readonly Clip[], caption: Clip): Clip[] {
  const order = (a: Clip, b: Clip) =>
    Number(isSound(b)) - Number(isSound(a)) ||
    Number(a.muted) - Number(b.muted) ||
    overlap(b, caption) - overlap(a, caption)
  return clips.filter(clip => clip.params.media_id === caption.params.speech && overlap(clip, caption) > 0).sort(order)
}

export type LaneKind = 'caption' | 'picture' | 'sound'
export const laneKind = (clip: Clip): LaneKind => (isSound(clip) ? 'sound' : isCaption(clip) ? 'caption' : 'picture')
// Clips with the same key are in the same lane.
export const laneKey = (clip: Clip) => `${laneKind(clip)} ${clip.layer}`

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

// Returns what may name a file that the clip shows or plays: modules can have several pictures. The speech that a caption
// was made from is neither shown nor heard.
export const filesOf = ({ params: { speech: _, ...values } }: Clip): unknown[] => Object.values(values)

export const isFileId = (value: unknown): value is string => typeof value === 'string' && /^m\d+_\d+$/.test(value)

// Returns groups of clips that belong together, each with the clips that are linked to each other.
export function together(clips: readonly Clip[]): Clip[][] {
  const groups = new Map<string, Clip[]>()
  for (const clip of clips) {
    const key = clip.link_id ? `link ${clip.link_id}` : clip.id
    const group = groups.get(key)
    if (group) group.push(clip)
    else groups.set(key, [clip])
  }
  return [...groups.values()]
}
// Returns the clip that the others of a group go with: a picture rather than its sound or its blurred background.
export const leadOf = (clips: readonly Clip[]): Clip =>
  clips.find(clip => !isSound(clip) && !clip.params.ground) ?? clips.find(clip => !isSound(clip)) ?? clips[0]!
// Leaves out the blurred backgrounds of films that are among the clips. They fill the picture wherever the film is.
export const inFront = (clips: readonly Clip[]): Clip[] => {
  const films = new Set(
    clips.flatMap(clip => (clip.link_id && !isSound(clip) && !clip.params.ground ? clip.link_id : [])),
  )
  return clips.filter(({ params, link_id }) => !params.ground || !films.has(link_id!))
}
export const startOf = (clips: readonly Clip[]) => Math.min(...clips.map(clip => clip.start_frame))
export const lastOf = (clips: readonly Clip[]) => Math.max(...clips.map(clip => clip.end_frame))

// Makes one edit of several.
export const inTurn =
  (edits: readonly Edit[]): Edit =>
  scene =>
    edits.reduce((scene, edit) => edit(scene), scene)

// Clips that `edit` doesn't change stay the same objects, and so does the scene if none changes.
export function mapClips(scene: Scene, edit: (clip: Clip) => Clip): Scene {
  const tracks = scene.tracks.map(edit)
  return tracks.every((clip, at) => clip === scene.tracks[at]) ? scene : { ...scene, tracks }
}
// Edits the given clips, except locked ones. For changes that don't affect when something is seen or heard.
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
