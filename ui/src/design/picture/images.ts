// Prepares the pictures and repeated nodes that fill items. The program keeps few pixels for a canvas, and frees none
// until the canvas is started anew. So each is sent only as large as it is seen.
import { multiply, type Matrix, type Point } from '../../kit/picture/geometry'
import { limits, type Bitmap, type Tile } from '../../native/commands'
import { boxInParent } from '../document/boxes'
import type { Design, Node } from '../document/schema'
import { nodeOf } from '../document/tree'
import { mapBox, scaleOf } from './effects'
import { fit, type SeenPart } from './fit'
import { flatten } from './flatten'
import { inkInParent } from './ink'
import type { Edges } from './path'
import { placeImage } from './paint'
import type { Fill, Item, Part } from './records'
import { isWaiting, type StoredPicture, pictureComes, storedPicture } from './stored'

const { max_image_bytes, max_images } = limits
const max_side = 4096
const everywhere: Edges = [-1e9, -1e9, 1e9, 1e9]
const max_tile = { side: 2048, items: 10_000 }
const max_less = 8 // after that, some are left out
const unseen = 8 // how much smaller pictures outside the view are sent

export function base64(bytes: Uint8Array): string {
  if ('toBase64' in bytes) return (bytes as unknown as { toBase64(): string }).toBase64()
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return btoa(text)
}

interface Cell {
  size: Point
  start: Point // where the node lies in it
  views: Matrix[]
  items: readonly Item[]
}
const cells = new WeakMap<Node, Map<string, Cell>>()
// Returns a node together with the gap after it. If every other row or column is shifted by half, a cell holds two
// nodes.
function cellOf(node: Node, { gap = [0, 0], shift = 'none' }: Extract<Fill['paint'], { kind: 'pattern' }>): Cell {
  const key = `${gap} ${shift}`
  const known = cells.get(node) ?? new Map<string, Cell>()
  cells.set(node, known)
  let cell = known.get(key)
  if (cell) return cell
  const { x, y, w, h } = boxInParent(node)
  const [width, height] = [Math.max(1, w + gap[0]), Math.max(1, h + gap[1])]
  // Lines and shadows reach beyond the node, and would be cut off at the edge of the cell. Whole pixels stay sharp.
  const [left, top] = inkInParent(node)
  const start = [Math.min(x - left, gap[0] / 2), Math.min(y - top, gap[1] / 2)].map(by =>
    Math.max(0, Math.floor(by)),
  ) as Point
  const at = (dx: number, dy: number): Matrix => [1, 0, 0, 1, start[0] + dx - x, start[1] + dy - y]
  const more =
    shift === 'rows'
      ? [at(width / 2, height), at(-width / 2, height)]
      : shift === 'columns'
        ? [at(width, height / 2), at(width, -height / 2)]
        : []
  const flat = flatten({ format: 1, id: '', nodes: [{ ...node, mask: 'none', hidden: false }] })
  const items = flat.items
    .slice(0, max_tile.items)
    .map(item => ({ ...item, parts: item.parts.filter(part => !part.fill) }))
    .filter(item => item.parts.length || item.color[3])
  cell = {
    size: [width * (shift === 'columns' ? 2 : 1), height * (shift === 'rows' ? 2 : 1)],
    start,
    views: [at(0, 0), ...more],
    items,
  }
  if (flat.ready) known.set(key, cell)
  return cell
}

// The pictures that the program has for a canvas

interface Prepared {
  ready: boolean
  bitmaps: Bitmap[]
}
interface Wanted {
  key: string
  size: Point
  start?: Point
  pixels: Point
  make: (id: number) => Bitmap
}

export class Pictures {
  any = false // whether any item uses a picture
  private ids = new Map<string, { id: number; pixels: Point }>()
  private latest = new Map<string, { id: number; pixels: Point }>() // the latest picture for each file and node
  private next = 1
  private bytes = 0
  private less = 0 // how often all pictures were halved to fit
  private places = new Map<Fill, { id: number; size: Point; start?: Point; pixels: Point }>()
  private sent = new WeakMap<Item, string>()
  readonly close: () => void
  constructor(changed: () => void) {
    this.close = pictureComes(changed)
  }

  // Forgets all pictures when the canvas is started anew.
  private clear() {
    this.ids.clear()
    this.latest.clear()
    this.sent = new WeakMap()
    this.bytes = 0
  }

