// Changes designs at random and sends them again and again. The film must look as if only the last one had been sent.
import { expect, it } from 'vitest'
import type { Project } from '../../film/document/document'
import { Refusal } from '../../native/errors'
import { cornersOnCanvas } from '../document/boxes'
import { edit, type Command } from '../document/edit'
import { designText, emptyDesign, readDesign } from '../document/read'
import type { Design } from '../document/schema'
import { nodeOf, nodesIn } from '../document/tree'
import { convert } from './convert'
import { layersFrom, merge } from './merge'
import { digestOf, layerFields, type FilmLayer } from './notes'
import { applyTo, emptyFilm } from './testing'

let seed = 1
function random() {
  seed = (seed + 0x6d2b79f5) | 0
  const mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
}
const pick = <T>(...list: readonly T[]) => list[Math.floor(random() * list.length)]!
const some = (most: number) => Math.floor(random() * (most + 1))
const often = (share: number, props: () => object) => (random() < share ? props() : {})

const paint = () =>
  pick<object>(
    { kind: 'solid', color: '#12345678' },
    { kind: 'linear' },
    { kind: 'radial', side: 2 },
    { kind: 'angular', off: true },
  )
const words = () => ({
  text: pick('여름밤 숲', 'a\nb c', ''),
  ranges: pick([], [{ start: 0, end: 1, style: { 'text.decoration': 'underline', 'fill.color': '#ff0000ff' } }]),
  ...often(0.3, () => ({ motion: { presets: [{ style: 'TextStagger' }] } })),
})
const looks = (kind: string) => ({
  ...often(0.4, () => ({ rotation: some(360), flip: pick('none', 'x', 'xy') })),
  ...often(0.3, () => ({ opacity: random() })),
  ...often(0.2, () => ({ mask: pick('none', 'alpha', 'luma') })),
  ...often(0.2, () => ({ effects: [{ kind: 'drop_shadow', blend: pick('normal', 'multiply') }, { kind: 'noise' }] })),
  ...often(0.2, () => ({ motion: { presets: [{ style: pick('Opacity', 'Scale', 'Position', 'Size') }] } })),
  ...(kind === 'text' && words()),
  ...(kind !== 'group' && {
    fills: Array.from({ length: some(3) }, paint),
    strokes:
      kind === 'text'
        ? []
        : Array.from({ length: some(1) }, () => ({ ...paint(), align: pick('inside', 'center', 'outside') })),
  }),
})
const node = (depth = 0): object => {
  const kind = pick('shape', 'shape', 'text', 'group', 'frame')
  const holds = depth < 3 && (kind === 'group' || kind === 'frame')
  return {
    kind,
    x: some(200),
    y: some(200),
    ...looks(kind),
    ...(kind === 'shape' && { shape: pick('rect', 'ellipse', 'star') }),
    ...(holds && { nodes: Array.from({ length: some(3) }, () => node(depth + 1)) }),
  }
}
function change(design: Design): Command {
  const ids = [...nodesIn(design)].map(node => node.id)
  const [id, other] = [pick(...ids), pick(...ids)]
  const kind = nodeOf(design, id)!.kind
  return pick<object>(
    { op: 'add', node: node(), parent: other, index: some(3) },
    { op: 'set', ids: [id], props: looks(kind) },
    { op: 'remove', ids: [id] },
    { op: 'move', ids: [id], parent: other, index: some(3) },
    { op: 'group', ids: [id, other], kind: pick('group', 'frame') },
    { op: 'ungroup', ids: [id] },
  ) as Command
}

function sendTo(film: Project, design: Design) {
  const around = {
    design,
    fps: film.fps,
    board: film.artboards[0]!,
    known: layersFrom(film.artboards[0]!, design.id),
    pictures: new Map(),
    pictureOf: () => null,
    familyOf: () => 'Pretendard',
  }
  const place = { board: film.artboards[0]!, range: { start: 0, end: 4 }, wanted: convert(around, ['top']) }
  return merge(film, design.id, [place])
}
// Returns everything that is visible, regardless of the layers' IDs.
function seen(film: Project) {
  const layers = film.artboards[0]!.layers as FilmLayer[]
  const origins = new Map(
    layers.map(layer => [layer.id, `${layer.meta?.origin?.node} ${layer.meta?.origin?.part ?? ''}`]),
  )
  return layers.map(layer =>
    [
      origins.get(layer.id),
      layer.kind.type,
      ...Object.entries(layerFields(layer, id => origins.get(id)))
        .map(([field, value]) => `${field} ${digestOf(value)}`)
        .sort(),
    ].join(),
  )
}

it('a film follows forty designs through all their changes', () => {
  for (let run = 0; run < 40; run++) {
    let design = edit(emptyDesign(), [
      { op: 'add', node: { id: 'top', kind: 'frame', nodes: [node(), node()] } } as Command,
    ]).design
    let film = emptyFilm()
    for (let step = 0; step < 5; step++) {
      const sent = sendTo(film, design)
      film = applyTo(film, sent.commands)
      expect([sent.conflicts, sendTo(film, design).commands]).toEqual([[], []])
      expect(seen(film)).toEqual(seen(applyTo(emptyFilm(), sendTo(emptyFilm(), design).commands)))
      for (let left = 4; left--;) {
        const command = change(design)
        if ('ids' in command && command.ids.includes('top')) continue
        try {
          const next = edit(design, [command]).design
          const kept = /move|group/.test(command.op)
            ? [...nodesIn(next)].filter(node => node.kind !== 'group' && nodeOf(design, node.id))
            : []
          for (const { id } of kept)
            cornersOnCanvas(next, id).forEach((corner, at) =>
              expect(
                Math.hypot(
                  corner[0] - cornersOnCanvas(design, id)[at]![0],
                  corner[1] - cornersOnCanvas(design, id)[at]![1],
                ),
              ).toBeLessThan(0.01),
            )
          expect([...nodesIn(readDesign(designText(next)))].every(({ id }) => nodeOf(next, id)?.id === id)).toBe(true)
          design = next
        } catch (failure) {
          if (!(failure instanceof Refusal)) throw failure
        }
      }
    }
  }
}, 60_000)
