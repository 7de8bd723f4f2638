// Separates text and pictures that overlap or leave the picture after the film was converted to another format.
// Compares where they were drawn before and after, and keeps together what was together.
import { transformAt } from '../../../frames/player/transform'
import { isLogo } from '../../../brand/logo'
import { isCaption, overlap } from '../clips'
import type { Clip, Scene } from '../scene'

export interface Rect {
  left: number
  top: number
  right: number
  bottom: number
}
export type Places = ReadonlyMap<string, Rect> // by the ids of clips

interface Group {
  clips: Clip[]
  old: Rect
  row: Rect // what it was part of, since the parts of a row are near an edge only together
  now: Rect
  fixed: boolean
  cut: Side[]
}
interface Slot {
  groups: Group[] // one after another in time
  old: Rect
  width: number
  height: number
}

const union = (a: Rect, b: Rect): Rect => ({
  left: Math.min(a.left, b.left),
  top: Math.min(a.top, b.top),
  right: Math.max(a.right, b.right),
  bottom: Math.max(a.bottom, b.bottom),
})
const width = ({ left, right }: Rect) => right - left
const height = ({ top, bottom }: Rect) => bottom - top
const middle = ({ left, top, right, bottom }: Rect): [number, number] => [(left + right) / 2, (top + bottom) / 2]
const shared = (a: Rect, b: Rect) =>
  Math.max(0, Math.min(a.right, b.right) - Math.max(a.left, b.left)) *
  Math.max(0, Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top))
// Small overlaps are allowed, since shadows and descenders may touch other things.
const over = (a: Rect, b: Rect, part: number) =>
  shared(a, b) > part * Math.min(width(a) * height(a), width(b) * height(b))

// Things of one size side by side, like the halves of a split screen.
const isRow = (a: Rect, b: Rect) =>
  [a.top - b.top, a.bottom - b.bottom, width(a) - width(b)].every(off => Math.abs(off) < 0.1 * height(a)) &&
  !over(a, b, 0.1)

// Whether two clips are visible together for a good part of their time.
const together = (a: Clip, b: Clip) =>
  overlap(a, b) * 3 > Math.min(a.end_frame - a.start_frame, b.end_frame - b.start_frame)
const meet = (a: Group, b: Group) => a.clips.some(one => b.clips.some(other => together(one, other)))

// A picture from edge to edge is a background for the others.
const fills = (rect: Rect, { width: wide, height: high }: Scene) =>
  width(rect) > wide * 0.85 && height(rect) > high * 0.85
const spans = (rect: Rect, scene: Scene) =>
  (rect.left <= 0 && rect.right >= scene.width) || (rect.top <= 0 && rect.bottom >= scene.height)
// A cropped picture stands beside the others, even if it reaches from top to bottom.
const isGround = ({ look }: Clip, rect: Rect, scene: Scene) =>
  fills(rect, scene) || (spans(rect, scene) && !(look?.cropL || look?.cropR || look?.cropT || look?.cropB))
// What was cut off by an edge of the picture must stay cut off, or its end would become visible.
const sides = ['left', 'top', 'right', 'bottom'] as const
type Side = (typeof sides)[number]
function cutAt(side: Side, rect: Rect, { width: wide, height: high }: Scene): boolean {
  const lies = side === 'left' || side === 'right' ? width(rect) : height(rect)
  const beyond = side === 'left' || side === 'top' ? -rect[side] : rect[side] - (side === 'right' ? wide : high)
  return beyond > 0.1 * lies
}
const seen = ({ left, top, right, bottom }: Rect, { width: wide, height: high }: Scene): Rect => ({
  left: Math.max(0, left),
  top: Math.max(0, top),
  right: Math.min(wide, right),
  bottom: Math.min(high, bottom),
})

