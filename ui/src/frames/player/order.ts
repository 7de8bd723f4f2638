// Finds the clips that are visible at a frame, and their order from bottom to top.
import type { Clip, Scene, Transition } from '../../timeline/scene/scene'

const isDrawn = ({ kind }: Clip) => kind !== 'audio'

// In old scenes, a clip's end was its last frame instead of the frame after it. `starts` are the starts of the visible
// clips.
export const endIsIncluded = (end: number, starts: ReadonlySet<number>, total: number) =>
  end === total - 1 || (starts.has(end + 1) && !starts.has(end))

export function halfOpen(scene: Scene): Scene {
  if (scene.half_open === true) return scene
  const starts = new Set(scene.tracks.filter(isDrawn).map(clip => clip.start_frame))
  const tracks = scene.tracks.map(clip =>
    clip.kind !== 'camera' && endIsIncluded(clip.end_frame, starts, scene.total_frames)
      ? { ...clip, end_frame: clip.end_frame + 1 }
      : clip,
  )
  return { ...scene, tracks, half_open: true }
}

export interface Cut {
  transition: Transition
  progress: number // 0 to 1
  arrives: boolean // false for the clip that leaves
  next: Clip // the clip that arrives
}
export interface Seen {
  clip: Clip
  height: number // higher clips are in front
  cut?: Cut
}

// Returns the clip that ends where `clip` starts.
const before = (clips: Clip[], clip: Clip) =>
  clips.find(one => one.layer === clip.layer && one.end_frame === clip.start_frame && one.kind !== 'camera')

function cutsAt(clips: Clip[], frame: number): Map<Clip, Cut> {
  const cuts = new Map<Clip, Cut>()
  for (const clip of clips) {
    const transition = clip.transition_in
    if (!transition || transition.frames <= 0) continue
    const begin = clip.start_frame - Math.floor(transition.frames / 2),
      progress = (frame - begin + 0.5) / transition.frames
    if (frame < begin || progress >= 1) continue
    const leaving = before(clips, clip)
    if (!leaving) continue
    cuts.set(clip, { transition, progress, arrives: true, next: clip })
    cuts.set(leaving, { transition, progress, arrives: false, next: clip })
  }
  return cuts
}

// Includes cameras, since they move the picture.
export function seenAt(scene: Scene, frame: number, only?: readonly string[]): Seen[] {
  const clips = scene.tracks.filter(isDrawn),
    solo = clips.some(clip => clip.solo),
    cuts = cutsAt(clips, frame)
  const seen: Seen[] = []
  clips.forEach((clip, at) => {
    const cut = cuts.get(clip)
    if (clip.muted || (!cut && (frame < clip.start_frame || frame >= clip.end_frame))) return
    if (only ? !only.includes(clip.id) : solo && !clip.solo && (clip.layer ?? 1) > 0) return
    const height = (clip.kind === 'transition' ? 20000 : 1000) + 100 * (clip.layer ?? 1) + Math.min(at, 99)
    seen.push({ clip, height, ...(cut && { cut }) })
  })
  return seen
}
