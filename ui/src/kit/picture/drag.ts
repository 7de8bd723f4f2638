// During a drag, Escape only cancels the drag.
export const dragging = { now: false }

// Right after a click, browsers take a press that dragged for the second one of a double click.
const ignore = (event: Event) => event.stopPropagation()
const listen = () => removeEventListener('dblclick', ignore, true)
function ignoreDoubleClick() {
  addEventListener('dblclick', ignore, true)
  addEventListener('pointerdown', listen, { capture: true, once: true })
}

// A drag starts after 3 px. `end` is told whether it moved and whether to keep the result: Escape and a lost pointer
// cancel it.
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
    if (moved && target instanceof HTMLButtonElement) target.blur() // otherwise keys would press it again
    if (moved) ignoreDoubleClick()
    end(kept, moved)
  }
  target.setPointerCapture(event.pointerId)
  target.addEventListener(
    'pointermove',
    (event: PointerEvent) => {
      // If the button is released outside the window, the next move has no buttons.
      if (!event.buttons) return
      moved ||= Math.hypot(event.clientX - x, event.clientY - y) >= 3
      if (moved) move(event)
    },
    { signal },
  )
  target.addEventListener('pointerup', () => stop(true), { signal })
  target.addEventListener('pointercancel', () => stop(false), { signal })
  // The dragged element may have been removed, by an agent for example, and then gets no release.
  addEventListener('pointerup', () => target.isConnected || stop(false), { capture: true, signal })
  addEventListener(
    'keydown',
    event => {
      if (event.key !== 'Escape') return
      event.stopPropagation()
      event.preventDefault()
      stop(false)
      dragging.now = true // for other listeners to the same key event
      setTimeout(() => (dragging.now = false))
    },
    { capture: true, signal },
  )
}

// Drags something out of a list. Web views would scroll the list to its end meanwhile. Preventing that also keeps the
// focus from moving, so it is moved here.
type Drag = Parameters<typeof drag>
export function dragOut(event: PointerEvent, move: Drag[1], end: Drag[2]) {
  event.preventDefault()
  const target = event.currentTarget as HTMLElement
  target.focus({ preventScroll: true })
  if (document.activeElement !== target) (document.activeElement as HTMLElement | null)?.blur()
  drag(event, move, end)
}