// A clip that keeps growing or shrinking has no fixed place.
function flies(clip: Clip): boolean {
  const [now, later] = [0.6, 0.9].map(
    part => transformAt(clip, clip.start_frame + (clip.end_frame - clip.start_frame) * part).scaleX,
  )
  return Math.abs(now! - later!) > 0.15 * Math.abs(later!)
}

// Groups clips that overlapped before, since that was intended, such as text on a card. Locked clips take part too, since
// the new format has already moved them.
function groupsOf(before: Scene, old: Places, after: Scene, now: Places): Group[] {
  const groups: Group[] = []
  for (const clip of after.tracks) {
    const [was, is] = [old.get(clip.id), now.get(clip.id)]
    if (!was || !is || flies(clip)) continue
    const isPart = () =>
      after.tracks.some(other => old.has(other.id) && together(other, clip) && isRow(old.get(other.id)!, was))
    if ((isGround(clip, was, before) || fills(is, after)) && !isPart()) continue
    const mine = groups.filter(group =>
      group.clips.some(other => together(other, clip) && over(old.get(other.id)!, was, 0.8)),
    )
    const all = mine.flatMap(({ clips }) => clips)
    const cut = sides.filter(side => cutAt(side, was, before) && cutAt(side, is, after))
    const whole = mine.reduce((sum, group) => ({ old: union(sum.old, group.old), now: union(sum.now, group.now) }), {
      old: seen(was, before),
      now: cut.length ? seen(is, after) : is,
    })
    const fixed = isLogo(clip) || isCaption(clip) || mine.some(group => group.fixed)
    groups.splice(0, groups.length, ...groups.filter(group => !mine.includes(group)), {
      clips: [...all, clip],
      ...whole,
      row: whole.old,
      fixed,
      cut: [...new Set([...cut, ...mine.flatMap(group => group.cut)])],
    })
  }
  for (const group of groups)
    for (const other of groups)
      if (meet(other, group) && isRow(other.old, group.old)) group.row = union(group.row, other.old)
  return groups
}

// ---- Room

// The margins are the same as in modules.
function room({ width: wide, height: high }: Scene): Rect {
  const unit = Math.min(wide, high) / 100
  const tall = high > wide * 1.1
  return { left: 6 * unit, top: (tall ? 12 : 6) * unit, right: wide - 6 * unit, bottom: high - (tall ? 18 : 6) * unit }
}
// Returns the largest part of the area that isn't taken.
function beside(area: Rect, taken: Rect, gap: number): Rect {
  if (!shared(area, taken)) return area
  const parts = [
    { ...area, top: taken.bottom + gap },
    { ...area, bottom: taken.top - gap },
    { ...area, left: taken.right + gap },
    { ...area, right: taken.left - gap },
  ]
  const size = (rect: Rect) => Math.max(0, width(rect)) * Math.max(0, height(rect))
  return parts.sort((a, b) => size(b) - size(a))[0]!
}

// ---- Placing

// Places things along one axis in their order, each as near as possible to where it should be, without overlaps and
// within the limits.
function along(wanted: number[], sizes: number[], from: number, to: number, gap: number): number[] {
  // Measured from where each would be if all touched, things are in order as long as these offsets don't fall.
  const touching = sizes.map((size, index) => sizes.slice(0, index).reduce((sum, one) => sum + one + gap, size / 2))
  const most = to - touching.at(-1)! - sizes.at(-1)! / 2
  let runs: { offset: number; count: number }[] = [] // what would overlap moves together
  for (const [index, place] of wanted.entries()) {
    let run = { offset: place - touching[index]!, count: 1 }
    for (let last = runs.at(-1); last && last.offset > run.offset; last = runs.at(-1)) {
      const count = last.count + run.count
      run = { offset: (last.offset * last.count + run.offset * run.count) / count, count }
      runs = runs.slice(0, -1)
    }
    runs.push(run)
  }
  const offsets = runs.flatMap(({ offset, count }) => Array<number>(count).fill(offset))
  return offsets.map((offset, index) => touching[index]! + Math.max(from, Math.min(most, offset)))
}

