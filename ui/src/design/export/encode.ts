// Renders nodes to picture files.
import type { Matrix } from '../../kit/picture/geometry'
import { boxInParent, boxOf, centerOf, type Box } from '../document/boxes'
import type { Design, Node } from '../document/schema'
import { nodeOf, wayTo } from '../document/tree'
import type { Color } from '../picture/colors'
import { edges, inkInParent, joinedBox, strokeReach } from '../picture/ink'
import type { Edges } from '../picture/path'
import type { Shot } from '../picture/regions'
import { type Drawn, paint, Scene } from '../picture/scene'
import { fonts } from '../text/fonts'
import { bytesOf } from '../../kit/exports/picture'

const max_side = 16_000,
  max_area = 150_000_000 // px in a picture
const strip = 2400 // px of height that the program draws at once
export const white: Color = [1, 1, 1, 1]

export interface Still {
  whole?: boolean // also what stands out of a frame, such as its shadow
  scale?: number
  time?: number
  type?: 'png' | 'jpeg' | 'webp'
}

const needed = (design: Design, id: string): Node => {
  const node = nodeOf(design, id)
  if (!node) throw new Error('내보낼 노드가 없습니다')
  return node
}
// Returns a design with only this node. A frame is shown without rotation.
export function alone(design: Design, id: string): { only: Design; node: Node } {
  const found = needed(design, id)
  const node: Node = {
    ...found,
    x: 0,
    y: 0,
    mask: 'none',
    hidden: false,
    ...(found.kind === 'frame' && { rotation: 0, flip: 'none' }),
  }
  return { node, only: { ...design, nodes: [node] } }
}

// Draws again until all fonts and pictures are loaded.
async function complete(scene: Scene, changed: () => Promise<void>, draw: () => Promise<Drawn>): Promise<Drawn> {
  for (;;) {
    const next = changed()
    const drawn = await draw()
    if (scene.ready) return drawn
    await next
  }
}

export class Camera {
  private woken = () => {}
  private scene = new Scene(() => this.woken())
  private stop = fonts.changed(() => this.woken())
  constructor(private keeps: boolean) {}
  close() {
    this.stop()
    this.scene.close()
  }

  // Returns part of the canvas as pixels.
  async take(
    design: Design,
    [left, top, right, bottom]: Edges,
    { scale, ...more }: Pick<Shot, 'time' | 'background' | 'source'> & { scale: number },
  ): Promise<OffscreenCanvas> {
    const [width, height] = [
      Math.max(1, Math.round((right - left) * scale)),
      Math.max(1, Math.round((bottom - top) * scale)),
    ]
    if (Math.max(width, height) > max_side || width * height > max_area)
      throw new Error('그림이 너무 큽니다. 배율을 줄여 주세요')
    const canvas = new OffscreenCanvas(width, height)
    const pen = canvas.getContext('2d')!
    const changed = () =>
      new Promise<void>(done => {
        this.woken = done
      })
    for (let y = 0; y < height; y += strip)
      for (let x = 0; x < width; x += strip) {
        const [w, h] = [Math.min(strip, width - x), Math.min(strip, height - y)]
        const view: Matrix = [scale, 0, 0, scale, -left * scale - x, -top * scale - y]
        const shot = {
          width: w,
          height: h,
          view,
          sight: { scale, box: [left, top, right, bottom] as Edges },
          ...more,
          once: !this.keeps,
          whole: true,
        }
        paint(pen, await complete(this.scene, changed, () => this.scene.draw(design, shot)), w, h, x, y)
      }
    return canvas
  }
}

// Returns the area that isn't empty, and at least the node's own box.
function shownBox(canvas: OffscreenCanvas, least: Edges): Edges {
  const { width, height } = canvas
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height)
  const [...box] = least
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      if (!data[(y * width + x) * 4 + 3]) continue
      box[0] = Math.min(box[0]!, x)
      box[1] = Math.min(box[1]!, y)
      box[2] = Math.max(box[2]!, x + 1)
      box[3] = Math.max(box[3]!, y + 1)
    }
  return box as Edges
}

// Draws everything visible of a design whose content has the box `own`, without empty borders.
async function takeInk(
  design: Design,
  own: Edges,
  ink: Edges,
  shot: Parameters<Camera['take']>[2],
): Promise<{ canvas: OffscreenCanvas; box: Edges }> {
  const camera = new Camera(false)
  try {
    const { scale } = shot
    const [x, y, ...far] = ink.map((edge, i) => (i < 2 ? Math.floor(edge) : Math.ceil(edge))) as Edges
    const all = await camera.take(design, [x, y, ...far], { ...shot, background: undefined })
    const [left, top, right, bottom] = shownBox(
      all,
      own.map((edge, i) => Math.round((edge - (i % 2 ? y : x)) * scale)) as Edges,
    )
    const canvas = new OffscreenCanvas(Math.max(1, right - left), Math.max(1, bottom - top))
    const pen = canvas.getContext('2d')!
    if (shot.background) {
      pen.fillStyle = '#fff'
      pen.fillRect(0, 0, canvas.width, canvas.height)
    }
    pen.drawImage(all, -left, -top)
    return { canvas, box: [x + left / scale, y + top / scale, x + right / scale, y + bottom / scale] }
  } finally {
    camera.close()
  }
}

// Returns the box that a node's picture shows. A frame's ends with its outline. Other pictures become larger where there
// are lines and shadows.
export function pictureBox(node: Node): Box {
  if (node.kind !== 'frame') {
    const box = boxInParent(node)
    return { ...box, w: Math.max(1, box.w), h: Math.max(1, box.h) } // a level or upright line has no area
  }
  const { x, y, w, h } = boxOf(node)
  const border = Math.ceil(strokeReach(node).out) // whole px, so that edges stay sharp
  return { x: x - border, y: y - border, w: w + 2 * border, h: h + 2 * border }
}

export async function renderNode(
  design: Design,
  id: string,
  { whole, scale = 1, time, type = 'png' }: Still = {},
): Promise<ArrayBuffer> {
  const { only, node } = alone(design, id)
  const own = edges(pictureBox(node))
  const shot = { scale, time, source: design, background: type === 'jpeg' ? white : undefined }
  if (node.kind !== 'frame' || whole) return bytesOf((await takeInk(only, own, inkInParent(node), shot)).canvas, type)
  const camera = new Camera(false)
  try {
    return await bytesOf(await camera.take(only, own, shot), type)
  } finally {
    camera.close()
  }
}

// Draws nodes as they are on the canvas, on a transparent background, and returns where the picture belongs.
export async function pictureOf(
  design: Design,
  ids: readonly string[],
  scale: number,
): Promise<{ png: ArrayBuffer; x: number; y: number; w: number; h: number }> {
  const nodes = ids.map((id, i) =>
    wayTo(design, id)
      .slice(0, -1)
      .reduceRight<Node>(
        (inner, { x, y, rotation, flip, ...parent }, depth) => ({
          id: `around-${i}-${depth}`,
          kind: 'group',
          x,
          y,
          rotation,
          flip,
          pivot: centerOf({ ...parent, x, y } as Node),
          nodes: [inner],
        }),
        { ...needed(design, id), hidden: false, mask: 'none' },
      ),
  )
  const {
    canvas,
    box: [x, y, right, bottom],
  } = await takeInk(
    { ...design, nodes },
    joinedBox(nodes.map(node => edges(boxInParent(node)))),
    joinedBox(nodes.map(inkInParent)),
    { scale, source: design },
  )
  return { png: await bytesOf(canvas, 'png'), x, y, w: right - x, h: bottom - y }
}
