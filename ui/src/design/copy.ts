// Copied nodes: between designs and runs of the program they travel as text.
import { desk } from './desk.svelte'
import type { Command, NewNode } from './document/commands'
import { unnamed } from './document/edit'
import { nodeOf, parentOf } from './document/tree'
import { tops } from './selection'

const mark = 'design-nodes:'
let copied = ''

export function copy() {
  const { design } = desk.history
  copied = mark + JSON.stringify(tops().map(id => unnamed(nodeOf(design, id)!)))
  // The page keeps them in any case.
  navigator.clipboard?.writeText(copied).catch(() => {})
}
export const hasCopied = () => copied !== ''
export const copiedText = () => copied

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
  const into =
    last === undefined
      ? null
      : nodeOf(design, last)!.kind === 'frame' && !nodes.some(node => node.kind === 'frame')
        ? last
        : (parentOf(design, last)?.id ?? null)
  desk.add(
    '붙이기',
    nodes.map((node): Command => ({
      op: 'add',
      node,
      parent: nodes.some(node => node.kind === 'frame') ? null : into,
    })),
  )
}
