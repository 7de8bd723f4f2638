// Copied nodes: between designs and runs of the program they travel as text.
import { view } from './canvas/view.svelte'
import { desk } from './desk.svelte'
import { boxInParent, boxOnCanvas, stepBeside, union } from './document/boxes'
import type { Command, NewNode } from './document/commands'
import { unnamed } from './document/edit'
import { childrenOf, type Node } from './document/schema'
import { nodeOf, parentOf } from './document/tree'
import { tops } from './selection'

const mark = 'design-nodes:'
let copied = ''
let home = '' // what they lay in

export function copy() {
  const { design } = desk.history
  home = parentOf(design, tops()[0]!)?.id ?? ''
  copied = mark + JSON.stringify(tops().map(id => unnamed(nodeOf(design, id)!)))
  // The page keeps them in any case.
  navigator.clipboard?.writeText(copied).catch(() => {})
}
export const hasCopied = () => copied !== ''
export const copiedText = () => copied

export const isCopied = (text: string) => text.startsWith(mark)
// Beside what is selected, or into the frame that is; with nothing selected, back to where they were copied. Frames come
// to the next free place of the canvas.
export function paste(text = copied) {
  if (!isCopied(text)) return
  let nodes: NewNode[]
  try {
    nodes = JSON.parse(text.slice(mark.length))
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
