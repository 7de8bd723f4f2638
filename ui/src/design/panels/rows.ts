// Layers as a list shows them: the topmost first, what is closed without its inside.
import { childrenOf, titleOf, type Design, type Node } from '../document/schema'

export interface Row {
  node: Node
  depth: number
  parent: string | null
  opens: boolean
}

export function rowsOf(design: Design, isOpen: (id: string) => boolean): Row[] {
  const rows: Row[] = []
  const add = (nodes: readonly Node[], depth: number, parent: string | null) => {
    for (let at = nodes.length - 1; at >= 0; at--) {
      const node = nodes[at]!
      const inside = childrenOf(node)
      rows.push({ node, depth, parent, opens: inside.length > 0 })
      if (inside.length && isOpen(node.id)) add(inside, depth + 1, node.id)
    }
  }
  add(childrenOf(design), 0, null)
  return rows
}
// By name, or by what a text says; found ones stand in one line.
export function found(design: Design, wanted: string): Row[] {
  const word = wanted.trim().toLowerCase()
  return rowsOf(design, () => true)
    .filter(
      ({ node }) =>
        titleOf(node).toLowerCase().includes(word) || (node.kind === 'text' && node.text?.toLowerCase().includes(word)),
    )
    .map(row => ({ ...row, depth: 0, opens: false }))
}

// Where something dropped beside or into a row comes to lie, among the siblings that stay.
export function dropped(
  moved: ReadonlySet<string>,
  { node, parent }: Row,
  where: 'above' | 'below' | 'into',
  siblings: readonly Node[],
): { parent: string | null; index?: number } {
  if (where === 'into') return { parent: node.id }
  const left = siblings.filter(other => !moved.has(other.id))
  return { parent, index: left.indexOf(node) + (where === 'above' ? 1 : 0) }
}
