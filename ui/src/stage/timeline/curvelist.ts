// The curves of a layer. Those of the active row have colours, all others are in the background.
import { clockOf } from '../../film/document/clocks'
import { isLayer, keyed, keysOf, partsOf, type Key, type Layer, type Owner } from '../../film/document/document'
import { partLabel, propLabel } from '../../film/document/labels'
import { handlesOf, isNumeric, keyBefore, valueAt } from '../../film/keys/curves'
import { rowOf, type Chosen } from '../../film/keys/keys'
import { scaleOf, type Curve, type Model } from '../../kit/timeline/graph'

export type NumberKey = Key & { value: number }
export interface PropCurve extends Curve {
  keys: NumberKey[]
  owner: Owner
  prop: string
}
export const curveId = ({ owner, prop }: { owner: { id: string }; prop: string }) => `${owner.id} ${prop}`

const model: Model<NumberKey> = { valueAt, handlesOf }
const hues = ['text-ink', 'media-ink', 'artboard-ink']

export function curvesOf(layer: Layer, wanted: { owner: string; prop: string } | null): PropCurve[] {
  const all = [layer as Owner, ...partsOf(layer)].flatMap(owner =>
    [...keyed(owner).keys()].filter(prop => isNumeric(keysOf(owner, prop))).map(prop => ({ owner, prop })),
  )
  const active = all.find(({ owner, prop }) => owner.id === wanted?.owner && prop === wanted.prop) ?? all[0]
  const beside = all.filter(({ owner, prop }) => owner === active?.owner && rowOf(prop) === rowOf(active.prop))
  return all.map(({ owner, prop }) => {
    const part = isLayer(owner) ? undefined : owner
    const place = beside.findIndex(one => one.owner === owner && one.prop === prop)
    const keys = keysOf(owner, prop) as NumberKey[]
    return {
      id: curveId({ owner, prop }),
      owner,
      prop,
      keys,
      model,
      scale: scaleOf(keys, model),
      clock: clockOf(layer, owner, prop),
      name: part ? `${part.name || partLabel(part.kind)} · ${propLabel(prop, part.kind)}` : propLabel(prop),
      look: owner === active?.owner && prop === active.prop ? 'active' : place < 0 ? 'other' : 'beside',
      color: hues[place] ?? 'key-weak',
    }
  })
}

// Returns the segment at the playhead, or the last one if the playhead is behind it. Includes related curves with keys
// at the same times, because changing x without y would change the path of a movement.
export function wayAt(curves: PropCurve[], time: (curve: PropCurve) => number): Chosen[] {
  const active = curves.find(curve => curve.look === 'active')
  if (!active?.keys.length) return []
  const at = Math.max(0, Math.min(keyBefore(active.keys, time(active)), active.keys.length - 2))
  const [from, to] = [active.keys[at]!, active.keys[at + 1]]
  return curves
    .filter(curve => curve === active || curve.look === 'beside')
    .flatMap(({ owner, prop, keys }) => {
      const index = keys.findIndex(key => key.time === from.time)
      return index >= 0 && keys[index + 1]?.time === to?.time ? [{ owner, prop, keys, picked: [keys[index]!] }] : []
    })
}
