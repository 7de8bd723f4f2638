// Drags in time: waiting near an edge scrolls.
import { drag } from '../picture/drag'

const zone = 14 // pixels from the edge
const fastest = 24 // pixels per step

// Returns the scrolling speed. Only counts if the pointer has moved towards this edge, because drags may begin near it.
export function pace(at: number, from: number, length: number): number {
  const beyond = at < zone ? at - zone : at > length - zone ? at - (length - zone) : 0
  return beyond * (at - from) > 0 && Math.abs(at - from) > 3 ? Math.max(-fastest, Math.min(fastest, beyond * 0.6)) : 0
}

// `scroll` gets pixels. `move` is also called while the pointer rests and the rest scrolls.
export function scrollingDrag(
  begin: PointerEvent,
  { scroll, upright }: { scroll?: (x: number, y: number) => void; upright: boolean },
  move: (event: PointerEvent) => void,
  end: (kept: boolean, moved: boolean) => void,
) {
  const area = begin.currentTarget as HTMLElement
  let last = begin
  let timer = 0
  // Uses a timer because canvases wait for the next animation frame after each change: they would never be drawn.
  const step = () => {
    timer = 0
    const { left, top, width, height } = area.getBoundingClientRect()
    const x = pace(last.clientX - left, begin.clientX - left, width)
    const y = upright ? pace(last.clientY - top, begin.clientY - top, height) : 0
    if (!x && !y) return
    scroll?.(x, y)
    move(last)
    timer = setTimeout(step, 16)
  }
  drag(
    begin,
    event => {
      move((last = event))
      if (scroll) timer ||= setTimeout(step, 16)
    },
    (kept, moved) => {
      clearTimeout(timer)
      end(kept, moved)
    },
    area,
  )
}
