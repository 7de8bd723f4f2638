// Finds the clips that are visible at a frame, and their order from bottom to top.
import { isCaption, laneKey } from '../../timeline/scene/clips'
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
  other?: Seen // the clip on the other side of the cut, if it is visible
}
export interface Seen {
  clip: Clip
  height: number // its place from bottom to top
  fade: number // the opacity that results from its fades
  cut?: Cut
}

// Transition modules cover the whole picture. Below them, lanes lie as the timeline shows them.
export const isOverAll = ({ kind }: Clip) => kind === 'transition'
// Cameras don't move these, so that captions can be read wherever the camera looks.
export const isFixed = (clip: Clip) => isOverAll(clip) || isCaption(clip)
const fromBottom = (a: Clip, b: Clip) =>
  +isOverAll(a) - +isOverAll(b) || +isCaption(a) - +isCaption(b) || (a.layer ?? 1) - (b.layer ?? 1)

// Returns the first frame of a transition that lasts some frames around a cut.
export const firstOf = (cut: number, frames: number) => cut - Math.floor(frames / 2)

// Two adjoining clips with a transition between them.
interface Joint {
  leaves: Clip
  arrives: Clip
  transition: Transition
}
interface Arranged {
  clips: Clip[] // from bottom to top
  hasSolo: boolean
  joints: Joint[]
  open: ReadonlySet<Clip> // begin with a transition, so they don't fade in
  closed: ReadonlySet<Clip> // end with one
}
const arranged = new WeakMap<readonly Clip[], Arranged>()

function arrange({ tracks }: Scene): Arranged {
  const known = arranged.get(tracks)
  if (known) return known
  const clips = tracks.filter(isDrawn).sort(fromBottom),
    place = (clip: Clip, frame: number) => `${laneKey(clip)} ${frame}`,
    byEnd = new Map(clips.flatMap(clip => (clip.kind === 'camera' ? [] : [[place(clip, clip.end_frame), clip]]))),
    joints = clips.flatMap(arrives => {
      const { transition_in: transition, start_frame, params } = arrives,
        leaves = byEnd.get(place(arrives, start_frame))
      return leaves && transition && transition.frames > 0 && !params?.ground ? [{ leaves, arrives, transition }] : []
    }),
    grounds = clips.filter(({ params }) => params?.ground)
  if (grounds.length) joints.push(...joints.flatMap(joint => groundsOf(joint, grounds)))
  const made = {
    clips,
    hasSolo: clips.some(clip => clip.solo),
    joints,
    open: new Set(joints.map(({ arrives }) => arrives)),
    closed: new Set(joints.map(({ leaves }) => leaves)),
  }
  arranged.set(tracks, made)
  return made
}

// The blurred background of a film comes and goes with it. If only one of the two films has one, it changes places with
// the other film itself.
function groundsOf({ leaves, arrives, transition }: Joint, grounds: Clip[]): Joint[] {
  const of = (film: Clip, end: 'start_frame' | 'end_frame') =>
      grounds.find(ground => ground[end] === film[end] && ground.params.media_id === film.params?.media_id),
    [last, next] = [of(leaves, 'end_frame'), of(arrives, 'start_frame')]
  return last || next ? [{ leaves: last ?? leaves, arrives: next ?? arrives, transition }] : []
}

// Returns the visible clips from bottom to top. Includes cameras, since they move the picture.
export function seenAt(scene: Scene, frame: number, only?: readonly string[]): Seen[] {
  const { clips, hasSolo, joints, open, closed } = arrange(scene),
    cuts = joints.flatMap(joint => {
      const { frames } = joint.transition,
        begin = firstOf(joint.arrives.start_frame, frames),
        progress = (frame - begin + 0.5) / frames
      return frame >= begin && progress < 1 ? [{ ...joint, progress }] : []
    }),
    changing = new Set(cuts.flatMap(({ leaves, arrives }) => [leaves, arrives])),
    isThere = (clip: Clip) => changing.has(clip) || (frame >= clip.start_frame && frame < clip.end_frame),
    isShown = (clip: Clip) =>
      !clip.muted && (only ? only.includes(clip.id) : !hasSolo || !!clip.solo || (clip.layer ?? 1) <= 0),
    part = (frames: number, length = 0) => (length > 0 ? Math.min(1, Math.max(0, frames / length)) : 1),
    seen = clips
      .filter(clip => isThere(clip) && isShown(clip))
      .map((clip, height): Seen => {
        const { start_frame, end_frame, fade_in, fade_out } = clip,
          begins = open.has(clip) ? 1 : part(frame - start_frame + 0.5, fade_in),
          ends = closed.has(clip) ? 1 : part(end_frame - frame - 0.5, fade_out)
        return { clip, height, fade: Math.min(begins, ends) }
      })
  for (const { leaves, arrives, transition, progress } of cuts) {
    const [last, next] = [leaves, arrives].map(clip => seen.find(one => one.clip === clip))
    // The clip that arrives lies above the other one. All others stay where they are.
    if (
      last &&
      next &&
      last.height > next.height &&
      laneKey(leaves) === laneKey(arrives) &&
      isOverAll(leaves) === isOverAll(arrives)
    )
      [last.height, next.height] = [next.height, last.height]
    if (last) last.cut ??= { transition, progress, arrives: false, other: next }
    if (next) next.cut ??= { transition, progress, arrives: true, other: last }
  }
  return seen.sort((a, b) => a.height - b.height)
}
