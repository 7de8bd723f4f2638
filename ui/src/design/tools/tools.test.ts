import { describe, expect, it } from 'vitest'
import { edit } from '../document/edit'
import { example } from '../document/example'
import { done, opened, redone, undone, type History } from '../document/history'
import { readDesign } from '../document/read'
import { nodeOf } from '../document/tree'
import { eases, presets, tracks } from '../document/schema'
import { drawing_tools } from '../document/drawing'
import { takes } from './takes'
import { runTool, tools, type Desk } from './tools'

// A design page without a window.
class Page implements Desk {
  name = '숲'
  dirty = false
  selection: string[] = []
  missingFonts: string[] = []
  asked: object[] = []
  constructor(public history: History) {}
  edit: Desk['edit'] = commands => {
    this.history = done(this.history, edit(this.history.design, commands))
  }
  undo = () => {
    this.history = undone(this.history)
  }
  redo = () => {
    this.history = redone(this.history)
  }
  exportVideo: Desk['exportVideo'] = settings => void this.asked.push(settings)
  send: Desk['send'] = async sending => (this.asked.push(sending), { add: 1 })
}
const page = (text = example) => new Page(opened(readDesign(text)))
const run = (desk: Page, name: string, args: object = {}) => runTool(desk, { name, args }) as Promise<any>
const refused = (desk: Page, name: string, args: object) =>
  run(desk, name, args).then(
    () => {
      throw new Error('taken')
    },
    failure => JSON.parse(failure.message),
  )

