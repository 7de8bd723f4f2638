import { expect, test } from 'vitest'
import type { Design, Node } from '../document/schema'
import { fit } from './fit'
import { flatten } from './flatten'
import type { Scope } from './records'

const design = (...nodes: Node[]): Design => ({ format: 1, id: 'a'.repeat(32), nodes })
const red = [{ kind: 'solid', color: '#ff0000ff' }] as const
const box = (id: string, more: object = {}): Node => ({ id, kind: 'shape', w: 10, h: 10, fills: red, ...more }) as Node
const frame = (id: string, nodes: Node[], more: object = {}): Node =>
  ({ id, kind: 'frame', w: 100, h: 100, nodes, ...more }) as Node
const scopesOf = (scopes: readonly Scope[]) =>
  scopes
    .map(scope => (scope.type === 'Matte' ? `Matte ${scope.source}` : scope.type === 'Blend' ? scope.mode : scope.type))
    .join(' ')

test('scopes from the outermost in, and none that changes nothing', () => {
  const cases: [string, Node[], string[]][] = [
    ['a plain shape', [box('a')], ['']],
    ['opacity of one paint', [box('a', { opacity: 0.5 })], ['']],
    ['opacity of two', [box('a', { opacity: 0.5, fills: [...red, ...red] })], ['Opacity']],
    ['in a frame', [frame('f', [box('a')])], ['']],
    ['across its edge', [frame('f', [box('a', { x: 91 })])], ['Clip']],
    ['that mixes', [frame('f', [box('a', { x: 91, blend: 'multiply' })])], ['NORMAL Clip MULTIPLY']],
    ['a group lets through', [{ id: 'g', kind: 'group', nodes: [box('a', { blend: 'multiply' })] }], ['MULTIPLY']],
    [
      'a mask cuts what follows, up to the next',
      [box('a'), box('m', { mask: 'alpha' }), box('b'), box('n', { mask: 'luma' }), box('c')],
      ['', 'Matte true', 'Matte false', 'Matte true', 'Matte false'],
    ],
    ['effects hold the opacity', [box('a', { opacity: 0.5, effects: [{ kind: 'blur', radius: 4 }] })], ['Effect']],
    [
      'children that cut through each other',
      [{ id: 'g', kind: 'group', depth: true, nodes: [box('a', { turn: [0, 45, 0] }), box('b')] }],
      ['Depth Plane', 'Depth Plane'],
    ],
    ['seen from the side', [box('a', { turn: [0, 90, 0] })], []],
    ['hidden', [box('a', { hidden: true })], []],
  ]
  for (const [name, nodes, expected] of cases)
    expect(
      flatten(design(...nodes)).items.map(item => scopesOf(item.scopes)),
      name,
    ).toEqual(expected)
})

test('a frame’s lines lie over its content and aren’t cut with it', () => {
  const lined = (align?: string) => frame('f', [box('a', { x: 95 })], { fills: red, strokes: [{ ...red[0], align }] })
  const edgeOf = (node: Node) => {
    const { items } = flatten(design(node))
    expect(items.map(item => scopesOf(item.scopes))).toEqual(['', 'Clip', ''])
    return items.at(-1)!.parts[0]!.path.split(' ')[1]
  }
  expect([undefined, 'inside', 'center', 'outside'].map(align => edgeOf(lined(align)))).toEqual([
    '0',
    '0',
    '-0.5',
    '-1',
  ])
})

test('an edit makes new items only for what it changed', () => {
  const nodes = Array.from({ length: 50 }, (_, i) => box(`n${i}`, { x: i }))
  const first = flatten(design(frame('f', nodes, { fills: red })))
  const moved = flatten(design(frame('f', nodes.with(7, box('n7', { x: 99 })), { fills: red })), undefined, first)
  expect(moved.items.filter((item, i) => item !== first.items[i])).toHaveLength(1)
  const named = flatten(
    design(frame('f', nodes.with(7, { ...nodes[7]!, name: 'x' }), { fills: red })),
    undefined,
    first,
  )
  expect(named.items.every((item, i) => item === first.items[i])).toBe(true)
  const dragged = flatten(design(frame('f', nodes, { fills: red, x: 5 })), undefined, first)
  // A move that most items share needs no new items: the canvas moves beneath them, along with what stands still.
  expect(dragged.corner).toEqual([-5, 0])
  expect(dragged.items.every((item, i) => item === first.items[i])).toBe(true)
  const beside = flatten(design(frame('f', nodes, { fills: red, x: 5 }), box('b', { x: 200 })), undefined, dragged)
  expect([beside.corner, beside.items.at(-1)!.matrix]).toEqual([
    [-5, 0],
    [1, 0, 0, 1, 195, 0],
  ])
  // Moves in whole steps while dragging, and exactly at the end.
  let held = dragged
  for (let x = 5; x < 25; x += 0.7) held = flatten(design(frame('f', nodes, { fills: red, x })), undefined, held, 2)
  expect([held.corner, held.items]).toEqual([[-25, 0], first.items])
  const left = flatten(design(frame('f', nodes, { fills: red, x: 24.6 })), undefined, held)
  expect([left.corner[0], left.items]).toEqual([expect.closeTo(-24.6), first.items])
})

test('motion comes and goes', () => {
  const appears = {
    motion: {
      presets: [
        { style: 'TextStagger', duration: 1000 },
        { style: 'Scale', duration: 1000, props: { from: [0.5, 0.5], ease: 'LINEAR' } },
      ],
    },
  }
  const title = (more: object) =>
    design({ id: 't', kind: 'text', text: 'ab', w: 100, h: 50, fills: red, ...more } as Node, box('a', more))
  const rest = flatten(title(appears)),
    half = flatten(title(appears), 500, rest),
    back = flatten(title(appears), undefined, half)
  expect(half.items.at(-1)!.matrix).toEqual([0.75, 0, 0, 0.75, 1.25, 1.25])
  expect(back.items).toEqual(rest.items)
  expect(flatten(title(appears), 1000, half).items.at(-1)).toEqual(rest.items.at(-1))
})

test('what the program would refuse is cut first', () => {
  const sight = { scale: 1, box: [-1000, -1000, 1000, 1000] as [number, number, number, number] }
  const shadow = (blur: number) => ({ effects: [{ kind: 'drop_shadow', blur }] })
  const margin = (scale: number) => {
    const [item] = fit(flatten(design(box('a', shadow(100)))).items, { ...sight, scale })
    const [scope] = item!.scopes
    return scope?.type === 'Effect' ? scope.fx.shadow!.radius * scale : 0
  }
  expect(margin(1)).toBe(100)
  expect(margin(20)).toBeLessThan(512)
  expect(margin(20)).toBeGreaterThan(300)

  const many = fit(
    flatten(design(...Array.from({ length: 300 }, (_, i) => box(`n${i}`, { w: i + 1, ...shadow(4) })))).items,
    sight,
  )
  expect(many).toHaveLength(300)
  expect(many.filter(item => item.scopes.length)).toHaveLength(256)
  expect(many.at(-1)!.scopes).toHaveLength(1)

  let deep = box('a', shadow(4))
  for (let i = 0; i < 20; i++)
    deep = { id: `g${i}`, kind: 'group', nodes: [deep], effects: [{ kind: 'blur', radius: 1 }] }
  const [inner] = fit(flatten(design(deep)).items, sight)
  expect(inner!.scopes).toHaveLength(12)
})
