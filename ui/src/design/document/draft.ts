// A design that is being edited. Lists and records are copied once, when something in them first changes.
import { Refusal } from '../../native/errors'
import { forgetBoxes } from './boxes'
import { hints, numberOf } from './read'
import { childrenOf, max_depth, max_nodes, type Design, type Node } from './schema'
import { nextPlaces, nodesIn, outermost, positionIn, type Places } from './tree'

export type Open<T> = { -readonly [K in keyof T]: T[K] }
export type OpenNode = Open<Node>
type Holder = { nodes?: readonly Node[] }

export const refuse = (code: 'not_found' | 'parent' | 'locked' | 'value' | 'limit', message: string): never => {
  throw new Refusal(
    code,
    message,
    code === 'locked' ? hints.locked : code === 'not_found' || code === 'parent' ? hints.list : hints.help,
  )
}

export class Draft {
  readonly created = new Set<string>()
  readonly changed = new Set<string>()
  readonly removed = new Set<string>()
  readonly design: Open<Design>
  private readonly places: Places
  private readonly own = new WeakSet<object>() // copies that only this draft uses
  private readonly next: ReturnType<typeof nextPlaces>

  constructor(before: Design) {
    this.next = nextPlaces(before)
    this.places = this.next.places
    this.design = { ...before }
  }

  has = (id: string) => this.places.has(id)
  parentOf(id: string): string | null {
    const place = this.places.get(id)
    return place ? place.parent : refuse('not_found', `${id}: 없는 노드입니다`)
  }
  // Returns the node in its current state.
  node(id: string): Node {
    const siblings = this.children(this.parentOf(id))
    return siblings[positionIn(siblings, id, this.places)]!
  }
  children(parent: string | null): readonly Node[] {
    return childrenOf(parent === null ? this.design : this.node(parent))
  }
  // Yields the node and everything that contains it, from the inside out.
  *around(id: string | null): Generator<string> {
    for (let at = id; at !== null; at = this.parentOf(at)) yield at
  }
  checkUnlocked(id: string | null) {
    for (const at of this.around(id)) if (this.node(at).locked) refuse('locked', `${at}: 잠긴 노드입니다`)
  }

  // Returns the record, which may then be changed in place.
  open(id: string): OpenNode {
    if (!this.created.has(id)) this.changed.add(id)
    return this.copied(id)
  }
  private copied(id: string): OpenNode {
    const siblings = this.list(this.parentOf(id))
    const at = positionIn(siblings, id, this.places)
    const node = siblings[at]!
    if (this.own.has(node)) {
      forgetBoxes(node)
      return node
    }
    const copy = { ...node }
    this.own.add((siblings[at] = copy))
    return copy
  }
  private list(parent: string | null): OpenNode[] {
    const holder = (parent === null ? this.design : this.copied(parent)) as Holder
    if (!holder.nodes || !this.own.has(holder.nodes)) this.own.add((holder.nodes = [...(holder.nodes ?? [])]))
    return holder.nodes as OpenNode[]
  }

  // Returns the outermost of these nodes, in drawing order.
  tops(ids: readonly string[]): string[] {
    const tops = outermost(this.places, ids)
    if (tops.length < 2) return tops
    const parents = new Set(tops.map(id => this.parentOf(id)))
    if (parents.size === 1) return this.sorted(tops, this.children([...parents][0]!))
    return this.sorted(tops, nodesIn(this.design))
  }
  private sorted(ids: string[], all: Iterable<Node>): string[] {
    const left = new Set(ids)
    const sorted: string[] = []
    for (const { id } of all) if (left.delete(id)) sorted.push(id)
    return sorted
  }

  // Removes nodes from their parents. They must be put elsewhere right away.
  detach(ids: readonly string[]): Node[] {
    const nodes = ids.map(id => this.node(id))
    const gone = new Set(ids)
    for (const parent of new Set(ids.map(id => this.parentOf(id)))) {
      const list = this.list(parent)
      const kept = list.filter(node => !gone.has(node.id))
      const holder = (parent === null ? this.design : this.copied(parent)) as Holder
      if (kept.length) this.own.add((holder.nodes = kept))
      else delete holder.nodes
    }
    return nodes
  }
  attach(parent: string | null, index: number | undefined, nodes: readonly Node[]) {
    this.checkParent(parent, nodes)
    const list = this.list(parent)
    const start = Math.min(index ?? list.length, list.length)
    list.splice(start, 0, ...nodes)
    nodes.forEach((node, at) => this.next.put(node.id, { parent, at: start + at }))
  }
  private checkParent(parent: string | null, nodes: readonly Node[]) {
    const heightOf = (node: Node): number =>
      1 + childrenOf(node).reduce((most, child) => Math.max(most, heightOf(child)), 0)
    if (parent !== null && !['frame', 'group'].includes(this.node(parent).kind))
      refuse('parent', `${parent}: 프레임이나 그룹이 아닙니다`)
    if ([...this.around(parent)].length + Math.max(...nodes.map(heightOf)) > max_depth)
      refuse('limit', `${max_depth}단계까지 넣을 수 있습니다`)
  }

  // Adds new nodes with everything in them. Nodes without an ID get one.
  add(parent: string | null, index: number | undefined, nodes: readonly Node[]): Node[] {
    const register = (node: Node, parent: string | null, at: number): Node => {
      const id = this.newId(node)
      this.next.put(id, { parent, at })
      if (this.removed.delete(id)) this.changed.add(id)
      else this.created.add(id)
      const { id: _, ...rest } = node
      const named = { id, ...rest } as Node
      return childrenOf(node).length
        ? ({ ...named, nodes: childrenOf(node).map((child, at) => register(child, id, at)) } as Node)
        : named
    }
    const named = nodes.map(node => register(node, parent, 0))
    if (this.places.size > max_nodes) refuse('limit', `노드는 ${max_nodes.toLocaleString('en')}개까지입니다`)
    this.attach(parent, index, named)
    return named
  }
  private newId({ id, kind }: Node): string {
    if (id && this.has(id)) refuse('value', `${id}: 이미 있는 ID입니다`)
    const number = () => this.design.next ?? 1
    while (!id || this.has(id)) {
      id = `${kind}-${number()}`
      this.design.next = number() + 1
    }
    if (numberOf(id) >= number()) this.design.next = numberOf(id) + 1
    return id
  }
  remove(ids: readonly string[]) {
    const forget = (node: Node) => {
      this.next.put(node.id)
      this.changed.delete(node.id)
      if (!this.created.delete(node.id)) this.removed.add(node.id)
      childrenOf(node).forEach(forget)
    }
    this.detach(ids).forEach(forget)
  }

  finish(): Design {
    this.next.keepFor(this.design)
    return this.design
  }
}
