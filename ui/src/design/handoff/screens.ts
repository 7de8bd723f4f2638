// Divides nodes by the frames to which they belong. Frames lie side by side on the canvas, but each is a picture of its
// own, which films show one after another.
import { boxInParent } from '../document/boxes'
import { childrenOf, type Design, type Frame, type Node } from '../document/schema'
import { wayTo } from '../document/tree'

export interface Screen {
  frame?: Frame // missing if all nodes are beside frames
  ids: string[]
}

// Sorts frames in reading order: row by row, and each row from left to right.
export function inOrder(frames: readonly Frame[]): Frame[] {
  const boxes = new Map(frames.map(frame => [frame, boxInParent(frame)]))
  const rows: Frame[][] = []
  for (const frame of frames.toSorted((a, b) => boxes.get(a)!.y - boxes.get(b)!.y)) {
    const row = rows.at(-1)
    // Compares with all frames of the row, because a tall one can stand beside several rows.
    const isBelow = (other: Frame) => boxes.get(frame)!.y >= boxes.get(other)!.y + boxes.get(other)!.h / 2
    if (!row || row.some(isBelow)) rows.push([frame])
    else row.push(frame)
  }
  return rows.flatMap(row => row.sort((a, b) => boxes.get(a)!.x - boxes.get(b)!.x))
}

// What lies beside frames goes with the one that is below it, or with the first.
export function screensOf(design: Design, ids: readonly string[]): Screen[] {
  const tops = new Map(ids.map(id => [id, wayTo(design, id)[0]!]))
  const isFrame = (node: Node) => node.kind === 'frame'
  const frames = inOrder(
    childrenOf(design)
      .filter(isFrame)
      .filter(frame => [...tops.values()].includes(frame)),
  )
  if (!frames.length) return [{ ids: [...ids] }]
  const frameOf = (id: string) => {
    const top = tops.get(id)!
    if (isFrame(top)) return top
    const { x, y, w, h } = boxInParent(top)
    const isBelow = (frame: Frame) => {
      const box = boxInParent(frame)
      const [left, up] = [x + w / 2 - box.x, y + h / 2 - box.y]
      return left >= 0 && up >= 0 && left <= box.w && up <= box.h
    }
    return frames.find(isBelow) ?? frames[0]!
  }
  return frames.map(frame => ({ frame, ids: ids.filter(id => frameOf(id) === frame) }))
}
