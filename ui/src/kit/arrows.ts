// `{@attach arrows}` on a row of buttons: the Tab key stops there once, and arrow keys move between them.
export function arrows(row: HTMLElement) {
  const buttons = () => [...row.querySelectorAll<HTMLButtonElement>('button:not(:disabled)')]
  const stopAt = (one?: Element) => buttons().forEach(button => (button.tabIndex = button === one ? 0 : -1))
  const key = (event: KeyboardEvent) => {
    const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    // After a click on a tool, arrow keys still move the selection.
    if (!by || !(event.target as Element).matches('button:focus-visible')) return
    event.preventDefault()
    event.stopPropagation()
    const all = buttons()
    all[(all.indexOf(event.target as HTMLButtonElement) + by + all.length) % all.length]?.focus()
  }
  const enter = ({ target }: FocusEvent) => target instanceof HTMLButtonElement && stopAt(target)
  stopAt(buttons()[0])
  row.addEventListener('keydown', key)
  row.addEventListener('focusin', enter)
  return () => {
    row.removeEventListener('keydown', key)
    row.removeEventListener('focusin', enter)
  }
}
