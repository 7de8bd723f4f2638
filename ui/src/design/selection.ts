// Returns the nodes of the selection to which a command applies.
import { desk } from './desk.svelte'
import { childrenOf } from './document/schema'
import { outermost, parentOf, placesOf, positionIn, wayTo } from './document/tree'

// Leaves out nodes inside other selected ones, and sorts the rest from bottom to top.
export function tops(): string[] {
  const { design } = desk.history
  const places = placesOf(design)
  const ids = outermost(places, desk.selection)
  const order = (id: string) => positionIn(childrenOf(parentOf(design, id) ?? design), id, places)
  return ids.length > 1 && ids.length < 5000 ? ids.sort((a, b) => order(a) - order(b)) : ids
}
// Also leaves out locked nodes.
export function free(): string[] {
  const { design } = desk.history
  return outermost(placesOf(design), desk.selection).filter(id => {
    const way = wayTo(design, id)
    return way.length > 0 && !way.some(node => node.locked)
  })
}
