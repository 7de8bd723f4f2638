// Words and pictures that came to lie over one another, or beyond the edge, when a film took another form. Where they were
// drawn is measured before and after; what lay together stays together.
import { transformAt } from '../../../frames/player/transform'
import { isLogo } from '../../../brand/logo'
import { isCaption } from '../clips'
import type { Clip, Scene } from '../scene'

export interface Rect {
  left: number
  top: number
  right: number
  bottom: number
}
export type Places = ReadonlyMap<string, Rect> // by clip

interface Group {
  clips: Clip[]
  old: Rect
  now: Rect
  fixed: boolean
}
interface Slot {
  groups: Group[] // one after the other in time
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
// More than touches: a shadow or a descender may.
const over = (a: Rect, b: Rect, part: number) =>
  shared(a, b) > part * Math.min(width(a) * height(a), width(b) * height(b))

// Long enough at the same time for one to be seen with the other.
const together = (a: Clip, b: Clip) => {
  const both = Math.min(a.end_frame, b.end_frame) - Math.max(a.start_frame, b.start_frame)
  return both * 3 > Math.min(a.end_frame - a.start_frame, b.end_frame - b.start_frame)
}
const meet = (a: Group, b: Group) => a.clips.some(one => b.clips.some(other => together(one, other)))

const fills = (rect: Rect, { width: wide, height: high }: Scene) =>
  width(rect) > wide * 0.85 && height(rect) > high * 0.85

// What lay on something else before was meant so: words on a card.
function groupsOf(before: Scene, old: Places, after: Scene, now: Places): Group[] {
  const groups: Group[] = []
  for (const clip of after.tracks) {
    const [was, is] = [old.get(clip.id), now.get(clip.id)]
    if (!was || !is || clip.locked || fills(was, before) || fills(is, after)) continue
    const mine = groups.filter(group =>
      group.clips.some(other => together(other, clip) && over(old.get(other.id)!, was, 0.8)),
    )
    const all = mine.flatMap(({ clips }) => clips)
    const whole = mine.reduce((sum, group) => ({ old: union(sum.old, group.old), now: union(sum.now, group.now) }), {
      old: was,
      now: is,
    })
    const fixed = isLogo(clip) || isCaption(clip) || mine.some(group => group.fixed)
    groups.splice(0, groups.length, ...groups.filter(group => !mine.includes(group)), {
      clips: [...all, clip],
      ...whole,
      fixed,
    })
  }
  return groups
}

// ---- Room

// Modules keep as far from the edges.
function room({ width: wide, height: high }: Scene): Rect {
  const unit = Math.min(wide, high) / 100
  const tall = high > wide * 1.1
  return { left: 6 * unit, top: (tall ? 12 : 6) * unit, right: wide - 6 * unit, bottom: high - (tall ? 18 : 6) * unit }
}
// The largest part beside what stays.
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

// Along one side: each as near as can be to where it wants to be, in their order, apart and within.
function along(wanted: number[], sizes: number[], from: number, to: number, gap: number): number[] {
  const at = [...wanted]
  for (let index = 0, least = from; index < at.length; least = at[index]! + sizes[index]! / 2 + gap, index++)
    at[index] = Math.max(at[index]!, least + sizes[index]! / 2)
  for (let index = at.length - 1, most = to; index >= 0; most = at[index]! - sizes[index]! / 2 - gap, index--)
    at[index] = Math.min(at[index]!, most - sizes[index]! / 2)
  return at
}

function slotsOf(groups: readonly Group[]): Slot[] {
  const slots: Slot[] = []
  for (const group of groups) {
    const slot = slots.find(slot => slot.groups.every(other => !meet(other, group)))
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
  by: number // how much smaller
  to: [x: number, y: number] // its middle
}

function landed({ group, by, to: [x, y] }: Move): Rect {
  const [half, tall] = [(width(group.now) * by) / 2, (height(group.now) * by) / 2]
  return { left: x - half, right: x + half, top: y - tall, bottom: y + tall }
}

// Below each other or side by side, whichever leaves them larger.
function arrange(slots: Slot[], area: Rect, before: Scene, gap: number): Move[] {
  const gaps = gap * (slots.length - 1)
  const sum = (side: 'width' | 'height') => slots.reduce((all, slot) => all + slot[side], 0)
  const most = (side: 'width' | 'height') => Math.max(...slots.map(slot => slot[side]))
  const [wide, high] = [Math.max(1, width(area)), Math.max(1, height(area))]
  const column = Math.min(1, (high - gaps) / sum('height'), wide / most('width'))
  const row = Math.min(1, (wide - gaps) / sum('width'), high / most('height'))
  const down = column >= row * 0.85
  const by = Math.max(0.1, down ? column : row)
  const axis = down ? 1 : 0
  const [from, to, length] = down ? [area.top, area.bottom, before.height] : [area.left, area.right, before.width]
  const inOrder = [...slots].sort((a, b) => middle(a.old)[axis] - middle(b.old)[axis])
  const sizes = inOrder.map(slot => (down ? slot.height : slot.width) * by)
  const wanted = inOrder.map(slot => from + (middle(slot.old)[axis] / length) * (to - from))
  const at = along(wanted, sizes, from, to, gap)
  return inOrder.flatMap((slot, index) =>
    slot.groups.map((group): Move => {
      // Across, it keeps to the edge that it was near.
      const size = (down ? width : height)(group.now)
      const [low, up, now] = down ? [area.left, area.right, group.now.left] : [area.top, area.bottom, group.now.top]
      const share = up - low > size ? Math.max(0, Math.min(1, (now - low) / (up - low - size))) : 0.5
      const across = low + (up - low - size * by) * share + (size * by) / 2
      return { group, by, to: down ? [across, at[index]!] : [at[index]!, across] }
    }),
  )
}

// ---- Clips

function carried(clip: Clip, { group, by, to }: Move, scene: Scene): Clip {
  const at = transformAt(clip, (clip.start_frame + clip.end_frame) / 2)
  const from = middle(group.now)
  const own = (side: 0 | 1) => {
    const all = side ? scene.height : scene.width
    const box = (all * (side ? at.heightPct : at.widthPct)) / 100
    return all / 2 + ((side ? at.anchorY : at.anchorX) - 0.5) * box // what it is scaled about, but for its place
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
  const within = ({ left, top, right, bottom }: Rect) =>
    left >= edge.left && top >= edge.top && right <= edge.right && bottom <= edge.bottom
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
        within(group.now) &&
        [...others, ...set.slice(0, at)].every(other => !meet(other, group) || !over(other.now, group.now, 0.02)),
    )
    if (free) {
      placed.push(...set)
      continue
    }
    const slots = slotsOf(set)
    const taken = (moves: Move[]) =>
      moves.some(move => others.some(other => meet(other, move.group) && over(other.now, landed(move), 0.02)))
    // What stays may stand in a corner that nothing else needs.
    let next = arrange(slots, area, before, gap)
    if (taken(next))
      next = arrange(
        slots,
        others.reduce((area, other) => beside(area, other.now, gap), area),
        before,
        gap,
      )
    for (const move of next) {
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
