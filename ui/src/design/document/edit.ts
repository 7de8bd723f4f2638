// Applies commands to a design, either all of them or none.
import { lettersOf } from '../../film/edits/styles'
import { apply, invert, multiply, type Matrix, type Point } from '../../kit/picture/geometry'
import { Refusal } from '../../native/errors'
import { boxInParent, boxOf, boxOfAll, centerOf, forgetBoxes, identity, placeOf } from './boxes'
import { operations, type Command, type NewNode, type Op, type Operations } from './commands'
import { Draft, refuse, type OpenNode } from './draft'
import { isRecord, isSame, Reader } from './read'
import {
  childrenOf,
  node_kinds,
  valueOf,
  type Design,
  type Group,
  type Node,
  type Paint,
  type Table,
  type Text,
  type TextRange,
} from './schema'
import { nodesIn } from './tree'

export interface Changes {
  created: string[]
  changed: string[]
  removed: string[]
}
export interface Edit extends Changes {
  design: Design
  label: string
}
// Returns the size of a text whose box follows its letters, or null while the font is loading.
export type Measure = (text: Text) => { w: number; h: number } | null

const tableOf = (node: Node): Table => node_kinds[node.kind]
const round = (value: number) => Math.round(value * 1e6) / 1e6 + 0

// Calculated values must fit the tables too; otherwise the file couldn't be read again.
function put(node: OpenNode, members: Partial<Record<keyof Text | keyof Group, unknown>>) {
  forgetBoxes(node)
  const next = new Reader('command', node.id).patched(tableOf(node), {}, members)
  for (const name in members) {
    if (name in next) (node as unknown as Record<string, unknown>)[name] = next[name]
    else delete (node as unknown as Record<string, unknown>)[name]
  }
}

// Parents

function spaceOf(draft: Draft, id: string | null): Matrix {
  let space = identity
  for (const at of draft.around(id)) space = multiply(placeOf(draft.node(at)), space)
  return space
}

const across = { none: 'x', x: 'none', y: 'xy', xy: 'y' } as const
// Keeps a node's look when it moves into the space of another parent.
function rehome(node: OpenNode, between: Matrix) {
  const [a, b, c, d] = between
  const center = centerOf(node)
  const [x, y] = apply(between, apply(placeOf(node), center))
  const { rotation = 0, flip = 'none' } = node
  const by = (Math.atan2(b, a) * 180) / Math.PI
  put(node, { x: round(x - center[0]), y: round(y - center[1]) })
  // In a flipped space, rotations go the other way round.
  const isFlipped = a * d - b * c < 0
  if (!isFlipped && Math.abs(by) < 1e-9) return
  const angle = isFlipped ? by + 180 - rotation : by + rotation
  put(node, { rotation: round(180 - ((((180 - angle) % 360) + 360) % 360)), flip: isFlipped ? across[flip] : flip })
}
export function rehomed<N extends Node>(node: N, between: Matrix): N {
  const copy = { ...node }
  rehome(copy as OpenNode, between)
  return copy
}

function moveInto(draft: Draft, ids: readonly string[], parent: string | null, index?: number) {
  const moved = new Set(ids)
  for (const at of draft.around(parent)) if (moved.has(at)) refuse('parent', `${at}: 자기 안으로 옮길 수 없습니다`)
  const into = invert(spaceOf(draft, parent))!
  const spaces = new Map<string | null, Matrix>()
  for (const id of ids) {
    const old = draft.parentOf(id)
    const node = draft.open(id)
    if (old === parent) continue
    const between = spaces.get(old) ?? multiply(into, spaceOf(draft, old))
    spaces.set(old, between)
    rehome(node, between)
  }
  draft.attach(parent, index, draft.detach(ids))
}

// Sizes

