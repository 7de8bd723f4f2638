// Nodes by their id, among thousands. Versions of a design that differ only inside their nodes share one index.
import { Refusal } from '../../native/errors'
import { childrenOf, max_depth, max_nodes, type Design, type Node } from './schema'

interface Place { parent: string | null; at: number }  // `at`: where it was seen last
export type Places = Map<string, Place>
interface Index { places: Places; version: number }
const indexes = new WeakMap<Design, { index: Index; version: number }>()

function build(design: Design): Places {
  const places: Places = new Map()
  const add = (nodes: readonly Node[], parent: string | null, depth: number) => {
    if (depth > max_depth && nodes.length) throw new Refusal('limit', `${parent}: ${max_depth}단계까지 넣을 수 있습니다`)
    for (let at = 0; at < nodes.length; at++) {
      const { id } = nodes[at]!
      if (places.has(id)) throw new Refusal('value', `${id}: 같은 ID가 두 번 있습니다`)
      places.set(id, { parent, at })
      add(childrenOf(nodes[at]!), id, depth + 1)
    }
  }
  add(childrenOf(design), null, 1)
  if (places.size > max_nodes) throw new Refusal('limit', `노드는 ${max_nodes.toLocaleString('en')}개까지입니다`)
  return places
}

// Where each node lies. Refuses ids that are there twice, and designs that are too large or too deep.
export function placesOf(design: Design): Places {
  const known = indexes.get(design)
  if (known && known.version === known.index.version) return known.index.places
  const index = { places: build(design), version: 0 }
  indexes.set(design, { index, version: 0 })
  return index.places
}
export function sameTree(from: Design, to: Design) {
  placesOf(from)
  indexes.set(to, indexes.get(from)!)
}
// From now on the places are those of a design to come; `from` gets its own again when it is asked for.
export function takePlaces(from: Design): (to: Design) => void {
  placesOf(from)
  const { index } = indexes.get(from)!
  const version = ++index.version
  return to => indexes.set(to, { index, version })
}

export function positionIn(nodes: readonly Node[], id: string, places: Places): number {
  const place = places.get(id)!
  if (nodes[place.at]?.id !== id) nodes.forEach((node, at) => { places.get(node.id)!.at = at })
  return place.at
}

// From the outermost node down to the one with this id; empty when there is none.
export function wayTo(design: Design, id: string): Node[] {
  const places = placesOf(design)
  const ids: string[] = []
  for (let at: string | null | undefined = places.has(id) ? id : null; at; at = places.get(at)!.parent) ids.push(at)
  const way: Node[] = []
  for (let nodes = childrenOf(design); ids.length; nodes = childrenOf(way.at(-1)!)) way.push(nodes[positionIn(nodes, ids.pop()!, places)]!)
  return way
}
export const nodeOf = (design: Design, id: string): Node | undefined => wayTo(design, id).at(-1)
export const parentOf = (design: Design, id: string): Node | undefined => wayTo(design, id).at(-2)

// All nodes, each before those in it.
export function* nodesIn(from: Design | Node): Generator<Node> {
  for (const node of childrenOf(from)) {
    yield node
    yield* nodesIn(node)
  }
}
