import { describe, expect, it } from 'vitest'
import { refusal } from '../../native/errors'
import { boxInParent, boxOnCanvas, cornersOnCanvas } from './boxes'
import { example } from './example'
import { designText, readDesign } from './read'
import { valueOf } from './schema'
import { nodeOf, nodesIn, wayTo } from './tree'

const head = '"format":1,"id":"5f0c1d2e3b4a49688776655443322110"'
const of = (...nodes: unknown[]) => `{${head},"nodes":${JSON.stringify(nodes)}}`
const refused = (text: string) => {
  try {
    readDesign(text)
  } catch (failure) {
    return refusal(failure)
  }
  throw new Error(`taken: ${text.slice(0, 200)}`)
}

describe('a design file', () => {
  it('reads the example, and writes what it read', () => {
    const design = readDesign(example)
    expect([...nodesIn(design)].map(node => node.id)).toEqual(['forest', 'moon', 'hill', 'edge', 'grass', 'title'])
    expect(wayTo(design, 'grass').map(node => node.id)).toEqual(['forest', 'hill', 'grass'])
    expect(JSON.parse(designText(design))).toEqual(JSON.parse(example))
    expect(valueOf(nodeOf(design, 'title')!, 'rotation')).toBe(0)
  })

  it('keeps what it does not know', () => {
    const text = `{${head},"later":[1],"nodes":[{"id":"a","kind":"shape","glow":{"x":1},"fills":[{"kind":"solid","sheen":2}]}]}`
    expect(designText(readDesign(text))).toBe(text)
  })

  it('numbers new nodes above all there are', () => {
    expect(readDesign(of({ id: 'shape-7', kind: 'shape' }, { id: 'odd-99999999999', kind: 'shape' })).next).toBe(8)
  })

  it.each<[string, string]>([
    ['', '{"format":1'],
    ['', '[]'],
    ['id', '{"format":1}'],
    ['format', `{"format":0,"id":"5f0c1d2e3b4a49688776655443322110"}`],
    ['nodes[0]', of({ kind: 'shape' })],
    ['nodes[0]', of({ id: 'a', kind: 'constructor' })],
    ['nodes[0].id', of({ id: 'A b', kind: 'shape' })],
    ['a', of({ id: 'a', kind: 'shape' }, { id: 'f', kind: 'frame', nodes: [{ id: 'a', kind: 'text' }] })],
    ['nodes[0].x', of({ id: 'a', kind: 'shape', x: '5' })],
    ['nodes[0].x', of({ id: 'a', kind: 'shape', x: 5 }).replace('5}', '1e999}')],
    ['nodes[0].w', of({ id: 'a', kind: 'shape', w: -1 })],
    ['nodes[0].path', of({ id: 'a', kind: 'shape', path: 'M 0 0 L 1e3 0' })],
    ['nodes[0].path', of({ id: 'a', kind: 'shape', path: 'M 0 0 L 9999999 0' })],
    ['nodes[0].radius', of({ id: 'a', kind: 'shape', radius: [1, 2, 3] })],
    ['nodes[0].fills[0].asset', of({ id: 'a', kind: 'shape', fills: [{ kind: 'image', asset: '../../etc/passwd' }] })],
    [
      'nodes[0].fills[0].stops[1][0]',
      of({
        id: 'a',
        kind: 'shape',
        fills: [
          {
            kind: 'linear',
            stops: [
              [0, '#000000ff'],
              [2, '#000000ff'],
            ],
          },
        ],
      }),
    ],
    ['nodes[0].effects', of({ id: 'a', kind: 'shape', effects: [{ kind: 'blur' }, { kind: 'blur' }] })],
    ['nodes[0].effects', of({ id: 'a', kind: 'shape', effects: Array(33).fill({ kind: 'noise' }) })],
    [
      'nodes[0].motion.tracks.OPACITY',
      of({
        id: 'a',
        kind: 'shape',
        motion: {
          tracks: {
            OPACITY: [
              { time: 5, value: 1 },
              { time: 5, value: 0 },
            ],
          },
        },
      }),
    ],
    ['nodes[0].text', of({ id: 'a', kind: 'text', text: 'half \ud83d' })],
    [
      'nodes[0].ranges',
      of({
        id: 'a',
        kind: 'text',
        ranges: [
          { start: 0, end: 2, style: {} },
          { start: 1, end: 3, style: {} },
        ],
      }),
    ],
    [
      'nodes[0].nodes[0]',
      `{${head},"nodes":${'[{"id":"a","kind":"group","nodes":'.repeat(5000)}[]${'}]'.repeat(5000)}}`,
    ],
  ])('refuses a fault at "%s"', (place, text) => {
    const { code, message } = refused(text)
    expect(code).not.toBe('page')
    expect(message).toContain(place)
  })

  it('brings the opacity of keys into its range', () => {
    const text = of({ id: 'a', kind: 'shape', motion: { tracks: { OPACITY: [{ time: 0, value: 1.5 }] } } })
    expect(nodeOf(readDesign(text), 'a')!.motion!.tracks!.OPACITY).toEqual([{ time: 0, value: 1 }])
  })

  it('refuses a newer format, and more than it can hold', () => {
    expect(refused('{"format":2,"shapes":{}}').code).toBe('format')
    expect(refused(of(...Array.from({ length: 20_001 }, (_, at) => ({ id: `n${at}`, kind: 'shape' })))).code).toBe(
      'limit',
    )
    const nested = (depth: number): unknown => ({
      id: `g${depth}`,
      kind: 'group',
      nodes: depth > 1 ? [nested(depth - 1)] : [],
    })
    expect([...nodesIn(readDesign(of(nested(24))))]).toHaveLength(24)
    expect(refused(of(nested(25))).code).toBe('limit')
  })
})

describe('places', () => {
  const design = readDesign(
    of({
      id: 'f',
      kind: 'frame',
      x: 100,
      y: 0,
      w: 200,
      h: 100,
      rotation: 90,
      nodes: [
        {
          id: 'g',
          kind: 'group',
          x: 10,
          y: 20,
          pivot: [0, 0],
          flip: 'x',
          nodes: [{ id: 'a', kind: 'shape', x: 5, y: 5, w: 20, h: 10 }],
        },
      ],
    }),
  )
  const rounded = (value: object) =>
    JSON.parse(JSON.stringify(value), (_, part) =>
      typeof part === 'number' ? Math.round(part * 1000) / 1000 + 0 : part,
    )
  it('follow turns and flips of all that a node lies in', () => {
    // The frame turns about its centre (200, 50), so its top left corner moves to the top right.
    expect(rounded(cornersOnCanvas(design, 'f'))).toEqual([
      [250, -50],
      [250, 150],
      [150, 150],
      [150, -50],
    ])
    expect(rounded(boxInParent(nodeOf(design, 'g')!))).toEqual({ x: -15, y: 25, w: 20, h: 10 })
    expect(rounded(boxOnCanvas(design, 'a'))).toEqual({ x: 215, y: -65, w: 10, h: 20 })
  })
})
