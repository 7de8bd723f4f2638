// Finds the words that the user has selected as text. The element of each word has its number in `data-at`.

export interface Marked {
  from: number
  to: number
  left: number // the end of the last word, relative to the text
  top: number
}

export function wordAt(node: Node | null): number | null {
  const element = (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>('[data-at]')
  return element ? Number(element.dataset.at) : null
}

export function markedIn(text: HTMLElement): Marked | null {
  const selection = getSelection()
  if (!selection || selection.isCollapsed || !text.contains(selection.anchorNode)) return null
  const range = selection.getRangeAt(0)
  // Ignores words whose edge is only touched by the selection.
  const meant = [...text.querySelectorAll('[data-at]')].filter(word => {
    const whole = document.createRange()
    whole.selectNodeContents(word)
    return (
      range.compareBoundaryPoints(Range.START_TO_END, whole) > 0 &&
      range.compareBoundaryPoints(Range.END_TO_START, whole) < 0
    )
  })
  const last = meant.at(-1)
  if (!last) return null
  const [box, end] = [text.getBoundingClientRect(), last.getBoundingClientRect()]
  return {
    from: wordAt(meant[0]!)!,
    to: wordAt(last)!,
    left: Math.max(12, Math.min(end.right - box.left - 150, box.width - 200)),
    top: end.bottom - box.top + text.scrollTop + 4,
  }
}