describe('agents', () => {
  it('are told of every tool, and of all that it can do', () => {
    expect(Object.keys(tools).sort()).toEqual([...takes.keys()].sort())
    const told = JSON.stringify([...takes])
    for (const names of [Object.keys(presets), Object.keys(tracks), eases, drawing_tools])
      expect(told).toContain(JSON.stringify(names))
  })

  it('read the design', async () => {
    const desk = page()
    const summary = await run(desk, 'design_summary')
    expect(summary).toMatchObject({
      revision: desk.history.revision,
      name: '숲',
      selection: [],
      frames: [{ id: 'forest', box: [0, 0, 600, 840], duration: 4000 }],
    })
    expect((await run(desk, 'design_list')).nodes[4]).toEqual({
      id: 'grass',
      kind: 'shape',
      name: '',
      parent: 'hill',
      box: [0, 0, 600, 320],
    })
    expect(await run(desk, 'design_find', { name: '여름' })).toMatchObject({
      count: 1,
      nodes: [{ id: 'title', parent: 'forest' }],
    })
    expect((await run(desk, 'design_read')).nodes).toEqual(JSON.parse(example).nodes)
    desk.selection = ['moon', 'gone']
    expect((await run(desk, 'design_read')).nodes).toMatchObject([{ id: 'moon' }])
    expect(await run(desk, 'design_get', { id: 'edge' })).toMatchObject({ parent: 'hill', node: { mask: 'alpha' } })
    expect(await run(desk, 'design_get_motion_context', { id: 'title' })).toMatchObject({
      frame: 'forest',
      duration: 4000,
      motion: { presets: [{ style: 'TextStagger' }] },
    })
  })

  it('learn all members from one help', async () => {
    const help = await run(page(), 'design_help')
    expect(help.kinds.shape.shape).toContain('rect, ellipse, polygon, star, path')
    expect(help.effects.drop_shadow.blur).toContain('기본 8')
    expect(help.commands.map(({ op }: { op: string }) => op)).toContain('align')
    expect(JSON.stringify(help).length).toBeLessThan(40_000)
  })

  it('change it in steps that people can take back', async () => {
    const desk = page()
    const base = () => ({ base_revision: desk.history.revision })
    const batch = await run(desk, 'design_batch', {
      ...base(),
      commands: [
        { op: 'add', node: { id: 'star', kind: 'shape', shape: 'star' }, parent: 'forest' },
        { op: 'set', ids: ['star'], props: { x: 5 } },
      ],
    })
    expect(batch).toEqual({
      revision: desk.history.revision,
      label: '여러 변경',
      created: ['star'],
      changed: [],
      removed: [],
    })
    expect(await run(desk, 'design_undo', base())).toMatchObject({
      revision: batch.revision + 1,
      removed: ['star'],
      created: [],
    })
    expect(await run(desk, 'design_redo', base())).toMatchObject({ created: ['star'] })
    expect(await run(desk, 'design_redo', base())).toMatchObject({ label: '', created: [] })

    await run(desk, 'design_motion', {
      ...base(),
      id: 'star',
      edit: {
        type: 'track',
        field: 'ROTATION',
        keys: [
          { time: 1.5, value: 90 },
          { time: 0, value: 0, ease: 'EASE_IN' },
        ],
      },
    })
    await run(desk, 'design_motion', {
      ...base(),
      id: 'star',
      edit: { type: 'preset', style: 'Opacity', start: 0.25, props: { from: 0.5 } },
    })
    expect(nodeOf(desk.history.design, 'star')!.motion).toEqual({
      tracks: {
        ROTATION: [
          { time: 0, value: 0, ease: 'EASE_IN' },
          { time: 1500, value: 90 },
        ],
      },
      presets: [{ style: 'Opacity', start: 250, props: { from: 0.5 } }],
    })

    const drawing = await run(desk, 'design_cursor', {
      ...base(),
      steps: [
        {
          tool: 'frame',
          points: [
            [1000, 0],
            [1400, 300],
          ],
        },
        {
          tool: 'ellipse',
          points: [
            [1100, 100],
            [1150, 130],
          ],
          shift: true,
          alt: true,
        },
        {
          tool: 'arrow',
          points: [
            [0, 900],
            [0, 1000],
          ],
        },
      ],
    })
    const [frame, ellipse, arrow] = drawing.created.map((id: string) => nodeOf(desk.history.design, id))
    expect(frame).toMatchObject({ x: 1000, w: 400, nodes: [ellipse] })
    expect(ellipse).toMatchObject({ x: 50, y: 50, shape: 'ellipse' })
    expect(arrow).toMatchObject({ x: -50, y: 950, h: 0, rotation: 90 })
  })

  it('prepare exports and sendings, which people confirm', async () => {
    const desk = page()
    expect(
      await run(desk, 'design_export_video', { base_revision: desk.history.revision, id: 'forest', fps: 24 }),
    ).toMatchObject({ status: 'awaiting_confirmation' })
    await run(desk, 'design_to_editor', { nodeIds: ['moon'], choices: { 'moon/x': 'design' } })
    expect(desk.asked).toEqual([
      { id: 'forest', fps: 24, quality: 'high', constraint: { type: 'SCALE', value: 1 } },
      { nodeIds: ['moon'], imageNodeIds: [], choices: { 'moon/x': 'design' }, dryRun: true, target: {} },
    ])
  })

  it.each<[string, string, object]>([
    ['design_open', 'unknown', {}],
    ['design_summary', 'unknown', { deep: true }],
    ['design_list', 'value', []],
    ['design_read', 'unknown', { id: 'moon' }],
    ['design_get', 'value', {}],
    ['design_get', 'not_found', { id: 'sun' }],
    ['design_find', 'value', { name: 'a', limit: 201 }],
    ['design_help', 'unknown', { topic: 'x' }],
    ['design_get_motion_context', 'parent', { id: 'loose' }],
    ['design_batch', 'stale_revision', { base_revision: 1, commands: [{}] }],
    [
      'design_batch',
      'unknown',
      {
        commands: [
          { op: 'set', ids: ['moon'], props: { x: 1 } },
          { op: 'set', ids: ['moon'], props: { wide: 1 } },
        ],
      },
    ],
    ['design_undo', 'stale_revision', { base_revision: 0 }],
    ['design_redo', 'value', { base_revision: -1 }],
    ['design_motion', 'value', { id: 'moon', edit: { type: 'preset', style: 'Opacity', props: { from: 5 } } }],
    [
      'design_motion',
      'value',
      {
        id: 'moon',
        edit: {
          type: 'track',
          field: 'OPACITY',
          keys: [
            { time: 1, value: 1 },
            { time: 1, value: 0 },
          ],
        },
      },
    ],
    [
      'design_motion',
      'value',
      { id: 'moon', edit: { type: 'track', field: 'OPACITY', keys: [{ time: 1, value: 1.5 }] } },
    ],
    ['design_cursor', 'limit', { steps: [{ tool: 'line', points: [[0, 0]] }] }],
    ['design_cursor', 'limit', { steps: [{ tool: 'line', points: Array(3).fill([0, 0]) }] }],
    ['design_export_video', 'parent', { id: 'moon' }],
    ['design_to_editor', 'not_found', { nodeIds: ['sun'] }],
    ['design_to_editor', 'value', { nodeIds: ['moon'], target: { newScene: { name: '' } } }],
    ['design_to_editor', 'value', { nodeIds: ['moon'], choices: { a: 'both' } }],
  ])('are told why %s refuses: %s', async (name, code, args) => {
    const desk = page(example.replace('"nodes":[', '"nodes":[{"id":"loose","kind":"shape"},'))
    const { design, revision } = desk.history
    const needsBase = /batch|undo|redo|motion$|cursor|video/.test(name)
    const refusal = await refused(desk, name, needsBase ? { base_revision: revision, ...args } : args)
    expect(refusal).toEqual({
      error: expect.objectContaining({ code, message: expect.any(String) }),
      hint: expect.stringMatching(/design_|잠금/),
    })
    expect([desk.history.design, desk.asked]).toEqual([design, []])
  })

  it('use pictures that people have put into the design, and no others', async () => {
    const desk = page()
    const fill = (id: string, asset: string) => [{ op: 'set', ids: [id], props: { fills: [{ kind: 'image', asset }] } }]
    const batch = (commands: object[]) => ({ base_revision: desk.history.revision, commands })
    const [photo, other] = ['a'.repeat(64), 'b'.repeat(64)]
    desk.edit(fill('moon', photo) as Parameters<Desk['edit']>[0])
    expect(await run(desk, 'design_batch', batch(fill('grass', photo)))).toMatchObject({ changed: ['grass'] })
    const { error } = await refused(desk, 'design_batch', batch(fill('grass', other)))
    expect(error).toMatchObject({ code: 'not_found', pictures: [{ asset: photo }] })
  })

  it('get no more than they can take in', async () => {
    const leaf = (id: string) => ({ id, kind: 'text', text: '숲'.repeat(50) })
    const frames = Array.from({ length: 40 }, (_, f) => ({
      id: `f${f}`,
      kind: 'frame',
      nodes: Array.from({ length: 50 }, (_, n) => leaf(`n${f}-${n}`)),
    }))
    const desk = page(JSON.stringify({ format: 1, id: '0'.repeat(32), nodes: frames }))
    for (const name of ['design_list', 'design_read']) {
      const answer = await run(desk, name)
      expect(new TextEncoder().encode(JSON.stringify(answer)).length).toBeLessThanOrEqual(65_536)
      expect(answer.nodes.length).toBe(40)
    }
    expect((await run(desk, 'design_list')).nodes[3]).toMatchObject({ id: 'f3', more: 50 })
    expect((await run(desk, 'design_read')).nodes[3].nodes[0]).toEqual({ id: 'n3-0', more: 0 })
    desk.edit([{ op: 'set', ids: ['n0-0'], props: { text: '숲'.repeat(90_000) } }])
    expect((await run(desk, 'design_get', { id: 'n0-0' })).node).toEqual({
      id: 'n0-0',
      kind: 'text',
      text: { more: 90_000 },
    })
  })
})
