// Decides what a drag on a clip does, depending on the tool. The film previews the result.
import type { Bar, Grip, Move } from '../../kit/timeline/lanes'
import { rippleReach, roll, rollReach, slip, split, trim, trimReach } from '../scene/edits/cut'
import { lastOf, linkedWith, startOf, together } from '../scene/clips'
import { move } from '../scene/edits/place'
import { moveAmong } from '../scene/edits/reorder'
import { filmLane } from '../scene/edits/story'
import { heldSpeed, setSpeed } from '../scene/edits/speed'
import { hasSource, slipped, spanOf, type LengthOf } from '../scene/edits/source'
import { isFilm, laneKey, laneKind } from '../scene/lanes'
import type { Clip, Edit, Scene } from '../scene/scene'
import { frameClock } from '../scene/time'
import type { Tool } from '../scene/ui.svelte'
import { layerAt, type Row } from './rows'

export interface Taken {
  label: string
  bars: readonly Bar[]
  reach?: [least: number, most: number]
  across?: (down: number) => boolean
  told?: (by: number) => { time: number; text: string }
  edit: (move: Move) => Edit
  made?: readonly string[] // the copies made by the last edit
}
interface Press {
  clip: Clip
  grip: Grip
  row: number
  time: number
  ripple: boolean
}
const barOf = ({ id, start_frame, end_frame }: Clip): Bar => ({ id, start: start_frame, end: end_frame })
const nothing: Edit = scene => scene

// Returns the clips on both sides of the cut that is closest to the pointer.
function sidesOf(scene: Scene, { clip, time }: Press): [Clip, Clip] | null {
  const lane = scene.tracks.filter(other => laneKey(other) === laneKey(clip))
  const before = lane.find(other => other.end_frame === clip.start_frame)
  const behind = lane.find(other => other.start_frame === clip.end_frame)
  const first = time - clip.start_frame < clip.end_frame - time
  if (before && (first || !behind)) return [before, clip]
  return behind ? [clip, behind] : null
}

export function takeClip(
  scene: Scene,
  tool: Tool,
  press: Press,
  chosen: readonly Clip[],
  rows: readonly Row[],
  lengthOf: LengthOf,
): Taken {
  const { clip, grip, row } = press
  const { id } = clip
  const none: Taken = { label: '', bars: [], edit: () => nothing }
  if (clip.locked || tool === 'split') return none
  const { fps } = scene
  if (tool === 'slip') {
    const ids = new Set(linkedWith(scene, [id]))
    const linked = scene.tracks.filter(clip => ids.has(clip.id))
    return {
      label: '안쪽 밀기',
      bars: [{ id, start: 1e9, end: 2e9 }], // the clip itself stays, so only the length of its source limits the drag
      told: by => {
        const next = slipped(linked, -by, scene, lengthOf).find(one => one.id === id) ?? clip
        const from = next.source_offset ?? 0
        return { time: clip.start_frame, text: `원본 ${frameClock(Math.round(from * fps), fps)}부터` }
      },
      edit: ({ by }) => slip([id], -by, lengthOf),
    }
  }
  if (tool === 'roll') {
    const sides = sidesOf(scene, press)
    if (!sides) return none
    const [left, right] = sides.map(({ id }) => id) as [string, string]
    const cut = sides[1].start_frame
    return {
      label: '경계 옮기기',
      bars: [{ ...barOf(sides[1]), start: 1e9 + cut, end: 2e9 }],
      reach: rollReach(scene, left, right, lengthOf),
      told: by => ({ time: cut + by, text: frameClock(cut + by, fps) }),
      edit: ({ by }) => roll(left, right, by, lengthOf),
    }
  }
  if (tool === 'rate' && hasSource(clip)) {
    const length = clip.end_frame - clip.start_frame
    const speedFor = (by: number) => heldSpeed((spanOf(clip, fps) * fps) / Math.max(1, length + by))
    return {
      label: '빠르기',
      bars: [grip === 'move' ? { id, start: 1e9, end: 1e9 + length } : barOf(clip)], // the beginning is no limit
      told: by => {
        const speed = speedFor(by)
        return { time: clip.start_frame + (spanOf(clip, fps) * fps) / speed, text: `${Math.round(speed * 100)}%` }
      },
      edit: ({ by }) => setSpeed([id], { speed: speedFor(by) }),
    }
  }
  if (grip !== 'move')
    return {
      label: press.ripple ? '다듬고 당기기' : '클립 다듬기',
      bars: [barOf(clip)],
      reach: (press.ripple ? rippleReach : trimReach)(scene, id, grip, lengthOf),
      edit: ({ by }) => trim(id, { edge: grip, by, ripple: press.ripple }, lengthOf),
    }
  const free = chosen.filter(({ locked }) => !locked)
  const ids = free.map(({ id }) => id)
  const rowOf = (clip: Clip) =>
    rows.findIndex(row => row.kind === 'lane' && row.lane.clips.some(({ id }) => id === clip.id))
  // Only clips in lanes of the same kind move up and down with it.
  const along = free.filter(other => laneKind(other) === laneKind(clip))
  // Films and pictures that are dropped on others of the film's main lane change places with them, if they lie side by
  // side. In lanes above, pictures stay over what they belong to.
  const main = filmLane(scene)
  const films = free.filter(one => isFilm(one) && laneKey(one) === main).sort((a, b) => a.start_frame - b.start_frame)
  const others = scene.tracks.filter(one => laneKey(one) === main && !films.includes(one))
  const meeting = (by: number) =>
    others.filter(one => one.start_frame < lastOf(films) + by && startOf(films) + by < one.end_frame)
  // Titles and voices that were marked with them follow them, as they do when they weren't.
  const follows = (group: readonly Clip[]) =>
    startOf(films) <= startOf(group) && startOf(group) + lastOf(group) < 2 * lastOf(films)
  const isBlock =
    together(free).every(group => group.some(one => films.includes(one)) || follows(group)) && !meeting(0).length
  const isAmong = (by: number) => isBlock && meeting(by).length > 0 && meeting(by).every(isFilm)
  const taken: Taken = {
    label: '클립 옮기기',
    bars: free.map(barOf),
    across: down => layerAt(rows, row, down) !== null,
    edit: ({ by, down, copy }) => {
      if (!down && !copy && isAmong(by))
        return moveAmong(
          films.map(({ id }) => id),
          by,
          ids,
        )
      const layers = new Map(down ? along.map(one => [one.id, layerAt(rows, rowOf(one), down) ?? one.layer]) : [])
      return move(ids, { by, layers, copy, made: ids => (taken.made = ids) })
    },
  }
  return taken
}
export const splitAt = (clip: Clip, time: number) => split([clip.id], Math.round(time))
