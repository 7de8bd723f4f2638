// A single value that the program refuses would blank the whole canvas. So every member is tried at both ends of its
// range.
import { expect, test } from 'vitest'
import { effects, type Form, lined, type Node, node_kinds, paints, type Table } from '../document/schema'
import type { Color } from './colors'
import { mapBox, reachOf } from './effects'
import { fit } from './fit'
import { flatten } from './flatten'
import type { Item, Scope } from './records'

const ends = (form: Form): unknown[] => {
  if (form.is === 'number') return [form.min, form.max]
  if (form.is === 'flag') return [false, true]
  if (form.is === 'choice') return [...form.of]
  if (form.is === 'color') return ['#00000000', '#ffffffff']
  if (form.is === 'path') return ['', 'M 0 0', 'M 0 0 Z', 'M 0 0 L 0 0', 'M -1000000 0 Q 1000000 5 0 0 C 1 1 1 1 0 0']
  if (form.is === 'tuple') return [0, 1].map(end => form.of.map(part => ends(part).at(-end)))
  if (form.is === 'record')
    return [0, 1].map(end =>
      Object.fromEntries(Object.entries(form.of).map(([name, row]) => [name, ends(row.form).at(-end)])),
    )
  return []
}
const varied = (table: Table, base: object): object[] =>
  Object.entries(table).flatMap(([name, { form }]) => ends(form).map(value => ({ ...base, [name]: value })))

const red = { kind: 'solid', color: '#ff000080' }
const looks = [
  ...Object.entries(paints)
    .filter(([kind]) => kind !== 'image' && kind !== 'pattern')
    .flatMap(([kind, table]) => varied(table, { kind }))
    .map(fill => ({ fills: [fill] })),
  ...varied(lined, red).map(stroke => ({ strokes: [stroke] })),
  ...Object.entries(effects)
    .flatMap(([kind, table]) => varied(table, { kind }))
    .map(effect => ({ effects: [effect] })),
]
const nodes = [
  ...Object.entries(node_kinds)
    .filter(([kind]) => kind !== 'text')
    .flatMap(([kind, table]) =>
      varied(table, { kind, fills: [red], strokes: [red], effects: [{ kind: 'drop_shadow' }] }),
    ),
  ...looks.flatMap(look =>
    [{}, { w: 0, h: 0 }, { w: 1e6, h: 1e6, rotation: 30 }].map(size => ({ kind: 'shape', ...size, ...look })),
  ),
]

const within = (values: readonly number[], most: number) => values.every(value => Math.abs(value) <= most)
const isColor = (color: Color) => color.every(value => value >= 0 && value <= 1)
const isPath = (path: string) =>
  /^M [-\d. MLQCZ]*$/.test(path) &&
  path.length <= 2_000_000 &&
  path.split(' ').every(word => word >= 'A' || (word !== '' && Math.abs(+word) <= 1e6))

function scopeFault(scope: Scope, scale: number): string {
  if (scope.type === 'Clip') return isPath(scope.path) && within(scope.matrix, 1e8 - 1) ? '' : 'clip'
  if (scope.type === 'Plane') {
    const [, , , , , , g, h, i] = scope.matrix as number[],
      [x0, y0, x1, y1] = scope.rect
    const near = [
      [x0, y0],
      [x1, y0],
      [x0, y1],
      [x1, y1],
    ].some(([x, y]) => g! * x! + h! * y! + i! <= 1e-9)
    return within([...scope.matrix, ...scope.rect], 1e8) && x0 < x1 && y0 < y1 && !near ? '' : 'plane'
  }
  if (scope.type !== 'Effect') return ''
  const { fx } = scope,
    shadows = [fx.shadow, ...(fx.additional ?? []), ...(fx.inner ?? [])].filter(shadow => !!shadow)
  const lengths = [
    fx.blur,
    fx.texture?.radius ?? 0,
    fx.ramp?.radius ?? 0,
    fx.backdrop?.radius ?? 0,
    ...shadows.flatMap(({ radius, spread, offset }) => [radius, spread, ...offset]),
  ]
  if (!within(lengths, 512) || !shadows.every(shadow => isColor(shadow.color))) return 'effect'
  if (
    !within(
      [...(fx.grid ?? []), ...(fx.ramp ? [...fx.ramp.start, ...fx.ramp.end] : []), ...(fx.backdrop?.rect ?? [])],
      1e8,
    )
  )
    return 'effect place'
  return fx.backdrop || reachOf(fx) * scale <= 512 ? '' : 'effect reach'
}
function fault({ size, matrix, color, parts, scopes }: Item, scale: number): string {
  if (!size.every(side => side > 0 && side <= 1e6) || !within(matrix, 1e8) || !isColor(color)) return 'item'
  if (!within(mapBox(matrix, [0, 0, ...size]), Infinity)) return 'place'
  for (const { path, color, gradient } of parts) {
    if (!isPath(path) || !isColor(color)) return `part ${path.slice(0, 40)}`
    if (
      gradient &&
      !(
        within(gradient.matrix, 1e8) &&
        within(gradient.focus ?? [], 1e6) &&
        gradient.stops.length > 1 &&
        gradient.stops.every(([offset, color]) => offset >= 0 && offset <= 1 && isColor(color))
      )
    )
      return 'gradient'
  }
  return scopes.map(scope => scopeFault(scope, scale)).find(text => text) ?? ''
}

test('no value of a design is refused', () => {
  expect(nodes.length).toBeGreaterThan(500)
  for (const [i, node] of nodes.entries())
    for (const scale of [0.01, 1, 64]) {
      const { items } = flatten({
        format: 1,
        id: '',
        nodes: [{ id: 'top', kind: 'frame', rotation: 10, nodes: [{ id: `n${i}`, ...node } as Node] }],
      })
      for (const item of fit(items, { scale, box: [-1e7, -1e7, 1e7, 1e7] }))
        expect(fault(item, scale), `${JSON.stringify(node).slice(0, 300)} at ${scale}`).toBe('')
    }
})