// Changes a node, but keeps one of its points in the same place in the parent.
function hold(node: OpenNode, change: () => void, pointOf: () => Readonly<Point> = () => [0, 0]) {
  const before = apply(placeOf(node), pointOf())
  change()
  const after = apply(placeOf(node), pointOf())
  put(node, { x: round((node.x ?? 0) + before[0] - after[0]), y: round((node.y ?? 0) + before[1] - after[1]) })
}
// Once a text is given a size, its box stops following the letters.
function size(node: OpenNode, w?: number, h?: number) {
  put(node, { ...(w !== undefined && { w: round(w) }), ...(h !== undefined && { h: round(h) }) })
  if (node.kind !== 'text') return
  const box = h !== undefined ? 'fixed' : valueOf(node, 'style')['text.box'] === 'fixed' ? 'fixed' : 'auto_height'
  put(node, { style: { ...node.style, 'text.box': box } })
}

function grow(draft: Draft, id: string, sx: number, sy: number) {
  const group = draft.open(id) as OpenNode & Group
  const [px, py] = centerOf(group)
  put(group, { pivot: [round(px * sx), round(py * sy)] })
  for (const { id: child } of childrenOf(group)) {
    const node = draft.open(child)
    const [x, y] = apply(placeOf(node), centerOf(node))
    const angle = ((node.rotation ?? 0) * Math.PI) / 180
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    const [fx, fy] = [Math.hypot(sx * cos, sy * sin), Math.hypot(sx * sin, sy * cos)]
    if (node.kind === 'group') grow(draft, child, fx, fy)
    else if (node.kind !== 'text' || (node.style?.['text.box'] ?? 'auto') !== 'auto')
      size(
        node,
        valueOf(node, 'w') * fx,
        node.kind === 'text' && node.style?.['text.box'] !== 'fixed' ? undefined : valueOf(node, 'h') * fy,
      )
    const [cx, cy] = centerOf(node)
    put(node, { x: round(x * sx - cx), y: round(y * sy - cy) })
  }
}

// Texts

// Keeps styles with their letters. The edited part is what lies between the beginning and the end that both texts
// share.
export function followText(ranges: readonly TextRange[], before: string, after: string): TextRange[] {
  const [olds, news] = [lettersOf(before), lettersOf(after)]
  const most = Math.min(olds.length, news.length)
  let [start, end] = [0, 0]
  while (start < most && olds[start] === news[start]) start++
  while (end < most - start && olds.at(-1 - end) === news.at(-1 - end)) end++
  const styles = olds.map((_, at) => ranges.find(range => range.start <= at && at < range.end))
  const filling = styles[start < olds.length - end || !start ? start : start - 1]
  const next = [
    ...styles.slice(0, start),
    ...Array<TextRange | undefined>(news.length - end - start).fill(filling),
    ...styles.slice(olds.length - end),
  ]
  const followed: TextRange[] = []
  next.forEach((range, at) => {
    if (range && range === next[at - 1]) followed.push({ ...followed.pop()!, end: at + 1 })
    else if (range) followed.push({ ...range, start: at, end: at + 1 })
  })
  return followed
}

function measureTexts(draft: Draft, measure: Measure) {
  for (const id of [...draft.created, ...draft.changed]) {
    const text = draft.node(id)
    if (text.kind !== 'text' || text.style?.['text.box'] === 'fixed') continue
    const fitting = measure(text)
    if (!fitting || (fitting.w === text.w && fitting.h === text.h)) continue
    const share = draft.created.has(id)
      ? 0
      : { left: 0, justify: 0, center: 0.5, right: 1 }[text.style?.['text.align'] ?? 'left']
    const node = draft.open(id)
    hold(
      node,
      () => put(node, fitting),
      () => [valueOf(text.kind === node.kind ? node : text, 'w') * share, 0],
    )
  }
}

// Operations

// The lock, the eye and the name also work on locked nodes.
const always_open = ['locked', 'hidden', 'name']

