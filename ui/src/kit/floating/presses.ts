// When a menu opens, the web view may lose the release of the right button: always to a text field's own menu, and to ours
// after a quick click. It then takes the next press for one more button of a press that goes on, and pages hear
// `mousedown` without the `pointerdown` that they work with. They get it here.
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
      const lost = !heard && event.isTrusted && Math.log2(event.buttons) % 1 === 0 // else it is one more button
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
  // What is pressed may take the field away in which somebody writes, as a clip does with the properties of another one. The
  // web view doesn't tell a field that goes, and its words would be lost: it is left before.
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
  // The middle button moves canvases. On X11 the web view also pastes with it what is selected somewhere, into whatever has
  // the focus: only text fields want that.
  addEventListener(
    'mouseup',
    event => {
      const field = event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]')
      if (event.button === 1 && !field) event.preventDefault()
    },
    true,
  )
  // The system's own drag of a link or picture leads nowhere, and after it the window hears no press until Escape.
  addEventListener('dragstart', event => event.target instanceof Element && event.preventDefault())
}
