import { describe, expect, it } from 'vitest'
import { refusal } from '../../native/errors'
import { boxInParent, boxOf, boxOnCanvas, cornersOnCanvas } from './boxes'
import { edit, followText, type Command } from './edit'
import { example } from './example'
import { done, opened, redone, undone } from './history'
import { designText, readDesign } from './read'
import type { Design, Node, Shape, Text } from './schema'
import { nodeOf, nodesIn, parentOf } from './tree'

const forest = readDesign(example)
const of = (...nodes: unknown[]) => readDesign(JSON.stringify({ format: 1, id: forest.id, nodes }))
const idsOf = (design: Design) => [...nodesIn(design)].map(node => node.id)
const rounded = (value: object) =>
  JSON.parse(JSON.stringify(value), (_, part) => (typeof part === 'number' ? Math.round(part * 1000) / 1000 + 0 : part))
// Checks that the result of each edit is a design that can be read again.
function run(design: Design, ...commands: Command[]) {
  const before = designText(design)
  const result = edit(design, commands)
  expect(designText(design)).toBe(before)
  expect(idsOf(readDesign(designText(result.design)))).toEqual(idsOf(result.design))
  for (const id of idsOf(result.design)) expect(nodeOf(result.design, id)?.id).toBe(id)
  return result
}
const refused = (design: Design, ...commands: unknown[]) => {
  try {
    edit(design, commands as Command[])
  } catch (failure) {
    return refusal(failure)
  }
  throw new Error('taken')
}

