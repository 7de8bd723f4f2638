// Gives layers another parent without moving them in the picture. Has no state, so tests can run it.
import { invert, matrixValues, multiply, ownMatrix, type Matrix, type Placement } from '../../kit/picture/geometry'
import { asCommand, type Command } from '../document/command'
import { clipsOf, cuttersOf, keysOf, type Layer, type Value } from '../document/document'
import { valueAt } from '../keys/curves'
import { membersOf, unlocked } from './edits'
import { parentMatrix, placementOf } from './placing'
import { scaled, setTracks, sum, tidy, tracksOf, type Track } from './tracks'

export interface Now {
  find: (id: string) => Layer | undefined
  time: (layer: Layer) => number // the playhead's, in the time of the layer's keys
}

function placementAt(layer: Layer, { time }: Now): Required<Placement> {
  const moving = Object.keys(layer.channels ?? {}).flatMap((prop): [string, Value][] => {
    const keys = keysOf(layer, prop)
    return typeof keys[0]?.value === 'number' ? [[prop, valueAt(keys, time(layer))]] : []
  })
  const values = placementOf({ ...layer.props, ...Object.fromEntries(moving) })
  // Layers that are about to grow from nothing have a place too.
  return { skewX: 0, skewY: 0, ...values, scaleX: values.scaleX || 1, scaleY: values.scaleY || 1 }
}

// The layer keeps its place, size and rotation at the playhead. If it is animated, all its keys change in the same way.
export function setParent(layer: Layer, parent: string | null, now: Now): Command[] {
  const link = asCommand({ op: 'set_parent', layer: layer.id, parent })
  const above = (parent?: string) => parentMatrix({ ...layer, parent }, now.find, other => placementAt(other, now))
  const back = invert(above(parent ?? undefined))
  if (!back) return [link]
  const [a, b, c, d, e, f] = multiply(back, above(layer.parent)).map(tidy) as Matrix
  const [own, old] = [tracksOf(layer), placementAt(layer, now)]
  const shape = matrixValues(
    multiply([a, b, c, d, 0, 0], ownMatrix({ ...old, x: 0, y: 0, anchorX: 0, anchorY: 0 })),
    old.rotation + (Math.atan2(b, a) * 180) / Math.PI,
  )
  if (!shape) return [link]
  const place = (axis: 'x' | 'y', alongX: number, alongY: number, plus: number): Track =>
    sum(scaled(own.x, alongX, plus), scaled(own.y, alongY)) ??
    scaled(own[axis], 1, alongX * old.x + alongY * old.y + plus - old[axis])
  // Full turns would add up each time that the parent changes.
  const turned = (member: 'rotation' | 'skewX' | 'skewY') => {
    const by = shape[member] - old[member]
    return scaled(own[member], 1, by - 360 * Math.round(by / 360))
  }
  return [
    ...setTracks(layer, {
      x: place('x', a, c, e),
      y: place('y', b, d, f),
      scaleX: scaled(own.scaleX, shape.scaleX / old.scaleX),
      scaleY: scaled(own.scaleY, shape.scaleY / old.scaleY),
      rotation: turned('rotation'),
      skewX: turned('skewX'),
      skewY: turned('skewY'),
    }),
    link,
  ]
}

// Deletes layers. What is in a group goes with it, all others stay where they are when their parent goes. What they cut
// is whole again.
export function removeLayers(
  all: Layer[],
  gone: Layer[],
  now: Now,
): { commands: Command[]; gone: Layer[]; stay: Layer[] } {
  const ids = new Set([...gone, ...membersOf(all, gone)].map(layer => layer.id))
  const left = (id: string | undefined): string | undefined => (id && ids.has(id) ? left(now.find(id)?.parent) : id)
  const orphans = all.filter(layer => !ids.has(layer.id) && layer.parent && ids.has(layer.parent))
  const cut = all.filter(layer => !ids.has(layer.id) && cuttersOf(layer).some(id => ids.has(id)))
  const whole = (layer: Layer): Command[] => [
    ...(layer.mask && ids.has(layer.mask.layer) ? [asCommand({ op: 'set_mask', layer: layer.id, mask: null })] : []),
    { op: 'set_layer', layer: layer.id, clips: clipsOf(layer).filter(clip => !ids.has(clip.layer)) },
  ]
  return {
    gone: all.filter(layer => ids.has(layer.id)),
    stay: orphans,
    commands: [
      ...unlocked(cut, cut.flatMap(whole)),
      ...unlocked(
        orphans,
        orphans.flatMap(layer => setParent(layer, left(layer.parent) ?? null, now)),
      ),
      // Children are removed with their parent, so they must not be listed as well.
      ...gone
        .filter(layer => !layer.parent || !ids.has(layer.parent))
        .map(layer => asCommand({ op: 'remove_layer', layer: layer.id, with_children: true })),
    ],
  }
}