const run: { [K in Op]: (draft: Draft, command: Operations[K], reader: Reader) => void } = {
  add(draft, { node, parent = null, index }) {
    draft.checkUnlocked(parent)
    draft.add(parent, index, [node as Node])
  },
  set(draft, { ids, props }, reader) {
    for (const id of ids) {
      const before = draft.node(id)
      draft.checkUnlocked(Object.keys(props).every(name => always_open.includes(name)) ? draft.parentOf(id) : id)
      const { id: _, nodes, ...table } = tableOf(before)
      const after = reader.in('props', () =>
        reader.patched(table, before as unknown as Record<string, unknown>, props),
      ) as unknown as Node
      if (isSame(before, after)) continue
      const node = draft.open(id)
      for (const name of Object.keys(props)) {
        if (name in after) (node as unknown as Record<string, unknown>)[name] = after[name as 'id']
        else delete node[name as 'name']
      }
      if (node.kind !== 'text' || before.kind !== 'text') continue
      const { text, ranges, style, w, h } = props as Partial<Record<keyof Text, unknown>>
      if (text !== undefined && before.ranges && ranges === undefined)
        put(node, { ranges: followText(before.ranges, before.text ?? '', node.text ?? '') })
      const given = (length: unknown) => (typeof length === 'number' ? length : undefined) // null: the default
      if ((given(w) ?? given(h)) !== undefined && !(isRecord(style) && 'text.box' in style))
        size(node, given(w), given(h))
    }
  },
  remove(draft, { ids }) {
    ids.forEach(id => draft.checkUnlocked(id))
    draft.remove(draft.tops(ids))
  },
  ungroup(draft, { ids }) {
    for (const id of ids) {
      draft.checkUnlocked(id)
      const group = draft.node(id)
      if (group.kind !== 'group' && group.kind !== 'frame') refuse('parent', `${id}: 프레임이나 그룹이 아닙니다`)
      const parent = draft.parentOf(id)
      const inside = childrenOf(group).map(child => child.id)
      if (inside.length)
        moveInto(
          draft,
          inside,
          parent,
          draft.children(parent).findIndex(node => node.id === id),
        )
      draft.remove([id])
    }
  },
  move(draft, { ids, parent, index }) {
    const tops = draft.tops(ids)
    const into = parent === undefined ? draft.parentOf(tops[0]!) : parent
    ;[...tops, into].forEach(id => draft.checkUnlocked(id))
    moveInto(draft, tops, into, index)
  },
  duplicate(draft, { ids, by = [0, 0] }) {
    const tops = draft.tops(ids)
    for (const parent of new Set(tops.map(id => draft.parentOf(id)))) {
      draft.checkUnlocked(parent)
      const originals = tops.filter(id => draft.parentOf(id) === parent).map(id => draft.node(id))
      const last = draft.children(parent).lastIndexOf(originals.at(-1)!)
      const copies = draft.add(parent, last + 1, originals.map(unnamed) as Node[])
      for (const { id } of copies) {
        const copy = draft.open(id)
        put(copy, { x: (copy.x ?? 0) + by[0], y: (copy.y ?? 0) + by[1] })
      }
      pointToCopies(draft, originals, copies)
    }
  },
  group(draft, { ids, kind = 'group', id, name }) {
    const tops = draft.tops(ids)
    tops.forEach(top => draft.checkUnlocked(top))
    const parent = draft.parentOf(tops.at(-1)!)
    const above = draft.children(parent).findIndex(node => node.id === tops.at(-1)) + 1
    const [group] = draft.add(parent, above, [{ kind, id: id as string, ...(name && { name }) } as Node])
    // Content from other parents is moved into this one first, so that its box is known.
    moveInto(draft, tops, group!.id)
    const node = draft.open(group!.id)
    const { x, y, w, h } = boxOfAll(childrenOf(node))!
    for (const top of tops) {
      const child = draft.open(top)
      put(child, { x: round((child.x ?? 0) - x), y: round((child.y ?? 0) - y) })
    }
    put(node, {
      x: round(x),
      y: round(y),
      ...(kind === 'frame' ? { w: round(w), h: round(h) } : { pivot: [round(w / 2), round(h / 2)] }),
    })
  },
  resize(draft, { id, w, h }) {
    draft.checkUnlocked(id)
    const node = draft.open(id)
    if (node.kind !== 'group') return hold(node, () => size(node, w, h))
    const box = boxOf(node)
    hold(
      node,
      () => grow(draft, id, w !== undefined && box.w ? w / box.w : 1, h !== undefined && box.h ? h / box.h : 1),
      () => [boxOf(node).x, boxOf(node).y],
    )
  },
  align(draft, { ids, axis, mode }) {
    const nodes = draft.tops(ids).map(id => draft.node(id))
    if (nodes.length < 2) refuse('value', '서로 다른 노드가 둘 이상 필요합니다')
    if (new Set(nodes.map(node => draft.parentOf(node.id))).size > 1)
      refuse('parent', '부모가 같은 노드만 정렬할 수 있습니다')
    const length = axis === 'x' ? 'w' : 'h'
    const boxes = nodes.map(node => ({ id: node.id, from: boxInParent(node)[axis], length: boxInParent(node)[length] }))
    const [low, high] = [Math.min(...boxes.map(box => box.from)), Math.max(...boxes.map(box => box.from + box.length))]
    const gap = (high - low - boxes.reduce((sum, box) => sum + box.length, 0)) / (boxes.length - 1)
    let next = low
    for (const box of boxes.sort((a, b) => a.from + a.length / 2 - b.from - b.length / 2)) {
      const to = { min: low, center: (low + high - box.length) / 2, max: high - box.length, distribute: next }[mode]
      next += box.length + gap
      if (Math.abs(to - box.from) < 1e-6) continue
      draft.checkUnlocked(box.id)
      const node = draft.open(box.id)
      put(node, { [axis]: round((node[axis] ?? 0) + to - box.from) })
    }
  },
}

