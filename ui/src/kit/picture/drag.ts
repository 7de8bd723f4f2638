// While one goes on, Escape belongs to it.
export const dragging = { now: false }

// A drag starts after 3 px. `end` hears whether it went anywhere and whether it holds: Escape and a lost pointer
// take it back.
export function drag(
  event: PointerEvent,
  move: (event: PointerEvent) => void,
  end: (kept: boolean, moved: boolean) => void,
  target = event.currentTarget as GlobalEventHandlers & Element,
) {
  const [x, y] = [event.clientX, event.clientY]
  const over = new AbortController()
  const { signal } = over
  let moved = false
  dragging.now = true
  const stop = (kept: boolean) => {
    dragging.now = false
    over.abort()
    if (moved && target instanceof HTMLButtonElement) target.blur() // as after a click: keys would press it again
    end(kept, moved)
  }
  target.setPointerCapture(event.pointerId)
  target.addEventListener(
    'pointermove',
    (event: PointerEvent) => {
      // A release outside the window sends a move without buttons.
      if (!event.buttons) return
      moved ||= Math.hypot(event.clientX - x, event.clientY - y) >= 3
      if (moved) move(event)
    },
    { signal },
  )
  target.addEventListener('pointerup', () => stop(true), { signal })
  target.addEventListener('pointercancel', () => stop(false), { signal })
  // An agent may have taken away what is held: it hears of no release.
  addEventListener('pointerup', () => target.isConnected || stop(false), { capture: true, signal })
  addEventListener(
    'keydown',
    event => {
      if (event.key !== 'Escape') return
      event.stopPropagation()
      event.preventDefault()
      stop(false)
      dragging.now = true // for all who hear the same key
      setTimeout(() => (dragging.now = false))
    },
    { capture: true, signal },
  )
}