function slotsOf(groups: readonly Group[]): Slot[] {
  const slots: Slot[] = []
  for (const group of groups) {
    const [x, y] = middle(group.old)
    const away = ({ old }: Slot) => Math.hypot(middle(old)[0] - x, middle(old)[1] - y)
    const [slot] = slots
      .filter(slot => slot.groups.every(other => !meet(other, group)))
      .sort((a, b) => away(a) - away(b))
    const size = { width: width(group.now), height: height(group.now) }
    if (!slot) {
      slots.push({ groups: [group], old: group.old, ...size })
      continue
    }
    slot.groups.push(group)
    slot.width = Math.max(slot.width, size.width)
    slot.height = Math.max(slot.height, size.height)
  }
  return slots
}

interface Move {
  group: Group
  by: number // the factor by which it is scaled
  to: [x: number, y: number] // the new centre
}

function landed({ group, by, to: [x, y] }: Move): Rect {
  const [half, tall] = [(width(group.now) * by) / 2, (height(group.now) * by) / 2]
  return { left: x - half, right: x + half, top: y - tall, bottom: y + tall }
}

// Returns the scale at which the columns fit into the area.
function fitting(columns: Slot[][], area: Rect, gap: number): number {
  const wide = columns.reduce((all, column) => all + Math.max(...column.map(slot => slot.width)), 0)
  const room = width(area) - gap * (columns.length - 1)
  const high = columns.map(
    column => (height(area) - gap * (column.length - 1)) / column.reduce((all, slot) => all + slot.height, 0),
  )
  return Math.max(0.1, Math.min(1, room / wide, ...high))
}

// Arranges things in one column, or in two if they can then be clearly larger. The reading order stays the same.
function arrange(slots: Slot[], area: Rect, before: Scene, gap: number): Move[] {
  const turn = ({ old }: Slot) => middle(old)[1] / before.height + (middle(old)[0] / before.width) * 0.35
  const inOrder = [...slots].sort((a, b) => turn(a) - turn(b))
  const two = inOrder
    .slice(1)
    .map((_, at) => [inOrder.slice(0, at + 1), inOrder.slice(at + 1)])
    .sort((a, b) => fitting(b, area, gap) - fitting(a, area, gap))[0]
  const one = fitting([inOrder], area, gap)
  if (!two || one >= fitting(two, area, gap) * 0.85) return stacked(inOrder, area, one, before, gap)

  const by = fitting(two, area, gap)
  const wide = two.map(column => Math.max(...column.map(slot => slot.width)) * by)
  const rest = (width(area) - gap - wide[0]! - wide[1]!) / 2
  const border = area.left + wide[0]! + rest
  return [
    ...stacked(two[0]!, { ...area, right: border }, by, before, gap),
    ...stacked(two[1]!, { ...area, left: border + gap }, by, before, gap),
  ]
}

function stacked(slots: Slot[], area: Rect, by: number, before: Scene, gap: number): Move[] {
  const sizes = slots.map(slot => slot.height * by)
  const wanted = slots.map(slot => area.top + (middle(slot.old)[1] / before.height) * height(area))
  const at = along(wanted, sizes, area.top, area.bottom, gap)
  return slots.flatMap((slot, index) =>
    slot.groups.map((group): Move => {
      // Horizontally, it stays near the edge that it was near.
      const free = before.width - width(group.row)
      const pad = Math.min(before.width, before.height) * 0.06
      const share = free > 2 * pad ? Math.max(0, Math.min(1, (group.row.left - pad) / (free - 2 * pad))) : 0.5
      const size = width(group.now) * by
      return { group, by, to: [area.left + (width(area) - size) * share + size / 2, at[index]!] }
    }),
  )
}