describe('an edit', () => {
  it('copies only the way to what it changes', () => {
    const { design, changed } = run(forest, { op: 'set', ids: ['moon'], props: { x: 10, opacity: 1 } })
    expect(changed).toEqual(['moon'])
    expect(nodeOf(design, 'moon')).toMatchObject({ x: 10, y: 134 })
    expect(nodeOf(design, 'moon')).not.toHaveProperty('opacity')
    expect(nodeOf(design, 'hill')).toBe(nodeOf(forest, 'hill'))
    expect(edit(design, [{ op: 'set', ids: ['moon'], props: { x: 10 } }]).design).toBe(design)
  })

  it('sets members inside of records, and gives defaults for null', () => {
    const { design } = run(
      forest,
      { op: 'set', ids: ['title'], props: { style: { 'font.size': 40, 'font.family': null }, y: null } },
      { op: 'set', ids: ['moon'], props: { motion: { tracks: { OPACITY: [{ time: 0, value: 1, ease: 'LINEAR' }] } } } },
    )
    expect(nodeOf(design, 'title')).toMatchObject({ style: { 'font.size': 40, 'text.box': 'fixed' } })
    expect(nodeOf(design, 'title')).not.toHaveProperty('y')
    expect(nodeOf(design, 'moon')!.motion!.tracks).toMatchObject({
      OPACITY: [{ time: 0, value: 1 }],
      TRANSLATION_Y: [{ time: 200 }, {}],
    })
  })

  it('gives a text defaults for null too', () => {
    const text = of({ id: 'a', kind: 'text', text: 'abc', w: 50, ranges: [{ start: 0, end: 2, style: {} }] })
    const { design } = run(text, { op: 'set', ids: ['a'], props: { text: null, w: null, h: 20 } })
    expect(nodeOf(design, 'a')).toEqual({ id: 'a', kind: 'text', h: 20, style: { 'text.box': 'fixed' } })
  })

  it('adds with new ids, which are never given again', () => {
    const { design, created } = run(forest, {
      op: 'add',
      node: { kind: 'frame', nodes: [{ kind: 'text', id: 'text-9' }, { kind: 'text' }] },
      parent: 'forest',
      index: 1,
    })
    expect(created).toEqual(['frame-1', 'text-9', 'text-10'])
    expect(idsOf(design).slice(0, 4)).toEqual(['forest', 'moon', 'frame-1', 'text-9'])
    const gone = run(design, { op: 'remove', ids: ['text-10', 'frame-1'] })
    expect(gone.removed).toEqual(['frame-1', 'text-9', 'text-10'])
    expect(run(gone.design, { op: 'add', node: { kind: 'text' } }).created).toEqual(['text-11'])
  })

  it('copies with patterns that show the copies', () => {
    const design = of(
      {
        id: 'f',
        kind: 'frame',
        nodes: [
          { id: 'dot', kind: 'shape' },
          { id: 'wall', kind: 'shape', fills: [{ kind: 'pattern', node: 'dot' }] },
        ],
      },
      { id: 'top', kind: 'text' },
    )
    const copied = run(design, { op: 'duplicate', ids: ['f', 'wall'], by: [20, 0] })
    expect(idsOf(copied.design)).toEqual(['f', 'dot', 'wall', 'frame-1', 'shape-2', 'shape-3', 'top'])
    expect(nodeOf(copied.design, 'frame-1')!.x).toBe(20)
    expect((nodeOf(copied.design, 'shape-3') as Shape).fills).toEqual([{ kind: 'pattern', node: 'shape-2' }])
  })

  const turned = of(
    {
      id: 'a',
      kind: 'frame',
      x: 50,
      y: 20,
      w: 300,
      h: 200,
      rotation: 30,
      flip: 'y',
      nodes: [
        { id: 'one', kind: 'shape', x: 10, y: 20, w: 30, h: 50, rotation: 15 },
        { id: 'two', kind: 'text', x: 90, flip: 'x' },
      ],
    },
    {
      id: 'b',
      kind: 'group',
      x: 500,
      y: 9,
      pivot: [4, 5],
      rotation: -70,
      nodes: [{ id: 'three', kind: 'shape', w: 10, h: 10 }],
    },
  )
  it.each<[string, Command]>([
    ['into another parent', { op: 'move', ids: ['one', 'two'], parent: 'b', index: 0 }],
    ['onto the canvas', { op: 'move', ids: ['two', 'one'], parent: null }],
    ['into a new frame', { op: 'group', ids: ['one', 'three'], kind: 'frame', id: 'c' }],
    ['into a new group', { op: 'group', ids: ['two', 'one'] }],
    ['out of a frame', { op: 'ungroup', ids: ['a', 'b'] }],
  ])('keeps what is seen where it is while nodes go %s', (_, command) => {
    const { design, removed } = run(turned, command)
    for (const id of ['one', 'two', 'three'])
      expect(rounded(cornersOnCanvas(design, id))).toEqual(rounded(cornersOnCanvas(turned, id)))
    expect(removed).toEqual(command.op === 'ungroup' ? ['a', 'b'] : [])
  })
  it('moves in drawing order, and puts a group around its content', () => {
    const design = of(...['a', 'b', 'c', 'd'].map((id, at) => ({ id, kind: 'shape', x: at * 100, w: 50, h: 50 })))
    expect(idsOf(run(design, { op: 'move', ids: ['c', 'a'], index: 1 }).design)).toEqual(['b', 'a', 'c', 'd'])
    const grouped = run(design, { op: 'group', ids: ['c', 'b'], name: '둘' }).design
    expect(idsOf(grouped)).toEqual(['a', 'group-1', 'b', 'c', 'd'])
    expect(nodeOf(grouped, 'group-1')).toMatchObject({ name: '둘', x: 100, pivot: [75, 25] })
    // Anything that a mask cuts off doesn't count.
    const cut = run(
      design,
      { op: 'set', ids: ['b'], props: { mask: 'alpha' } },
      { op: 'group', ids: ['b', 'c'] },
    ).design
    expect([nodeOf(cut, 'group-1')!.x, boxOf(nodeOf(cut, 'group-1')!)]).toEqual([100, { x: 0, y: 0, w: 50, h: 50 }])
  })

  it('resizes from the top left corner, and a group with its content', () => {
    const wide = run(turned, { op: 'resize', id: 'one', w: 300 }, { op: 'resize', id: 'b', w: 500 }).design
    expect(rounded(cornersOnCanvas(wide, 'one')[0]!)).toEqual(rounded(cornersOnCanvas(turned, 'one')[0]!))
    expect(rounded(cornersOnCanvas(wide, 'three')[0]!)).toEqual(rounded(cornersOnCanvas(turned, 'three')[0]!))
    expect(boxOf(nodeOf(wide, 'b')!)).toEqual({ x: 0, y: 0, w: 500, h: 10 })
    const hill = run(forest, { op: 'resize', id: 'hill', w: 300, h: 160 }).design
    expect(boxInParent(nodeOf(hill, 'hill')!)).toEqual({ x: 0, y: 520, w: 300, h: 160 })
    expect(nodeOf(hill, 'edge')).toMatchObject({ w: 300, h: 160 })
  })

  it('aligns boxes, and leaves equal gaps between them', () => {
    const design = of(
      { id: 'a', kind: 'shape', w: 10 },
      { id: 'b', kind: 'shape', x: 15, w: 20 },
      { id: 'c', kind: 'shape', x: 90, w: 10 },
    )
    const at = (mode: 'min' | 'center' | 'max' | 'distribute') =>
      idsOf(design).map(
        id => boxOnCanvas(run(design, { op: 'align', ids: ['a', 'b', 'c'], axis: 'x', mode }).design, id).x,
      )
    expect([at('min'), at('center'), at('max'), at('distribute')]).toEqual([
      [0, 0, 0],
      [45, 40, 45],
      [90, 80, 90],
      [0, 40, 90],
    ])
  })

  it('fits texts to their letters from the side they are aligned to', () => {
    const design = of({ id: 't', kind: 'text', x: 100, w: 80, h: 20, text: 'ab', style: { 'text.align': 'right' } })
    const { design: longer } = edit(design, [{ op: 'set', ids: ['t'], props: { text: 'abcd' } }], ({ text }) => ({
      w: text!.length * 40,
      h: 20,
    }))
    expect(nodeOf(longer, 't')).toMatchObject({ x: 20, w: 160 })
    expect((nodeOf(run(design, { op: 'resize', id: 't', w: 50 }).design, 't') as Text).style!['text.box']).toBe(
      'auto_height',
    )
  })

  it.each<[string, string, ...unknown[]]>([
    ['unknown', 'commands[0]', { op: 'explode' }],
    ['unknown', 'commands[0].props.colour', { op: 'set', ids: ['moon'], props: { colour: 1 } }],
    ['unknown', 'commands[0].props.kind', { op: 'set', ids: ['moon'], props: { kind: 'text' } }],
    [
      'value',
      'commands[1].props.opacity',
      { op: 'set', ids: ['moon'], props: { x: 1 } },
      { op: 'set', ids: ['moon'], props: { opacity: 2 } },
    ],
    [
      'value',
      'commands[0].node.fills[0].color',
      { op: 'add', node: { kind: 'shape', fills: [{ kind: 'solid', color: 'red' }] } },
    ],
    ['value', 'moon', { op: 'add', node: { kind: 'shape', id: 'moon' } }],
    ['not_found', 'sun', { op: 'remove', ids: ['sun'] }],
    ['parent', 'moon', { op: 'add', node: { kind: 'shape' }, parent: 'moon' }],
    ['parent', 'hill', { op: 'move', ids: ['hill'], parent: 'hill' }],
    [
      'locked',
      'forest',
      { op: 'set', ids: ['forest'], props: { locked: true } },
      { op: 'set', ids: ['moon'], props: { x: 1 } },
    ],
    [
      'value',
      'shape-1.x',
      { op: 'set', ids: ['moon'], props: { x: 999_999 } },
      { op: 'duplicate', ids: ['moon'], by: [999, 0] },
    ],
  ])('refuses %s at %s, and changes nothing', (code, place, ...commands) => {
    const before = designText(forest)
    const failure = refused(forest, ...commands)
    expect([failure.code, failure.message, failure.detail]).toEqual([
      code,
      expect.stringContaining(place),
      expect.objectContaining({ index: commands.length - 1 }),
    ])
    expect(failure.hint).not.toBe('')
    expect([designText(forest), idsOf(forest).every(id => nodeOf(forest, id))]).toEqual([before, true])
  })

  // Searching the whole list for each node would take minutes.
  it('finds its nodes among ten thousand', () => {
    const children = Array.from({ length: 10_000 }, (_, at) => ({ id: `n${at}`, kind: 'shape', x: at }) as Node)
    let design = of({ id: 'f', kind: 'frame', nodes: children })
    for (let at = 0; at < 1000; at++)
      design = edit(design, [{ op: 'set', ids: [`n${at * 10}`], props: { y: 5 } }]).design
    design = edit(design, [
      { op: 'set', ids: children.map(child => child.id).reverse(), props: { y: 7 } },
      { op: 'remove', ids: children.slice(5).map(child => child.id) },
    ]).design
    expect([idsOf(design).length, parentOf(design, 'n4')!.id]).toEqual([6, 'f'])
  })
})

