// Lets another picture stand where the old one was. Has no state, so tests can run it.
import type { Command } from '../document/command'
import type { Layer } from '../document/document'
import type { Facts } from './place'
import { scaled, setTracks, tracksOf } from './tracks'

// The new picture has the same anchor and is as large as fits into the place of the old one.
export function inPlaceOf(layer: Layer, old?: Facts | null, next?: Facts | null): Command[] {
  if (!old?.width || !old.height || !next?.width || !next.height) return []
  const [x, y] = [next.width / old.width, next.height / old.height]
  if (x === 1 && y === 1) return []
  const own = tracksOf(layer)
  const size = Math.min(1 / x, 1 / y)
  return setTracks(layer, {
    anchorX: scaled(own.anchorX, x),
    anchorY: scaled(own.anchorY, y),
    scaleX: scaled(own.scaleX, size),
    scaleY: scaled(own.scaleY, size),
  })
}