  private wanted(fill: Fill, item: Item, { scale, box }: SeenPart, design: Design): Wanted | null {
    const { paint } = fill
    const [x0, y0, x1, y1] = mapBox(item.matrix, [0, 0, ...item.size])
    const seen = x1 >= box[0] && x0 <= box[2] && y1 >= box[1] && y0 <= box[3]
    const detail = (scale * scaleOf(item.matrix)) / (seen ? 1 : unseen) / 2 ** this.less
    if (paint.kind === 'image') {
      const picture = storedPicture(paint.asset)
      if (!picture) return null
      const [a] = placeImage(fill, picture.size, picture.size)
      // Halves the picture as long as it is still large enough for its place. Drawings can also be doubled.
      const steps = Math.max(
        picture.drawing ? -Infinity : 0,
        Math.floor(Math.log2(1 / Math.max(a * detail, 1e-6)) + 0.01),
        Math.ceil(Math.log2(Math.max(...picture.size) / max_side)),
      )
      const pixels = picture.size.map(side => Math.max(1, Math.round(side / 2 ** steps))) as Point
      return {
        key: `${paint.asset} ${pixels}`,
        size: picture.size,
        pixels,
        make: id => ({ id, width: pixels[0], height: pixels[1], data: this.pixelsOf(picture, pixels) }),
      }
    }
    const node = nodeOf(design, paint.node)
    if (!node) return null
    const { size, start, views, items } = cellOf(node, paint)
    if (!items.length) return null
    const by = Math.min(
      2 ** Math.ceil(Math.log2(Math.max(detail * (paint.zoom ?? 1), 1e-3))),
      max_tile.side / Math.max(...size),
    )
    const pixels = size.map(side => Math.max(1, Math.round(side * by))) as Point
    const [sx, sy] = [pixels[0] / size[0], pixels[1] / size[1]]
    const placed = views.map(([, , , , x, y]): Matrix => [sx, 0, 0, sy, x * sx, y * sy])
    return {
      key: `${numberOf(items)} ${pixels}`,
      size,
      start,
      pixels,
      make: id => ({
        id,
        width: pixels[0],
        height: pixels[1],
        tile: { items: fit(items, { scale: by, box: everywhere }) as unknown as Tile['items'], views: placed },
      }),
    }
  }

  // Shrinks in steps, because the web view skips pixels when it shrinks a picture to less than half.
  private pixelsOf({ image, size }: StoredPicture, pixels: Point): string {
    const steps = [pixels]
    for (let [w, h] = pixels; w * 2.2 < size[0]; steps.unshift([w, h])) [w, h] = [w * 2, h * 2]
    let pen: OffscreenCanvasRenderingContext2D | undefined
    for (const [w, h] of steps) {
      const smaller = new OffscreenCanvas(w, h).getContext('2d')!
      smaller.drawImage(pen?.canvas ?? image, 0, 0, w, h)
      pen = smaller
    }
    return base64(new Uint8Array(pen!.getImageData(0, 0, ...pixels).data.buffer))
  }

  // Finds the pictures that the items need. If the result has `anew`, everything must be sent again.
  prepare(
    items: readonly Item[],
    sight: SeenPart,
    design: Design,
    begins: boolean,
    moving: boolean,
  ): Prepared & { anew: boolean } {
    if (begins) this.clear()
    const filled = items.filter(item => item.parts.some(part => part.fill))
    this.any = filled.length > 0
    for (let anew = false; ; anew = true) {
      this.places.clear()
      const prepared = this.place(filled, sight, design, moving)
      if (prepared) return { ...prepared, anew }
      this.less = anew || begins ? this.less + 1 : 0
      this.clear()
    }
  }

  // Returns null if there isn't room for all.
  private place(items: readonly Item[], sight: SeenPart, design: Design, moving: boolean): Prepared | null {
    const makes: (() => Bitmap)[] = []
    let ready = true
    for (const item of items)
      for (const { fill } of item.parts) {
        if (!fill) continue
        const wanted = this.wanted(fill, item, sight, design)
        if (!wanted) {
          ready &&= fill.paint.kind !== 'image' || !isWaiting(fill.paint.asset)
          continue
        }
        const source = fill.paint.kind === 'image' ? fill.paint.asset : fill.paint.node
        // While the user zooms, an existing picture is good enough.
        let known = (moving ? this.latest.get(source) : undefined) ?? this.ids.get(wanted.key)
        if (!known) {
          const bytes = this.bytes + wanted.pixels[0] * wanted.pixels[1] * 4
          if (bytes > max_image_bytes || this.ids.size >= max_images) {
            if (this.less < max_less) return null
            continue
          }
          const id = this.next++
          this.bytes = bytes
          this.ids.set(wanted.key, (known = { id, pixels: wanted.pixels }))
          makes.push(() => wanted.make(id))
        }
        this.latest.set(source, known)
        this.places.set(fill, { id: known.id, size: wanted.size, start: wanted.start, pixels: known.pixels })
      }
    return { ready, bitmaps: makes.map(make => make()) }
  }

  // Tells whether the item was sent with other pictures than it needs.
  differs(item: Item): boolean {
    return item.parts.some(part => part.fill) && this.sent.get(item) !== this.idsOf(item)
  }
  private idsOf = (item: Item) => item.parts.map(({ fill }) => (fill && this.places.get(fill)?.id) ?? '').join()

  // Returns the item in the form that the program reads.
  sendable(item: Item): unknown {
    if (!item.parts.some(part => part.fill)) return item
    this.sent.set(item, this.idsOf(item))
    const parts = item.parts.flatMap(({ fill, ...part }: Part) => {
      const place = fill && this.places.get(fill)
      if (!fill) return [part]
      if (!place) return []
      const { id, size, start = [0, 0], pixels } = place
      const repeat = fill.paint.kind === 'pattern' || fill.paint.fit === 'tile'
      const back: Matrix = [1, 0, 0, 1, (-start[0] * pixels[0]) / size[0], (-start[1] * pixels[1]) / size[1]]
      const matrix = multiply(placeImage(fill, size, pixels), back)
      return [{ ...part, pattern: { id, matrix, repeat, opacity: fill.opacity } }]
    })
    return { ...item, parts, ...(!parts.length && { color: [0, 0, 0, 0] }) }
  }
}

const numbers = new WeakMap<object, number>()
let last_number = 0
// Numbers contents, since they have no name by which to tell them apart.
function numberOf(content: object): number {
  let number = numbers.get(content)
  if (!number) numbers.set(content, (number = ++last_number))
  return number
}
