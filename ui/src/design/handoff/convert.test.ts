import { describe, expect, it } from 'vitest'
import { emptyDesign } from '../document/read'
import { edit, type NewNode } from '../document/edit'
import { convert, picturedIn } from './convert'
import type { Keyed } from './keys'
import type { Fields } from './parts'

const around = {
  fps: { num: 10, den: 1 },
  board: { width: 300, height: 200 },
  known: new Map(),
  pictures: new Map(),
  pictureOf: () => null,
  familyOf: () => 'Pretendard',
}
const layersOf = (node: NewNode, ids = ['a'], more = {}) => {
  const { design } = edit(emptyDesign(), [{ op: 'add', node }])
  return convert({ ...around, ...more, design }, ids)
}
const only = (node: NewNode) => layersOf({ id: 'a', ...node })[0]!.fields

describe('a node as a layer', () => {
  it('turns about its middle, and flips by a negative scale', () => {
    expect(only({ kind: 'shape', x: 10, y: 20, w: 100, h: 50, rotation: 30, flip: 'y', opacity: 0.5 })).toMatchObject({
      'position.x': 60,
      'position.y': 45,
      'anchor.x': 50,
      'anchor.y': 25,
      rotation: 30,
      'scale.y': -1,
      opacity: 0.5,
    })
  })

  it('lies where its top frame does, which comes to the middle of the artboard', () => {
    const frame: NewNode = {
      id: 'f',
      kind: 'frame',
      x: 500,
      y: 900,
      w: 100,
      h: 100,
      nodes: [{ id: 'g', kind: 'group', x: 10, y: 10, nodes: [{ id: 'a', kind: 'shape', x: 5, w: 10, h: 10 }] }],
    }
    expect(layersOf(frame, ['f'])[0]!.fields).toMatchObject({ 'position.x': 150, 'position.y': 100 })
    expect(layersOf(frame, ['a', 'a'])).toMatchObject([{ node: 'a', fields: { 'position.x': 120, 'position.y': 65 } }])
    expect(layersOf(frame, ['a'], { known: new Map([['g', { kind: { type: 'group' } }]]) })).toMatchObject([
      { parent: 'g', fields: { 'position.x': 10, 'position.y': 5 } },
    ])
  })

  it('has a frame’s lines above its content, outside of what is cut at the edge', () => {
    const layers = (align?: 'center') =>
      layersOf(
        {
          id: 'f',
          kind: 'frame',
          fills: [{ kind: 'solid' }],
          strokes: [{ kind: 'solid', align }],
          nodes: [{ id: 'a', kind: 'shape' }],
        },
        ['f'],
      ).map(({ node, part, parent, parts }) =>
        [part ?? node, parent, parts.some(({ kind }) => kind === 'path_mask') && 'cut'].filter(Boolean).join(' '),
      )
    expect(layers()).toEqual(['f cut', 'ground f', 'a f', 'border f'])
    expect(layers('center')).toEqual(['f', 'content f cut', 'ground f/content', 'a f/content', 'border f'])
  })

  it('is fitted in a film that is smaller, with all that moves', () => {
    const motion = { presets: [{ style: 'Position', duration: 100, props: { from: [0, 80] } }] } as const
    const frame: NewNode = {
      id: 'f',
      kind: 'frame',
      x: 40,
      w: 600,
      h: 800,
      motion,
      nodes: [{ id: 'a', kind: 'shape', x: 100, w: 200, h: 200, motion }],
    }
    const picture = { media: 'm', x: 140, y: 0, w: 200, h: 200, pixels: [400, 400] }
    const values = (fields: Fields) => (fields['position.y'] as Keyed).keys.map(key => key.value)
    const [poster, shape] = layersOf(frame, ['f'])
    expect(poster!.fields).toMatchObject({ 'position.x': 150, 'scale.x': 0.25, 'scale.y': 0.25 })
    expect([poster!, shape!].map(({ fields }) => values(fields))).toEqual([
      [120, 100],
      [180, 100],
    ])
    const [, inside] = layersOf(frame, ['f'], { pictures: new Map([['a', picture]]) })
    expect(inside!.fields).toMatchObject({ 'position.x': 200, 'scale.x': 0.5 })
    const [alone] = layersOf(frame, ['a'], { pictures: new Map([['a', picture]]) })
    expect(alone!.fields).toMatchObject({ 'position.x': 125, 'scale.x': 0.125 })
    expect(values(alone!.fields)).toEqual([45, 25])
  })

  it('keeps the keys of a single track, with its eases', () => {
    const fields = only({
      kind: 'shape',
      x: 10,
      w: 20,
      motion: {
        tracks: {
          TRANSLATION_X: [
            { time: 0, value: 0, ease: 'HOLD' },
            { time: 510, value: 40 },
          ],
          OPACITY: [{ time: 100, value: 0.5 }],
        },
      },
    })
    expect(fields['position.x']).toEqual({
      keys: [
        { time: 0, value: 20, interp: { type: 'hold' } },
        { time: 0.5, value: 60, interp: { type: 'linear' } },
      ],
    })
    expect(fields).toMatchObject({ opacity: 0.5, 'position.y': 50 })
  })

  it('gives each frame a key where two sources meet', () => {
    const fields = only({
      kind: 'shape',
      w: 20,
      motion: {
        tracks: {
          TRANSLATION_X: [
            { time: 0, value: 0 },
            { time: 400, value: 40 },
          ],
        },
        presets: [{ style: 'Position', start: 200, duration: 400, props: { from: [100, 0], ease: 'LINEAR' } }],
      },
    })
    expect(
      (fields['position.x'] as { keys: { time: number; value: number }[] }).keys.map(({ time, value }) => [
        time,
        value,
      ]),
    ).toEqual([
      [0, 110],
      [0.1, 120],
      [0.2, 130],
      [0.3, 115],
      [0.4, 100],
      [0.5, 75],
      [0.6, 50],
    ])
  })

  it('jumps from sharp corners to round ones, which have more points', () => {
    const corners = [0, 200].map(time => ({ time, value: time / 10 }))
    const fields = only({ kind: 'frame', motion: { tracks: { CORNER_RADIUS: corners } } })
    const { keys } = fields['clip/path'] as { keys: { value: { points: unknown[] }; interp: { type: string } }[] }
    expect(keys.map(({ value, interp }) => [value.points.length, interp.type])).toEqual([
      [4, 'hold'],
      [8, 'linear'],
      [8, 'linear'],
    ])
  })

  it('names each outline of letters for itself', () => {
    const [layer] = layersOf({
      id: 'a',
      kind: 'text',
      text: 'ab\ncd',
      fills: [{ kind: 'linear' }],
      style: { 'text.decoration': 'underline' },
      ranges: [0, 3].map(start => ({ start, end: start + 1, style: { 'fill.color': `#${start}00000ff` } })),
    })
    const names = layer!.parts.map(({ name }) => name)
    expect(names.filter(name => name.includes('path')).length).toBeGreaterThan(3)
    expect(new Set(names).size).toBe(names.length)
  })

  it('has styles for no more letters than there are', () => {
    const ranges = [0, 2, 5].map(start => ({ start, end: start + 2, style: { 'font.size': 20 } }))
    expect(only({ kind: 'text', text: 'abc', ranges })).toMatchObject({
      styles: [
        { start: 0, end: 2 },
        { start: 2, end: 3 },
      ],
    })
  })

  it('changes size together with all that depends on it', () => {
    const fields = only({
      kind: 'shape',
      w: 100,
      h: 100,
      motion: {
        tracks: {
          WIDTH: [
            { time: 0, value: 100 },
            { time: 1000, value: 200 },
          ],
        },
      },
    })
    const ends = (field: string) => (fields[field] as { keys: { value: number }[] }).keys.map(key => key.value)
    expect([ends('rect/width'), ends('rect/center.x'), ends('position.x'), ends('anchor.x')]).toEqual([
      [100, 200],
      [50, 100],
      [50, 100],
      [50, 100],
    ])
  })

  it('has the nearest colours that films know', () => {
    const fills = (color: string): NewNode => ({
      id: 'a',
      kind: 'shape',
      name: '#c86464ff',
      fills: [{ kind: 'solid', color }],
    })
    const wide = (color: string) =>
      convert({ ...around, design: { ...edit(emptyDesign(), [{ op: 'add', node: fills(color) }]).design, p3: true } }, [
        'a',
      ])[0]!.fields
    expect(wide('#c86464ff')).toMatchObject({ name: '#c86464ff', 'fill-1/color': '#d75d61ff' })
    expect(['#80808080', '#ff0000ff'].map(color => wide(color)['fill-1/color'])).toEqual(['#80808080', '#ff0000ff'])
  })

  it('tells what only a picture can show', () => {
    const { design } = edit(emptyDesign(), [
      {
        op: 'add',
        node: {
          id: 'f',
          kind: 'frame',
          nodes: [
            {
              id: 'deep',
              kind: 'group',
              depth: true,
              nodes: [{ id: 'inner', kind: 'shape', effects: [{ kind: 'invert' }] }],
            },
            { id: 'glass', kind: 'shape', effects: [{ kind: 'glass' }] },
            { id: 'off', kind: 'shape', effects: [{ kind: 'glass', off: true }] },
            { id: 'asked', kind: 'shape' },
          ],
        },
      },
    ])
    expect([...picturedIn(design, ['f'], ['asked'])]).toEqual([
      ['deep', 'depth'],
      ['glass', 'glass'],
      ['asked', 'asked'],
    ])
    const picture = { media: 'p', x: 10, y: 20, w: 30, h: 40, pixels: [60, 80] as [number, number] }
    expect(convert({ ...around, design, pictures: new Map([['asked', picture]]) }, ['asked'])).toMatchObject([
      {
        kind: { type: 'media', media: 'p' },
        fields: { 'position.x': 125, 'position.y': 90, 'anchor.x': 30, 'scale.x': 0.5 },
      },
    ])
  })
})
