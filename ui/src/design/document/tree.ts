// Finds nodes by ID among thousands. All versions of a design share one index: the version used last owns it, and each
// other version knows how to restore its own entries.
import { Refusal } from '../../native/errors'
import { childrenOf, max_depth, max_nodes, type Design, type Node } from './schema'

export interface Place {
  parent: string | null
  at: number
} // `at`: its last known index
export type Places = Map<string, Place>
type Log = Map<string, Place | undefined>
interface Version {
  places?: Places
  later?: { version: Version; log: Log }
}
const versions = new WeakMap<Design, Version>()

function build(design: Design): Places {
  const places: Places = new Map()
  const add = (nodes: readonly Node[], parent: string | null, depth: number) => {
    if (depth > max_depth && nodes.length)
      throw new Refusal('limit', `${parent}: ${max_depth}단계까지 넣을 수 있습니다`)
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

function take(version: Version): Places {
  const way: Version[] = []
  let at = version
  for (; at.later; at = at.later.version) way.push(at)
  const places = at.places!
  for (const earlier of way.reverse()) {
    const { version: later, log } = earlier.later!
    const back: Log = new Map()
    for (const [id, place] of log) change(places, back, id, place)
    Object.assign(later, { places: undefined, later: { version: earlier, log: back } })
    Object.assign(earlier, { places, later: undefined })
  }
  return places
}
function change(places: Places, log: Log, id: string, place: Place | undefined) {
  if (!log.has(id)) log.set(id, places.get(id))
  if (place) places.set(id, place)
  else places.delete(id)
}

// Returns the place of each node. Refuses duplicate IDs, and designs that are too large or too deep.
export function placesOf(design: Design): Places {
  let version = versions.get(design)
  if (!version) versions.set(design, (version = { places: build(design) }))
  return take(version)
}
// Prepares the index for the next version. If that version is never created, nothing is lost.
export function nextPlaces(design: Design) {
  const places = placesOf(design)
  const before = versions.get(design)!
  let next = before
  const log: Log = new Map()
  return {
    places,
    put(id: string, place?: Place) {
      if (next === before) {
        next = { places }
        Object.assign(before, { places: undefined, later: { version: next, log } })
      }
      change(places, log, id, place)
    },
    keepFor: (design: Design) => void versions.set(design, next),
  }
}

const near = 50
export function positionIn(nodes: readonly Node[], id: string, places: Places): number {
  const place = places.get(id)!
  if (nodes[place.at]?.id === id) return place.at
  // Siblings before it may have been added or removed.
  for (let by = 1; by <= near; by++)
    for (const at of [place.at - by, place.at + by]) if (nodes[at]?.id === id) return (place.at = at)
  nodes.forEach((node, at) => {
    places.get(node.id)!.at = at
  })
  return place.at
}

// Returns the nodes from the outermost down to the one with this ID, or none if it doesn't exist.
export function wayTo(design: Design, id: string): Node[] {
  const places = placesOf(design)
  const ids: string[] = []
  for (let at: string | null | undefined = places.has(id) ? id : null; at; at = places.get(at)!.parent) ids.push(at)
  const way: Node[] = []
  for (let nodes = childrenOf(design); ids.length; nodes = childrenOf(way.at(-1)!))
    way.push(nodes[positionIn(nodes, ids.pop()!, places)]!)
  return way
}
export const nodeOf = (design: Design, id: string): Node | undefined => wayTo(design, id).at(-1)
export const parentOf = (design: Design, id: string): Node | undefined => wayTo(design, id).at(-2)

// Leaves out nodes that are inside others of the list.
export function outermost(places: Places, ids: Iterable<string>): string[] {
  const all = new Set(ids)
  return [...all].filter(id => {
    for (let at = places.get(id)?.parent; at; at = places.get(at)!.parent) if (all.has(at)) return false
    return true
  })
}

// Yields all nodes, each before its content.
export function* nodesIn(from: Design | Node): Generator<Node> {
  for (const node of childrenOf(from)) {
    yield node
    yield* nodesIn(node)
  }
}

// Returns the nodes that the patterns of a node repeat.
export const repeatedBy = (node: Node): string[] =>
  node.kind === 'group'
    ? []
    : [...(node.fills ?? []), ...(node.strokes ?? [])].flatMap(paint => (paint.kind === 'pattern' ? paint.node : []))
