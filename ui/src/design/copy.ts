// Copies nodes. Other programs get their text; the nodes themselves are attached to it, so that they can be pasted into
// other designs, even after a restart.
import { view } from './canvas/view.svelte'
import { desk } from './desk.svelte'
import { boxInParent, boxOnCanvas, stepBeside, union } from './document/boxes'
import type { Command, NewNode } from './document/commands'
import { unnamed } from './document/edit'
import { childrenOf, type Node } from './document/schema'
import { nodeOf, nodesIn, parentOf } from './document/tree'
import { tops } from './selection'

let copied = ''
let home = '' // the parent they were copied from

export function copy() {
  const { design } = desk.history
  home = parentOf(design, tops()[0]!)?.id ?? ''
  const nodes = tops().map(id => nodeOf(design, id)!)
  copied = JSON.stringify(nodes.map(unnamed))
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

// Pastes beside the selection, or into it if it is a frame. With nothing selected, nodes go back to where they were
// copied. Frames go to the next free place on the canvas.
export function paste(text = copied) {
  let nodes: NewNode[]
  try {
    nodes = JSON.parse(text)
  } catch {
    return
  }
  const { design } = desk.history
  const isFrames = nodes.some(node => node.kind === 'frame')
  const last = nodeOf(design, desk.selection.at(-1) ?? '')
  const into = !last ? nodeOf(design, home) : last.kind === 'frame' ? last : parentOf(design, last.id)
  const boxes = (nodes: readonly unknown[]) => (nodes as Node[]).map(boxInParent)
  const right = isFrames ? stepBeside(boxes(childrenOf(design)), union(boxes(nodes))!) : 0
  const made = desk.add(
    '붙이기',
    nodes.map((node): Command => ({
      op: 'add',
      node: right ? { ...node, x: (node.x ?? 0) + right } : node,
      parent: isFrames ? null : (into?.id ?? null),
    })),
  )
  if (made) view.reveal(union(desk.selection.map(id => boxOnCanvas(made.design, id)))!)
}
