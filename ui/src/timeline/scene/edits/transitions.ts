// Transitions between clips that touch.
import { isCaption, isSound } from '../clips'
import { isFilm, laneKey, lanesOf } from '../lanes'
import { refuseLocked } from '../locks'
import type { Clip, Edit, Scene, Transition } from '../scene'

export const transitions: Record<Transition['kind'], { name: string; dirs?: Transition['dir'][] }> = {
  dissolve: { name: '겹쳐 녹이기' },
  'dip-black': { name: '검정 거쳐가기' },
  'dip-white': { name: '흰색 거쳐가기' },
  push: { name: '밀기', dirs: ['left', 'right', 'up', 'down'] },
  slide: { name: '미끄러지기', dirs: ['left', 'right', 'up', 'down'] },
  wipe: { name: '닦아내기', dirs: ['left', 'right', 'up', 'down'] },
  iris: { name: '원형 닦아내기', dirs: ['open', 'close'] },
  'zoom-in': { name: '확대 넘김' },
  'zoom-out': { name: '축소 넘김' },
  blur: { name: '흐림 넘김' },
}

export interface Cut {
  left: Clip
  right: Clip
}
export const cutsOf = (clips: readonly Clip[]): Cut[] =>
  clips.flatMap((right, at) => {
    const left = clips[at - 1]
    return left &&
      left.end_frame === right.start_frame &&
      !isSound(right) &&
      !isCaption(right) &&
      right.kind !== 'camera'
      ? [{ left, right }]
      : []
  })

// If films and the titles above them change at the same frame, the cut of the films counts.
export function nearestCut<Some extends Cut>(cuts: readonly Some[], frame: number): Some | undefined {
  const way = ({ right }: Cut) => Math.abs(right.start_frame - frame) + (isFilm(right) ? 0 : 0.5)
  return [...cuts].sort((a, b) => way(a) - way(b))[0]
}

const allCuts = (scene: Scene) => lanesOf(scene).flatMap(({ clips }) => cutsOf(clips))

// Transitions can't be longer than half of each clip on both sides.
const longest = ({ left, right }: Cut) =>
  2 * Math.floor(Math.min(left.end_frame - left.start_frame, right.end_frame - right.start_frame) / 2)

// Adds or changes transitions before the given clips. Only given members change, and null removes the transition.
export const putTransition =
  (later: readonly string[], change: Partial<Transition> | null): Edit =>
  scene => {
    const cuts = new Map(allCuts(scene).map(cut => [cut.right.id, cut]))
    const wanted = new Set(later)
    const clips = [...cuts.values()].flatMap(({ right }) => (wanted.has(right.id) ? right : []))
    refuseLocked(scene, clips)
    return {
      ...scene,
      tracks: scene.tracks.map(clip => {
        const cut = cuts.get(clip.id)
        if (!wanted.has(clip.id) || !cut || clip.locked) return clip
        const { transition_in, ...rest } = clip
        if (!change) return rest
        const next: Transition = { kind: 'dissolve', frames: Math.round(scene.fps / 2), ...transition_in, ...change }
        const { dirs } = transitions[next.kind]
        if (!dirs) delete next.dir
        else if (!dirs.includes(next.dir)) next.dir = dirs[0]
        return {
          ...rest,
          transition_in: { ...next, frames: Math.max(2, Math.min(longest(cut), Math.round(next.frames))) },
        }
      }),
    }
  }

function leftsIn({ tracks }: Scene) {
  const byEnd = new Map(tracks.map(clip => [`${laneKey(clip)} ${clip.end_frame}`, clip]))
  return (right: Clip) => byEnd.get(`${laneKey(right)} ${right.start_frame}`)
}
// Removes transitions between clips that have been separated, also if others have taken their places, and shortens those
// that have become too long. Every edit ends with this, so that none has to look after transitions itself.
export function keptTransitions(before: Scene, after: Scene): Scene {
  if (after.tracks === before.tracks || !after.tracks.some(clip => clip.transition_in)) return after
  const [leftBefore, leftOf] = [leftsIn(before), leftsIn(after)]
  const old = new Map(before.tracks.map(clip => [clip.id, clip]))
  const owners = new Map(before.tracks.map(clip => [clip.transition_in, clip])) // also of those that pass to another part
  const now = new Map(after.tracks.map(clip => [clip.id, clip]))
  const length = (clip: Clip) => clip.end_frame - clip.start_frame
  // If the earlier clip was split, its last part has taken its place.
  const isSame = (left: Clip, was: Clip) => {
    const first = now.get(was.id)
    return (
      left.id === was.id || (!old.has(left.id) && left.label === was.label && !(first && length(first) >= length(was)))
    )
  }
  const tracks = after.tracks.map(right => {
    const { transition_in, ...rest } = right
    if (!transition_in) return right
    const left = leftOf(right)
    if (!left) return rest
    const was = owners.get(transition_in) ?? old.get(right.id)
    const leftWas = was?.transition_in && leftBefore(was)
    if (leftWas && !isSame(left, leftWas)) return rest
    const most = longest({ left, right })
    return transition_in.frames <= most
      ? right
      : { ...rest, transition_in: { ...transition_in, frames: Math.max(2, most) } }
  })
  return tracks.every((clip, at) => clip === after.tracks[at]) ? after : { ...after, tracks }
}

// Returns the clips that are still there but have lost their transition, because the clip before them is elsewhere now.
export function partedFrom(before: Scene, after: Scene): Clip[] {
  if (after.tracks === before.tracks || !before.tracks.some(clip => clip.transition_in)) return []
  const [leftBefore, leftOf] = [leftsIn(before), leftsIn(after)]
  const now = new Map(after.tracks.map(clip => [clip.id, clip]))
  return before.tracks.flatMap(clip => {
    const [right, left] = [now.get(clip.id), clip.transition_in && leftBefore(clip)]
    return left && right && !right.transition_in && now.has(left.id) && leftOf(right)?.id !== left.id ? [right] : []
  })
}
