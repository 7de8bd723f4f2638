// The program refuses a whole picture if it has too many groups. So groups are left out here first, beginning with
// those that matter least.
import { limits } from '../../native/commands'
import { mapBox, reachOf } from './effects'
import type { Edges } from './path'
import type { EffectRecord, Item, Scope } from './records'

const { max_scopes, max_groups, max_effect_length } = limits
const max_nested = limits.max_levels - 1 // groups within each other that need a picture of their own
const max_elements = 0.95 * limits.max_picture_verbs // leaves some for masks
const max_letters = 6_000_000 // characters of all path texts, before any are left out

// The part of the canvas that is seen, and how many px of the screen one px of the canvas takes.
export interface SeenPart {
  scale: number
  box: Edges
}

const drawsApart = (scope: Scope) =>
  scope.type === 'Effect' ||
  scope.type === 'Matte' ||
  scope.type === 'Plane' ||
  scope.type === 'Depth' ||
  (scope.type === 'Blend' && scope.mode !== 'NORMAL')
const idOf = (scope: Scope) => `${scope.type} ${scope.type === 'Effect' ? scope.fx.id : scope.id}`

// Returns a factor for the effect's size. It changes in steps, so that a zoom changes few items.
function shrinking(fx: EffectRecord, scale: number): number {
  const room = (max_effect_length / scale - 2) / Math.max(reachOf(fx) - 2, 1e-6)
  return room >= 1 ? 1 : room > 0 ? 2 ** (Math.floor(Math.log2(room) * 2) / 2) : 0
}
function shrunk(fx: EffectRecord, by: number): EffectRecord {
  const ramped = <T extends { ramp?: { radius: number } }>(value: T) =>
    value.ramp ? { ramp: { ...value.ramp, radius: value.ramp.radius * by } } : {}
  const shadow = (one: NonNullable<EffectRecord['shadow']>) => ({
    ...one,
    offset: [one.offset[0] * by, one.offset[1] * by] as [number, number],
    radius: one.radius * by,
    spread: one.spread * by,
  })
  return {
    ...fx,
    blur: fx.blur * by,
    ...ramped(fx),
    ...(fx.shadow && { shadow: shadow(fx.shadow) }),
    ...(fx.additional && { additional: fx.additional.map(shadow) }),
    ...(fx.inner && { inner: fx.inner.map(shadow) }),
    ...(fx.texture && { texture: { ...fx.texture, radius: fx.texture.radius * by } }),
    ...(fx.backdrop && { backdrop: { ...fx.backdrop, radius: fx.backdrop.radius * by, ...ramped(fx.backdrop) } }),
  } as EffectRecord
}

// Lists and items never change, so results for them can be kept.
function remembered<K extends object, V>(look: (key: K) => V): (key: K) => V {
  const known = new WeakMap<K, V>()
  return key => {
    let value = known.get(key)
    if (value === undefined) known.set(key, (value = look(key)))
    return value
  }
}

type Scopes = readonly Scope[]
const known = new WeakMap<Scopes, { key: string; scopes: Scopes | null }>()
// Returns null if the item can't be drawn without the groups that are left out.
function fitted(scopes: Scopes, scale: number, dropped: ReadonlySet<string>): Scopes | null {
  const keep = scopes.map((scope, i) => {
    if (drawsApart(scope) && (i >= max_nested || dropped.has(idOf(scope)))) return 0
    return scope.type === 'Effect' ? shrinking(scope.fx, scale) : 1
  })
  if (scopes.length <= max_scopes && keep.every(by => by === 1)) return scopes
  const key = keep.join()
  const before = known.get(scopes)
  if (before?.key === key) return before.scopes
  const lost = scopes.some(
    (scope, i) => !keep[i] && ((scope.type === 'Matte' && scope.source) || scope.type === 'Plane'),
  )
  const cut = lost
    ? null
    : scopes
        .flatMap((scope, i) =>
          !keep[i]
            ? []
            : keep[i] === 1 || scope.type !== 'Effect'
              ? [scope]
              : [{ ...scope, fx: shrunk(scope.fx, keep[i]!) }],
        )
        .slice(0, max_scopes)
  known.set(scopes, { key, scopes: cut })
  return cut
}

const lastApart = remembered((scopes: Scopes) => scopes.findLastIndex(drawsApart))
const levelOf = (scopes: Scopes) => (scopes.length ? lastApart(scopes) : -1)

// Tells whether no item is blurred, blended or masked, so that a change only affects the area of the changed item.
export const isPlain = (items: readonly Item[]) => items.every(({ scopes }) => levelOf(scopes) < 0)

