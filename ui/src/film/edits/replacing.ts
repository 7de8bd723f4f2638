// Lets another picture stand where the old one was. Has no state, so tests can run it.
import type { Matrix, Point } from '../../kit/picture/geometry'
import { transformed, type Path } from '../../kit/picture/paths'
import { limits } from '../../native/commands'
import type { Command } from '../document/command'
import { keysOf, listOf, type Layer, type Part, type Value } from '../document/document'
import type { Facts } from './place'
import { scaled, setTracks, tracksOf, type Track } from './tracks'

interface Size {
  width: number
  height: number
}
const values = (track: Track) => (typeof track === 'number' ? [track] : (track ?? []).map(key => key.value as number))
// How much of the board a picture covers at its own size.
const cover = (picture: Size, board: Size) => Math.min(picture.width / board.width, picture.height / board.height)

// The new picture has the same anchor. If the old one covered the board, so does the new one; otherwise it has the same
// area. So whoever tries several pictures and returns to the first one finds it as it was.
export function inPlaceOf(layer: Layer, board: Size, old?: Facts | null, next?: Facts | null): Command[] {
  if (!old?.width || !old.height || !next?.width || !next.height) return []
  const [from, to]: [Size, Size] = [old as Size, next as Size]
  if (from.width === to.width && from.height === to.height) return []
  const own = tracksOf(layer)
  const least = Math.min(...values(own.scaleX), ...values(own.scaleY))
  const by =
    least * cover(from, board) > 0.999
      ? cover(from, board) / cover(to, board)
      : Math.sqrt((from.width * from.height) / (to.width * to.height))
  const anchors = {
    anchorX: scaled(own.anchorX, to.width / from.width),
    anchorY: scaled(own.anchorY, to.height / from.height),
  }
  const [before, after] = [own, anchors].map(({ anchorX, anchorY }): Point => [
    values(anchorX)[0]!,
    values(anchorY)[0]!,
  ])
  const place: Matrix = [1 / by, 0, 0, 1 / by, after![0] - before![0] / by, after![1] - before![1] / by]
  return [
    ...setTracks(layer, { ...anchors, scaleX: scaled(own.scaleX, by), scaleY: scaled(own.scaleY, by) }),
    ...listOf(layer, 'masks').flatMap(mask => movedMask(mask, place)),
  ]
}

const widest = limits.max_mask_reach
// Masks are in the picture's own pixels. They still cut the same part of the film.
function movedMask(mask: Part, place: Matrix): Command[] {
  const sized = (value: Value) => Math.max(-widest, Math.min(widest, (value as number) * place[0]))
  const changes: [string, (value: Value) => Value][] = [
    ['path', value => transformed(value as Path, place) as Value],
    ['feather.x', sized],
    ['feather.y', sized],
    ['expansion', sized],
  ]
  return changes.flatMap(([prop, change]): Command[] => {
    const path = { target: mask.id, prop }
    const [value, keys] = [mask.props?.[prop], keysOf(mask, prop)]
    if (keys.length) return [{ op: 'set_channel', path, keys: keys.map(key => ({ ...key, value: change(key.value) })) }]
    return value === undefined ? [] : [{ op: 'set_prop', path, value: change(value) }]
  })
}
