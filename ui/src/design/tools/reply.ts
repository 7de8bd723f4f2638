// Limits what agents get to read to what they can take in at once.
import { boxInParent } from '../document/boxes'
import { describe } from '../document/read'
import {
  childrenOf,
  design_table,
  effects,
  kind_labels,
  lined,
  max_depth,
  max_letters,
  max_nodes,
  node_kinds,
  paints,
  presets,
  range_style,
  text_style,
  tracks,
  type Design,
  type Form,
  type Node,
  type Table,
} from '../document/schema'
import { operations } from '../document/commands'
import { example } from '../document/example'
import { nodesIn } from '../document/tree'

const max_bytes = 65_536 - 2048 // leaves room for the rest of the reply
const sizeOf = (value: unknown) => new TextEncoder().encode(JSON.stringify(value)).length
const countIn = (node: Node) => [...nodesIn(node)].length

// Returns as many levels as fit.
function fitting<T>(levels: (depth: number) => T, least: () => T): T {
  let best: T | undefined
  for (let depth = 1; depth <= max_depth; depth++) {
    const next = levels(depth)
    if (sizeOf(next) > max_bytes) break
    best = next
  }
  return best ?? least()
}

// Returns complete records. The deepest ones are shortened to {id, more}, where `more` counts the nodes inside.
export function records(nodes: readonly Node[]): unknown[] {
  const cut = (node: Node) => ({ id: node.id, more: countIn(node) })
  const to = (nodes: readonly Node[], depth: number): unknown[] =>
    nodes.map(node =>
      depth === 0 ? cut(node) : childrenOf(node).length ? { ...node, nodes: to(childrenOf(node), depth - 1) } : node,
    )
  return fitting(
    depth => to(nodes, depth),
    () => short(nodes.map(node => (nodes.length === 1 ? slim(node) : cut(node)))),
  )
}
// Leaves out the longest texts and lists of a single record.
const slim = (node: Node) =>
  Object.fromEntries(
    Object.entries(node).map(([name, value]) => [
      name,
      sizeOf(value) > 4096 ? { more: value.length ?? Object.keys(value).length } : value,
    ]),
  )
const short = (list: unknown[]) => {
  const most = Math.floor(max_bytes / 1024)
  return sizeOf(list) <= max_bytes ? list : [...list.slice(0, most), { more: list.length - most }]
}

const round = (value: number) => Math.round(value * 100) / 100
export function row(node: Node, parent: string | null) {
  const { x, y, w, h } = boxInParent(node)
  return { id: node.id, kind: node.kind, name: node.name ?? '', parent, box: [x, y, w, h].map(round) }
}
export function rows(design: Design): unknown[] {
  const to = (nodes: readonly Node[], parent: string | null, depth: number): unknown[] =>
    nodes.flatMap(node => {
      const inside = childrenOf(node)
      return depth === 1 && inside.length
        ? [{ ...row(node, parent), more: countIn(node) }]
        : [row(node, parent), ...to(inside, node.id, depth - 1)]
    })
  return fitting(
    depth => to(childrenOf(design), null, depth),
    () => short(to(childrenOf(design), null, 1)),
  )
}

// Describes the tables in words, with each list of members only once.
const members = (table: Table) =>
  Object.fromEntries(
    Object.entries(table).map(([name, { label, form, ...row }]) => [
      name,
      `${label}. ${formText(form)}${!('default' in row) ? '. 필수' : row.default === undefined ? '' : `. 기본 ${JSON.stringify(row.default)}`}`,
    ]),
  )
const formText = (form: Form): string =>
  form.is === 'kinds' || form.is === 'list' ? describe(form).split(' 가운데')[0]! : describe(form)
const kinds = (tables: Readonly<Record<string, Table>>) =>
  Object.fromEntries(Object.entries(tables).map(([kind, table]) => [kind, members(table)]))
const without = (table: Table, shared: Table): Table =>
  Object.fromEntries(Object.entries(table).filter(([name]) => !(name in shared)))

export function help() {
  const { clip, duration, nodes, fills, strokes, radius, w, h, ...common } = node_kinds.frame
  const drawn = { fills, strokes, w, h }
  return {
    about:
      '길이는 px, 각도는 시계 방향 도, 시각은 ms, 색은 #rrggbbaa. 자리는 부모 안의 자리이고 먼저 놓인 노드가 아래다. 기본값인 칸은 적지 않는다. 그림(image)은 디자인에 이미 있는 것만 쓸 수 있고, 새 그림은 사용자가 넣는다.',
    limits: { nodes: max_nodes, depth: max_depth, letters: max_letters },
    document: members(design_table),
    node: members(common),
    box: { about: 'frame, shape, text에 있다. 채우기나 선이 있어야 보인다', ...members(drawn) },
    kinds: Object.fromEntries(
      Object.entries(node_kinds).map(([kind, table]) => [
        kind,
        { about: kind_labels[kind as Node['kind']], ...members(without(table, { ...common, ...drawn })) },
      ]),
    ),
    paints: kinds(paints),
    stroke: { about: '칠 하나에 더하는 칸', ...members(lined) },
    effects: kinds(effects),
    text: { style: members(text_style), range: members(without(range_style, text_style)) },
    motion: { tracks: members(tracks), presets: kinds(presets) },
    commands: Object.entries(operations).map(([op, { about, members: table }]) => ({ op, about, ...members(table) })),
    example: JSON.parse(example),
  }
}
