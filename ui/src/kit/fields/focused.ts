// `{@attach focused}` gives a new field the focus and selects all of its text.
export function focused(input: HTMLInputElement) {
  input.focus()
  input.select()
}
// For fields that close when they are left. A field also loses the focus with its window, for example while GNOME shows the
// language of the keyboard, but stays the page's active element.
export const onLeave =
  <T extends HTMLElement>(done: (event: FocusEvent & { currentTarget: T }) => void) =>
  (event: FocusEvent & { currentTarget: T }) => {
    if (document.activeElement !== event.currentTarget) done(event)
  }