// Moves something that is cut off by an edge back to that edge.
function toEdge(move: Move, { width: wide, height: high }: Scene): Move {
  const { left, top, right, bottom } = landed(move)
  const by = { left: -left, top: -top, right: wide - right, bottom: high - bottom }
  let [x, y] = move.to
  for (const side of move.group.cut) side === 'left' || side === 'right' ? (x += by[side]) : (y += by[side])
  return { ...move, to: [x, y] }
}

// ---- Clips

function carried(clip: Clip, { group, by, to }: Move, scene: Scene): Clip {
  const at = transformAt(clip, (clip.start_frame + clip.end_frame) / 2)
  const from = middle(group.now)
  const own = (side: 0 | 1) => {
    const all = side ? scene.height : scene.width
    const box = (all * (side ? at.heightPct : at.widthPct)) / 100
    return all / 2 + ((side ? at.anchorY : at.anchorX) - 0.5) * box // the centre of scaling, without its offset
  }
  const place = (side: 0 | 1, value: number) =>
    Math.round((to[side] + by * (own(side) + value - from[side]) - own(side)) * 10) / 10
  const { x = 0, y = 0, scaleX = 1, scaleY = 1 } = clip.transform ?? {}
  return {
    ...clip,
    transform: { ...clip.transform, x: place(0, x), y: place(1, y), scaleX: scaleX * by, scaleY: scaleY * by },
    keyframes: clip.keyframes.map(key =>
      key.prop === 'x' || key.prop === 'y'
        ? { ...key, value: place(key.prop === 'x' ? 0 : 1, key.value) }
        : key.prop.startsWith('scale')
          ? { ...key, value: key.value * by }
          : key,
    ),
  }
}

export function apart(before: Scene, old: Places, after: Scene, now: Places): Scene {
  if (before.width === after.width && before.height === after.height) return after
  const gap = (Math.min(after.width, after.height) / 100) * 3
  const area = room(after)
  const edge = { left: area.left - gap, top: area.top - gap, right: area.right + gap, bottom: area.bottom + gap }
  const within = ({ now, cut }: Group) =>
    sides.every(
      side =>
        cut.includes(side) || (side === 'left' || side === 'top' ? now[side] >= edge[side] : now[side] <= edge[side]),
    )
  const groups = groupsOf(before, old, after, now)
  const placed = groups.filter(({ fixed }) => fixed)
  let left = groups.filter(({ fixed }) => !fixed).sort((a, b) => a.clips[0]!.start_frame - b.clips[0]!.start_frame)
  const moves = new Map<string, Move>()
  while (left.length) {
    const set = left.filter(group => group === left[0] || meet(group, left[0]!))
    left = left.filter(group => !set.includes(group))
    const others = placed.filter(other => set.some(group => meet(group, other)))
    const free = set.every(
      (group, at) =>
        within(group) &&
        [...others, ...set.slice(0, at)].every(other => !meet(other, group) || !over(other.now, group.now, 0.02)),
    )
    if (free) {
      placed.push(...set)
      continue
    }
    const slots = slotsOf(set)
    const taken = (moves: Move[]) =>
      moves.some(move => others.some(other => meet(other, move.group) && over(other.now, landed(move), 0.02)))
    // Things that stay in place may be in a corner that isn't needed, so the whole area is tried first.
    let next = arrange(slots, area, before, gap)
    const rest = others.reduce((area, other) => beside(area, other.now, gap), area)
    const enough = width(rest) * height(rest) > width(area) * height(area) * 0.25 && width(rest) > 0
    if (enough && taken(next)) next = arrange(slots, rest, before, gap)
    for (const move of next.map(move => toEdge(move, after))) {
      placed.push({ ...move.group, now: landed(move) })
      for (const { id } of move.group.clips) moves.set(id, move)
    }
  }
  if (!moves.size) return after
  return {
    ...after,
    tracks: after.tracks.map(clip => {
      const move = moves.get(clip.id)
      return move ? carried(clip, move, after) : clip
    }),
  }
}
