// Drags something from a list onto the lanes or the picture:
//
//   onpointerdown={event => carried.start(event, { name, icon, frames, kind }, spot => placeMedia([item], spot))}
import { dragOut } from '../../kit/picture/drag'
import type { Spot } from './edits/place'
import type { ClipKind } from './scene'

interface What {
  name: string
  icon: string
  frames: number // how long the clip will be
  kind: ClipKind
}
class Carrying {
  it = $state.raw<(What & { x: number; y: number }) | null>(null)
  // Finds the place in the lanes for a point of the page. Returns null for points outside the lanes.
  lanes: ((x: number, y: number, frames: number) => Spot | null) | null = null
  // What is dropped on the picture is placed at the playhead.
  spotAt = (x: number, y: number, frames: number): Spot | null =>
    this.lanes?.(x, y, frames) ?? (document.elementFromPoint(x, y)?.closest('[data-area=viewer]') ? {} : null)
  readonly spot = $derived(this.it && this.spotAt(this.it.x, this.it.y, this.it.frames))

  start(event: PointerEvent, what: What, drop: (spot: Spot) => void) {
    if (event.button) return
    dragOut(
      event,
      event => (this.it = { ...what, x: event.clientX, y: event.clientY }),
      (kept, moved) => {
        const { spot } = this
        this.it = null
        if (kept && moved && spot) drop(spot)
      },
    )
  }
}
export const carried = new Carrying()
