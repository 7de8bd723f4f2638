// Copies nodes. Other programs get their text; the nodes themselves are attached to it, so that they can be pasted into
// other designs, even after a restart.
import { apply, invert, multiply, type Matrix, type Point } from '../kit/picture/geometry'
import { view } from './canvas/view.svelte'
import { desk } from './desk.svelte'
import {
  boxInParent,
  boxOnCanvas,
  centerOf,
  identity,
  placeOnCanvas,
  stepBeside,
  union,
  type Box,
} from './document/boxes'
import type { Command, NewNode } from './document/commands'
import { rehomed, unnamed } from './document/edit'
import { childrenOf, valueOf, type Design, type Node } from './document/schema'
import { nodeOf, nodesIn, parentOf, repeatedBy, wayTo } from './document/tree'
import { tops } from './selection'

let copied = '' // the nodes, and under their own IDs what patterns in them repeat
let home = '' // the parent they were copied from

// Returns what the nodes' patterns repeat, hidden: a design that has it already doesn't need it, and any other would show
// no pattern without it.
function patternsFor(design: Design, nodes: readonly Node[]): NewNode[] {
  const found = new Map<string, Node>()
  const look = (node: Node): void =>
    repeatedBy(node).forEach(id => {
      const repeated = found.has(id) ? undefined : nodeOf(design, id)
      if (!repeated) return
      found.set(id, repeated)
      ;[repeated, ...nodesIn(repeated)].forEach(look)
    })
  nodes.flatMap(node => [node, ...nodesIn(node)]).forEach(look)
  return [...found.values()].map(node => ({ ...unnamed(node), id: node.id, hidden: true }) as NewNode)
}

export function copy() {
  const { design } = desk.history
  home = parentOf(design, tops()[0]!)?.id ?? ''
  const nodes = tops().map(id => nodeOf(design, id)!)
  copied = JSON.stringify([...patternsFor(design, nodes), ...nodes.map(unnamed)])
  if (!navigator.clipboard) return // the page itself remembers them anyway
  const carrier = document.createElement('span')
  carrier.style.whiteSpace = 'pre-wrap'
  carrier.dataset.designNodes = copied
  carrier.textContent = nodes
    .flatMap(node => [node, ...nodesIn(node)])
    .flatMap(node => (node.kind === 'text' ? (node.text ?? '') : []))
    .join('\n')
  const item = { 'text/plain': carrier.textContent, 'text/html': carrier.outerHTML }
  navigator.clipboard.write([new ClipboardItem(item)]).catch(() => {})
}
export const hasCopied = () => copied !== ''
export const copiedText = () => copied

// Finds nodes copied here in what the clipboard holds.
export const nodesFrom = (html: string) =>
  new DOMParser().parseFromString(html, 'text/html').querySelector<HTMLElement>('[data-design-nodes]')?.dataset
    .designNodes

// Returns how copied nodes get into a parent: at the same place on the canvas, or at the same place as in their old
// parent, or in the middle of the frame, whichever can be seen there.
function wayInto(design: Design, into: Node | undefined, { x, y, w, h }: Box): Matrix {
  const spaceOf = (node?: Node) => (node ? placeOnCanvas(design, node.id) : identity)
  const toParent = invert(spaceOf(into))!
  const stays = multiply(toParent, spaceOf(nodeOf(design, home)))
  const frame = into && wayTo(design, into.id).findLast(node => node.kind === 'frame')
  if (!frame || into.id === home) return stays
  const [middle, fromFrame] = [[x + w / 2, y + h / 2] as Point, multiply(toParent, spaceOf(frame))]
  const isSeen = (way: Matrix) => {
    const [left, top] = apply(multiply(invert(fromFrame)!, way), middle)
    return left >= 0 && top >= 0 && left <= valueOf(frame, 'w') && top <= valueOf(frame, 'h')
  }
  const center = apply(fromFrame, centerOf(frame))
  return (
    [stays, identity].find(isSeen) ??
    ([1, 0, 0, 1, ...center.map((to, axis) => Math.round(to - middle[axis]!))] as unknown as Matrix)
  )
}

// Pastes beside the selection, or into it if it is a frame. With nothing selected, nodes go back to where they were
// copied. Frames go to the next free place on the canvas.
export function paste(text = copied) {
  let all: NewNode[]
  try {
    all = JSON.parse(text)
  } catch {
    return
  }
  const { design } = desk.history
  const nodes = all.filter(node => !node.id)
  const patterns = all.filter(node => node.id && !nodeOf(design, node.id))
  const isFrames = nodes.some(node => node.kind === 'frame')
  const last = nodeOf(design, desk.selection.at(-1) ?? '')
  const beside = !last ? nodeOf(design, home) : last.kind === 'frame' ? last : parentOf(design, last.id)
  const into = isFrames ? undefined : beside
  const boxOf = (nodes: readonly unknown[]) => union((nodes as Node[]).map(boxInParent))!
  const way = wayInto(design, into, boxOf(nodes))
  const placed = nodes.map(node => rehomed(node as Node, way))
  const right = isFrames ? stepBeside(childrenOf(design).map(boxInParent), boxOf(placed)) : 0
  const made = desk.add('붙이기', [
    ...patterns.map((node): Command => ({ op: 'add', node, index: 0 })),
    ...placed.map((node): Command => ({
      op: 'add',
      node: right ? { ...node, x: (node.x ?? 0) + right } : node,
      parent: into?.id ?? null,
    })),
  ])
  if (made) desk.select(desk.selection.filter(id => !patterns.some(node => node.id === id)))
  if (made) view.reveal(union(desk.selection.map(id => boxOnCanvas(made.design, id)))!)
}
