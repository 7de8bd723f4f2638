// When a menu opens, the web view may lose the release of the right button: always for a text field's own menu, and for
// ours after a quick click. It then takes the next press for a second button of the same press, and pages get
// `mousedown` without the `pointerdown` that they rely on. This sends the missing event.
export function mendPresses() {
  let [heard, pointerId] = [false, 1]
  addEventListener(
    'pointerdown',
    event => {
      heard = true
      pointerId = event.pointerId
    },
    true,
  )
  addEventListener('pointerup', () => (heard = false), true)
  addEventListener(
    'mousedown',
    event => {
      const lost = !heard && event.isTrusted && Math.log2(event.buttons) % 1 === 0 // otherwise it is a second button
      heard = false
      if (!lost) return
      const { button, buttons, clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey, detail } = event
      const made = new PointerEvent('pointerdown', {
        ...{ button, buttons, clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey, detail },
        ...{ pointerId, pointerType: 'mouse', isPrimary: true, pressure: 0.5 },
        ...{ bubbles: true, cancelable: true, composed: true, view: window },
      })
      if (!event.target!.dispatchEvent(made)) event.stopImmediatePropagation()
      heard = false
    },
    true,
  )
  mendDoubleClicks()
  // A press may remove the field in which the user is typing: selecting another clip replaces the properties, for
  // example. The web view sends no event for a field that is removed, and the text would be lost, so the field is left
  // first.
  addEventListener(
    'pointerdown',
    ({ target }) => {
      const field = document.activeElement
      const area = target instanceof Element && target.closest('[data-area]')
      if (area && field?.matches('input, textarea') && field.closest('[data-area]') !== area)
        (field as HTMLInputElement).blur()
    },
    true,
  )
  // The middle button moves canvases. On X11 the web view also pastes the text selected in any program into whatever
  // has the focus, which only makes sense in text fields.
  addEventListener(
    'mouseup',
    event => {
      const field = event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]')
      if (event.button === 1 && !field) event.preventDefault()
    },
    true,
  )
  // The system's own dragging of links and pictures is useless here, and after it the window gets no presses until
  // Escape.
  addEventListener('dragstart', event => event.target instanceof Element && event.preventDefault())
}

const [twice, near] = [400, 5] // ms and px between the clicks of a double click, as the desktop has them

// The desktop's toolkit measures the time between two presses when it gets to them. If the program is busy, as when a page
// has just been opened, a double click becomes two single ones. The events still tell when each of them was made, so the
// missing event is sent.
function mendDoubleClicks() {
  let last: MouseEvent | null = null
  addEventListener('click', event => {
    const before = last
    last = event.detail === 1 ? event : null // clicks by the keyboard have 0, second ones 2
    if (!before || !last || event.timeStamp - before.timeStamp > twice) return
    if (performance.now() - before.timeStamp < twice) return // came in time to be counted
    if (Math.hypot(event.clientX - before.clientX, event.clientY - before.clientY) > near) return
    last = null
    const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event
    event.target!.dispatchEvent(
      new MouseEvent('dblclick', {
        ...{ clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey, detail: 2 },
        ...{ bubbles: true, cancelable: true, composed: true, view: window },
      }),
    )
  })
}
