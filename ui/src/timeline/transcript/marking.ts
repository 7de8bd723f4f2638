// Finds the words that the user has selected as text. The element of each word has its number in `data-at`.
//
// Searches from the two ends of the selection: it changes with every move of the pointer, and an hour of speech has
// thousands of words.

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

// A single one, since every range that exists slows down all changes of the page.
const word = new Range()

// Steps through the texts of words, beginning with `node`, until `isMeant` accepts one.
function search(text: HTMLElement, node: Node, way: 'nextNode' | 'previousNode', isMeant: () => boolean): Node | null {
  const isWord = (node: Node) => node instanceof Text && !!node.parentElement?.dataset.at
  const texts = document.createTreeWalker(text, NodeFilter.SHOW_TEXT, node =>
    isWord(node) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP,
  )
  texts.currentNode = node
  for (let at = isWord(node) ? node : texts[way](); at; at = texts[way]()) {
    word.selectNodeContents(at)
    if (isMeant()) return at
  }
  return null
}

export function markedIn(text: HTMLElement): Marked | null {
  const selection = getSelection()
  if (!selection || selection.isCollapsed || !text.contains(selection.anchorNode)) return null
  const range = selection.getRangeAt(0)
  const { startContainer, startOffset, endContainer, endOffset } = range
  let end = endContainer.childNodes[endOffset - 1] ?? endContainer
  while (endOffset && end.lastChild) end = end.lastChild
  // Ignores words whose edge is only touched by the selection.
  const first = search(
    text,
    startContainer.childNodes[startOffset] ?? startContainer,
    'nextNode',
    () => range.compareBoundaryPoints(Range.END_TO_START, word) < 0,
  )
  const last = search(text, end, 'previousNode', () => range.compareBoundaryPoints(Range.START_TO_END, word) > 0)
  const [from, to] = [wordAt(first), wordAt(last)]
  if (from === null || to === null || from > to) return null
  const [box, edge] = [text.getBoundingClientRect(), last!.parentElement!.getBoundingClientRect()]
  return {
    from,
    to,
    left: Math.max(12, Math.min(edge.right - box.left - 150, box.width - 200)),
    top: edge.bottom - box.top + text.scrollTop + 4,
  }
}