// Returns the node without IDs, so that its copy gets new ones.
export const unnamed = (node: Node): NewNode => {
  const { id: _, ...rest } = node
  return { ...rest, ...(childrenOf(node).length && { nodes: childrenOf(node).map(unnamed) }) } as NewNode
}
// If a pattern repeats something that was copied along with it, makes it repeat the copy.
function pointToCopies(draft: Draft, originals: readonly Node[], copies: readonly Node[]) {
  const copyOf = new Map<string, string>()
  const pair = (olds: readonly Node[], news: readonly Node[]) =>
    olds.forEach((old, at) => {
      copyOf.set(old.id, news[at]!.id)
      pair(childrenOf(old), childrenOf(news[at]!))
    })
  pair(originals, copies)
  const repoint = <P extends Paint>(paint: P): P =>
    paint.kind === 'pattern' && copyOf.has(paint.node) ? { ...paint, node: copyOf.get(paint.node)! } : paint
  for (const node of copies.flatMap(copy => [copy, ...nodesIn(copy)])) {
    if (
      node.kind === 'group' ||
      ![...(node.fills ?? []), ...(node.strokes ?? [])].some(paint => repoint(paint) !== paint)
    )
      continue
    const copy = draft.open(node.id) as typeof node
    Object.assign(
      copy,
      node.fills && { fills: node.fills.map(repoint) },
      node.strokes && { strokes: node.strokes.map(repoint) },
    )
  }
}

function runOne(draft: Draft, command: unknown, index: number) {
  const reader = new Reader('command', `commands[${index}]`)
  const name =
    isRecord(command) && typeof command.op === 'string' && Object.hasOwn(operations, command.op)
      ? (command.op as Op)
      : undefined
  if (!name) return reader.fail('unknown', `op는 ${Object.keys(operations).join(', ')} 가운데 하나입니다`)
  const read = reader.record(operations[name].members, command as Record<string, unknown>, 'op')
  ;(run[name] as (draft: Draft, command: unknown, reader: Reader) => void)(draft, read, reader)
}

// Later commands may use what earlier ones created. Returns the same design object if nothing changes.
export function edit(design: Design, commands: readonly Command[], measure?: Measure): Edit {
  const draft = new Draft(design)
  commands.forEach((command, index) => {
    try {
      runOne(draft, command, index)
    } catch (failure) {
      if (!(failure instanceof Refusal)) throw failure
      throw new Refusal(failure.code, failure.message, failure.hint, { ...(failure.detail as object), index })
    }
  })
  if (measure) measureTexts(draft, measure)
  const names = new Set(commands.map(command => operations[command.op].label))
  const changes = { created: [...draft.created], changed: [...draft.changed], removed: [...draft.removed] }
  const isEmpty = !Object.values(changes).some(ids => ids.length)
  return {
    design: isEmpty ? design : draft.finish(),
    label: names.size === 1 ? [...names][0]! : '여러 변경',
    ...changes,
  }
}
export type { Command, NewNode }
