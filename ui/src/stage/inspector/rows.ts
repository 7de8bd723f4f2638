// Arranges the properties from the program's tables in rows. Related ones share a row.
import type { Def } from '../../film/document/tables.svelte'

export interface PanelRow {
  label: string
  defs: Def[]
  axes: string[]
  rare: boolean
}

const sets: [RegExp, string[], string[]][] = [
  [/^(.+)\.x$/, ['$1.y', '$1.z'], ['X', 'Y', 'Z']],
  [/^(.*)width$/, ['$1height'], ['W', 'H']],
  [/^(.*)color$/, ['$1opacity'], []],
]

// Only shown if their value isn't the default, or if all properties are shown.
const rare =
  /^(skew\.|time\.(remap|source_in|frame_blending)|media\.source_in|text\.(line_height_(unit|px)|width|height|layout_rules|vertical_align|overflow|max_lines|trim|direction|missing|decoration|case)|font\.italic|paragraph\.|list\.|transform_3d\.orientation)/

const rareInParts =
  /^(node_key|input_[ab]|output_route|rule|below|space|interp|miter_limit|start_cap|end_cap|open_align|sides|width\.|corners\.|smoothing|reverse|seed|quality|arc\.)/

// Shortens names, because "상자 너비" and "상자 높이" are too long for one row: together they are the size of the box.
function joined(first: string, second: string): string {
  const [thing, side] = first.split(' ')
  return side && second.startsWith(`${thing} `) ? `${thing} 크기` : `${first}, ${second}`
}

export function rowsOf(defs: Def[], label: (def: Def) => string, sub = ''): PanelRow[] {
  const byName = new Map(defs.map(def => [def.name, def]))
  const taken = new Set<string>()
  const isRare = (def: Def) => (sub ? rareInParts : rare).test(def.name)
  return defs.flatMap(def => {
    if (taken.has(def.name)) return []
    const ofLine = def.name === 'width' && sub.startsWith('cloud_') // it isn't one side of a box
    for (const [first, more, axes] of ofLine ? [] : sets) {
      const others = first.test(def.name)
        ? more.flatMap(name => byName.get(def.name.replace(first, name)) ?? []).filter(({ kind }) => kind === 'number')
        : []
      if (!others.length) continue
      // A colour and its opacity only share a row in parts.
      if (!axes.length && (!sub || def.kind !== 'color')) continue
      others.forEach(other => taken.add(other.name))
      const name = label(def)
      return [
        {
          label: axes[0] === 'X' ? name.replace(/ ?X$/, '') : axes.length ? joined(name, label(others[0]!)) : name,
          defs: [def, ...others],
          axes,
          rare: isRare(def),
        },
      ]
    }
    return [{ label: label(def), defs: [def], axes: [], rare: isRare(def) }]
  })
}

// The properties that are in all of these lists, with the values that all of them allow.
export function inCommon(lists: Def[][]): Def[] {
  const [first = [], ...others] = new Set(lists)
  if (!others.length) return first
  return first.flatMap(def => {
    const all = [def, ...others.flatMap(list => list.find(other => other.name === def.name) ?? [])]
    if (all.length <= others.length) return []
    const [least, most] = [
      Math.max(...all.map(({ range }) => range?.[0] ?? -Infinity)),
      Math.min(...all.map(({ range }) => range?.[1] ?? Infinity)),
    ]
    return { ...def, range: [least, most] }
  })
}

// The groups of a layer's panel, by the beginning of the properties' names.
export const propertyGroups = [
  ['place', '배치', /^(position|scale|rotation|anchor|opacity|skew)\b/],
  ['space', '3D', /^transform_3d\./],
  ['body', '', /^(size|corner|fill|stroke|text|font)\b/],
  ['paragraph', '문단', /^(paragraph|list)\b/],
  ['time', '시간', /^(time|media)\./],
  ['sound', '소리', /^audio\./],
] as const

const order = ['position', 'scale', 'rotation', 'anchor', 'opacity']
const place = (name: string) => order.findIndex(start => name.startsWith(start)) + 1 || order.length + 1
export const inOrder = (defs: Def[]) => [...defs].sort((a, b) => place(a.name) - place(b.name))
