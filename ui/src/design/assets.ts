// Finds pictures that an open design may still need although no saved file uses them.
import { hasCopied, copiedText } from './copy'
import { desk } from './desk.svelte'
import { childrenOf, type Design, type Node } from './document/schema'
import { files } from './files'

function usedAssets(): Set<string> {
  const used = new Set<string>(hasCopied() ? copiedText().match(/\b[0-9a-f]{64}\b/g) : [])
  const seen = new Set<Node>() // because versions share most of their nodes
  const look = (from: Design | Node) => {
    for (const node of childrenOf(from)) {
      if (seen.has(node)) continue
      seen.add(node)
      if (node.kind !== 'group')
        for (const paint of [...(node.fills ?? []), ...(node.strokes ?? [])])
          if (paint.kind === 'image') used.add(paint.asset)
      look(node)
    }
  }
  const { design, past, future } = desk.history
  for (const version of [design, ...[...past, ...future].flatMap(step => [step.before, step.after])]) look(version)
  return used
}

// Removes pictures that no design uses any more, including those in the trash.
export const dropUnusedAssets = () => files.collect([...usedAssets()])