it.each([
  ['여름밤 숲', '여름 숲', [[3, 4]]],
  ['여름밤 숲', '여름밤 숲이', [[4, 6]]],
  ['여름밤 숲', '', []],
])('styles stay with their letters from "%s" to "%s"', (before, after, ranges) => {
  expect(followText([{ start: 4, end: 5, style: {} }], before, after).map(({ start, end }) => [start, end])).toEqual(
    ranges,
  )
})

describe('the history', () => {
  it('takes steps back and forth, each with a revision of its own', () => {
    let history = opened(forest)
    const first = history.revision
    history = done(history, edit(history.design, [{ op: 'add', node: { kind: 'text' } }]))
    history = done(history, edit(history.design, []))
    expect([history.revision, history.past.length]).toEqual([first + 1, 1])
    history = undone(history)
    expect([idsOf(history.design), history.revision]).toEqual([idsOf(forest), first + 2])
    expect(idsOf(redone(history).design)).toContain('text-1')
    expect(edit(history.design, [{ op: 'add', node: { kind: 'text' } }]).created).toEqual(['text-2'])
    expect(undone(undone(history))).toBe(undone(history))
  })
  it('keeps two hundred steps', () => {
    let history = opened(forest)
    for (let x = 1; x <= 250; x++)
      history = done(history, edit(history.design, [{ op: 'set', ids: ['moon'], props: { x } }]))
    expect(history.past.length).toBe(200)
    for (let x = 0; x < 250; x++) history = undone(history)
    expect(nodeOf(history.design, 'moon')!.x).toBe(50)
  })
})
