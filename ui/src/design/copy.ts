// Copied nodes: between designs and runs of the program they travel as text.
import { desk } from './desk.svelte'
import type { Command, NewNode } from './document/commands'
import { childrenOf, type Node } from './document/schema'
import { nodeOf, parentOf, positionIn, placesOf } from './document/tree'

const mark = 'design-nodes:'
let copied = ''

const withoutIds = ({ id: _, ...node }: Node): NewNode => ({ ...node, ...(childrenOf(node as Node).length && { nodes: childrenOf(node as Node).map(withoutIds) }) }) as NewNode

export function copy() {
  const { design } = desk.history
  copied = mark + JSON.stringify(tops().map(id => withoutIds(nodeOf(design, id)!)))
  // The page keeps them in any case.
  navigator.clipboard?.writeText(copied).catch(() => {})
}
export const hasCopied = () => copied !== ''
export const copiedText = () => copied

// Without those that lie in others, as they lie above each other.
export function tops(): string[] {
  const { design } = desk.history
  const ids = desk.selection.filter(id => { for (let at = parentOf(design, id); at; at = parentOf(design, at.id)) if (desk.chosen.has(at.id)) return false; return true })
  const places = placesOf(design)
  const order = (id: string) => positionIn(childrenOf(parentOf(design, id) ?? design), id, places)
  return ids.length > 1 && ids.length < 5000 ? [...ids].sort((a, b) => order(a) - order(b)) : ids
}

export const isCopied = (text: string) => text.startsWith(mark)
// Beside what is selected, or into the frame that is.
export function paste(text = copied) {
  if (!isCopied(text)) return
  let nodes: NewNode[]
  try {
    nodes = JSON.parse(text.slice(mark.length))
  } catch {
    return
  }
  const { design } = desk.history
  const last = desk.selection.at(-1)
  const into = last === undefined ? null : nodeOf(design, last)!.kind === 'frame' && !nodes.some(node => node.kind === 'frame') ? last : parentOf(design, last)?.id ?? null
  const made = desk.change('붙이기', nodes.map((node): Command => ({ op: 'add', node, parent: nodes.some(node => node.kind === 'frame') ? null : into })))
  if (made) desk.select(made.created.filter(id => !made.created.includes(parentOf(desk.design, id)?.id ?? '')))
}
