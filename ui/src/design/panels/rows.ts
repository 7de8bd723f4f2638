// Returns the rows of the layer list: the topmost first, without the content of closed groups.
import { childrenOf, titleOf, type Design, type Node } from '../document/schema'

export interface LayerRow {
  node: Node
  depth: number
  parent: string | null
  opens: boolean
}

export function layerRows(design: Design, isOpen: (id: string) => boolean): LayerRow[] {
  const rows: LayerRow[] = []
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
// Finds layers by name or by their text, as a flat list.
export function found(design: Design, wanted: string): LayerRow[] {
  const word = wanted.trim().toLowerCase()
  return layerRows(design, () => true)
    .filter(
      ({ node }) =>
        titleOf(node).toLowerCase().includes(word) || (node.kind === 'text' && node.text?.toLowerCase().includes(word)),
    )
    .map(row => ({ ...row, depth: 0, opens: false }))
}

// Returns where something dropped on a row or next to it ends up among its new siblings.
export function dropped(
  moved: ReadonlySet<string>,
  { node, parent }: LayerRow,
  where: 'above' | 'below' | 'into',
  siblings: readonly Node[],
): { parent: string | null; index?: number } {
  if (where === 'into') return { parent: node.id }
  const left = siblings.filter(other => !moved.has(other.id))
  return { parent, index: left.indexOf(node) + (where === 'above' ? 1 : 0) }
}
