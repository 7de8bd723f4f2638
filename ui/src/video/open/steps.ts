// The up and down arrows move between the buttons of a long list, which is a single stop for Tab.
export function stepThrough(event: KeyboardEvent & { currentTarget: HTMLElement }) {
  const by = { ArrowUp: -1, ArrowDown: 1 }[event.key]
  if (!by) return
  const buttons = [...event.currentTarget.querySelectorAll('button')]
  const from = buttons.indexOf(event.target as HTMLButtonElement)
  if (from < 0) return
  event.preventDefault()
  buttons[from + by]?.focus()
}