// Finds the visible groups that need a picture of their own, with the area of their content.
function groupsIn(
  items: readonly Item[],
  { box: [left, top, right, bottom] }: SeenPart,
): Map<string, { count: number; area: number; scope: Scope }> {
  const groups = new Map<string, { count: number; area: number; scope: Scope }>()
  let open: string[] = []
  for (const { scopes, matrix, size } of items) {
    const level = levelOf(scopes)
    if (level < 0) {
      open = []
      continue
    }
    const [x0, y0, x1, y1] = mapBox(matrix, [0, 0, ...size])
    const flat = !scopes.some(scope => scope.type === 'Plane')
    if (flat && (x1 < left || y1 < top || x0 > right || y0 > bottom)) continue
    const ids = scopes.slice(0, level + 1).map(idOf)
    const common = ids.findIndex((id, i) => id !== open[i])
    ids.forEach((id, i) => {
      const group = groups.get(id) ?? { count: 0, area: 0, scope: scopes[i]! }
      if (common >= 0 && i >= common) group.count++
      group.area += (x1 - x0) * (y1 - y0)
      groups.set(id, group)
    })
    open = ids
  }
  return groups
}

const droppable = (scope: Scope) => scope.type === 'Effect' || scope.type === 'Blend'
function tooMany(items: readonly Item[], sight: SeenPart): ReadonlySet<string> {
  const groups = groupsIn(items, sight)
  let count = 0
  for (const group of groups.values()) count += group.count
  const dropped = new Set<string>()
  if (count <= max_groups) return dropped
  for (const [id, group] of [...groups]
    .filter(([, { scope }]) => droppable(scope))
    .sort((a, b) => a[1].area - b[1].area)) {
    if (count <= max_groups) break
    dropped.add(id)
    count -= group.count
  }
  return dropped
}

const costOf = remembered((item: Item) => {
  let cost = 0
  for (const { path } of item.parts) for (const letter of path) if (letter >= 'A') cost++
  return cost
})
const lettersIn = remembered((items: readonly Item[]) => {
  let letters = 0
  for (const item of items) for (const part of item.parts) letters += part.path.length
  return letters
})
const costIn = remembered((items: readonly Item[]) => items.reduce((sum, item) => sum + costOf(item), 0))
const isSimple = remembered((items: readonly Item[]) =>
  items.every(({ scopes }) => scopes.length <= max_scopes && levelOf(scopes) < 0),
)
const sum = (lists: Lists, of: (items: readonly Item[]) => number) => lists.reduce((all, items) => all + of(items), 0)

// If texts are too long, draws only those near the view. Nearly all documents are so short that nothing has to be
// counted.
function lighter(items: readonly Item[], { box: [left, top, right, bottom] }: SeenPart, lists: Lists): readonly Item[] {
  if (sum(lists, lettersIn) < max_letters || sum(lists, costIn) <= max_elements) return items
  const near = items.filter(({ matrix, size, scopes }) => {
    const box = mapBox(matrix, [0, 0, size[0], size[1]])
    return (box[2] >= left && box[0] <= right && box[3] >= top && box[1] <= bottom) || levelOf(scopes) >= 0
  })
  let cost = near.reduce((sum, item) => sum + costOf(item), 0)
  return near.filter(item => cost <= max_elements || ((cost -= costOf(item)), false))
}

// The same items as separate lists. Nearly all of these lists stay the same while a node is dragged.
type Lists = readonly (readonly Item[])[]
// While the user pans, neither the items nor the visible part change.
const fits = new WeakMap<readonly Item[], { sight: string; items: readonly Item[] }>()
export function fit(items: readonly Item[], sight: SeenPart, lists: Lists = [items]): readonly Item[] {
  const key = `${sight.scale} ${sight.box}`
  let known = fits.get(items)
  if (known?.sight !== key) fits.set(items, (known = { sight: key, items: cut(items, sight, lists) }))
  return known.items
}

const cut_items = new WeakMap<Item, { scopes: Scopes; item: Item }>()
function cut(items: readonly Item[], sight: SeenPart, lists: Lists): readonly Item[] {
  const some = lighter(items, sight, lists)
  if (lists.every(isSimple)) return some
  const dropped = tooMany(some, sight)
  return some.flatMap(item => {
    const scopes = fitted(item.scopes, sight.scale, dropped)
    if (scopes === item.scopes) return [item]
    if (!scopes) return []
    const before = cut_items.get(item)
    if (before?.scopes === scopes) return [before.item]
    const made = { ...item, scopes }
    cut_items.set(item, { scopes, item: made })
    return [made]
  })
}
