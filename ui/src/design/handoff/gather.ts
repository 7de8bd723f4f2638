// Gathers what sent layers need: fonts, stored pictures, and pictures of nodes that can't be sent otherwise. Each
// becomes a file of the film. Its name includes a hash of its content, so nothing is overwritten.
import { bytesOf } from '../../kit/exports/picture'
import type { Point } from '../../kit/picture/geometry'
import type { Project } from '../../film/document/document'
import { asCommand, type Command } from '../../film/document/command'
import { call } from '../../native/native'
import { boxInParent, boxOnCanvas } from '../document/boxes'
import { childrenOf, titleOf, type Design, type Node, type Paint, type TextStyle } from '../document/schema'
import { nodeOf, nodesIn, wayTo } from '../document/tree'
import { Camera, pictureOf } from '../export/encode'
import { nameOf } from '../files'
import { imageUrl, openPicture } from '../picture/stored'
import { fonts, type Source } from '../text/fonts'
import { layOut } from '../text/layout'
import { picturedIn, type Picture, type Reason } from './convert'
import type { PictureOf } from './parts'

export type File =
  { path: string; bytes: ArrayBuffer } | ({ path: string } & Source) | { path: string; designAsset: string }
export interface Gathered {
  files: File[]
  commands: Command[] // commands that register them in the film
  change: { key: string; title: string }[] // nodes whose pictures in the film change
  pictures: Map<string, Picture>
  reasons: Map<string, Reason>
  pictureOf: PictureOf
  familyOf: (style: TextStyle) => string
}

const hashOf = async (bytes: ArrayBuffer) =>
  Array.from(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)), byte =>
    byte.toString(16).padStart(2, '0'),
  ).join('')

// Pictures

const pathOf = (node: Node, hash: string, end: string) => `assets/${nameOf(titleOf(node))}-${hash.slice(0, 16)}.${end}`
const contentIn = (path: string) => path.slice(path.lastIndexOf('-'))

class Media {
  files: File[] = []
  commands: Command[] = []
  change: Gathered['change'] = []
  constructor(private film: Project) {}
  // The film shows the new picture wherever it uses the same ID.
  put(id: string, node: Node, file: File) {
    const known = this.film.media?.find(media => media.id === id)
    if (known && contentIn(known.path) === contentIn(file.path)) return
    this.files.push(file)
    if (known) this.change.push({ key: node.id, title: titleOf(node) })
    this.commands.push(
      known
        ? { op: 'set_media_path', media: id, path: file.path }
        : { op: 'add_media', id, kind: 'image', path: file.path },
    )
  }
  async putPicture(id: string, node: Node, bytes: ArrayBuffer) {
    this.put(id, node, { path: pathOf(node, await hashOf(bytes), 'png'), bytes })
  }
}

const max_side = 4096
// Uses twice the resolution, so that the film can enlarge the picture.
const scaleFor = ({ w, h }: { w: number; h: number }) => Math.min(2, max_side / Math.max(w, h, 1))

// Keeps everything below a node, because glass needs it.
function upTo(design: Design, id: string): Design {
  const cut = (nodes: readonly Node[], [next, ...rest]: readonly Node[]): Node[] => {
    const at = nodes.findIndex(node => node.id === next?.id)
    return [...nodes.slice(0, at), rest.length ? ({ ...next!, nodes: cut(childrenOf(next!), rest) } as Node) : next!]
  }
  return { ...design, nodes: cut(childrenOf(design), wayTo(design, id)) }
}
async function takeBelow(design: Design, id: string) {
  const { x, y, w, h } = boxOnCanvas(design, id)
  const camera = new Camera(false)
  try {
    return {
      png: await bytesOf(
        await camera.take(upTo(design, id), [x, y, x + w, y + h], { scale: scaleFor({ w, h }) }),
        'png',
      ),
      x,
      y,
      w,
      h,
    }
  } finally {
    camera.close()
  }
}
async function pictureNode(design: Design, id: string, reason: Reason, media: Media): Promise<Picture> {
  const { png, ...box } =
    reason === 'glass' ? await takeBelow(design, id) : await pictureOf(design, [id], scaleFor(boxOnCanvas(design, id)))
  const name = `design-${design.id.slice(0, 8)}-${id}`.slice(0, 64)
  await media.putPicture(name, nodeOf(design, id)!, png)
  const bitmap = await createImageBitmap(new Blob([png]))
  const pixels: Point = [bitmap.width, bitmap.height]
  bitmap.close()
  return { media: name, ...box, pixels }
}

// Draws a repeated node together with the gap after it. If every other row or column is shifted by half, a cell holds
// two nodes.
async function pictureCell(
  design: Design,
  { node: id, gap = [0, 0], shift = 'none' }: Extract<Paint, { kind: 'pattern' }>,
  media: Media,
) {
  const node = nodeOf(design, id)
  if (!node) return null
  const { png, x, y } = await pictureOf({ ...design, nodes: [{ ...node, rotation: 0, flip: 'none' }] }, [id], 1)
  const box = boxInParent(node)
  const [w, h] = [Math.max(1, Math.round(box.w + gap[0])), Math.max(1, Math.round(box.h + gap[1]))]
  const size: Point = [w * (shift === 'columns' ? 2 : 1), h * (shift === 'rows' ? 2 : 1)]
  const canvas = new OffscreenCanvas(...size)
  const pen = canvas.getContext('2d')!
  const bitmap = await createImageBitmap(new Blob([png]))
  const places = [
    [0, 0],
    ...(shift === 'rows'
      ? [
          [w / 2, h],
          [-w / 2, h],
        ]
      : shift === 'columns'
        ? [
            [w, h / 2],
            [w, -h / 2],
          ]
        : []),
  ]
  for (const [dx, dy] of places) pen.drawImage(bitmap, x - box.x + dx!, y - box.y + dy!)
  bitmap.close()
  const name = `design-${design.id.slice(0, 8)}-${id}-cell`.slice(0, 64)
  await media.putPicture(name, node, await bytesOf(canvas, 'png'))
  return { media: name, size }
}

const kinds: [string, number, number[]][] = [
  ['png', 0, [0x89, 0x50, 0x4e, 0x47]],
  ['jpg', 0, [0xff, 0xd8, 0xff]],
  ['webp', 8, [0x57, 0x45, 0x42, 0x50]],
  ['bmp', 0, [0x42, 0x4d]],
]
const drawing_side = 2048
async function storedPicture(hash: string, node: Node, media: Media) {
  const { image, size, drawing } = await openPicture(await imageUrl(hash))
  const name = `design-${hash.slice(0, 16)}`
  const bytes = new Uint8Array(await (await fetch(image.src)).arrayBuffer())
  const kind = kinds.find(([, at, magic]) => magic.every((byte, i) => bytes[at + i] === byte))
  if (kind) media.put(name, node, { path: pathOf(node, hash, kind[0]), designAsset: hash })
  // Here, films read neither SVG drawings nor animated pictures. Drawings get enough pixels to be enlarged.
  const by = drawing ? drawing_side / Math.max(...size) : 1
  const pixels = size.map(side => Math.max(1, Math.round(side * by))) as Point
  if (!kind) {
    const canvas = new OffscreenCanvas(...pixels)
    canvas.getContext('2d')!.drawImage(image, 0, 0, ...pixels)
    await media.putPicture(name, node, await bytesOf(canvas, 'png'))
  }
  return { media: name, size, pixels }
}

// Fonts

interface Planned {
  key: string
  alias: string
  path: string
  add: boolean
  error?: { message: string }
}
const wishOf = (style: TextStyle) => ({
  family: style['font.family'] ?? 'Pretendard',
  face: style['font.face'] ?? '',
  weight: style['font.weight'] ?? 400,
  italic: style['font.italic'] ?? false,
})
const sourceOf = (style: TextStyle): Source | null => fonts.sourceOf(wishOf(style)) ?? fonts.sourceOf(wishOf({}))

async function planFonts(nodes: readonly Node[], baseRevision: number) {
  const sources = new Map<string, Source>()
  const add = (source: Source | null) => source && sources.set(JSON.stringify(source), source)
  const texts = nodes.filter(node => node.kind === 'text')
  for (const { style = {}, ranges = [] } of texts)
    for (const own of [style, ...ranges.map(range => ({ ...style, ...range.style }))]) add(sourceOf(own))
  // Letters missing from their font are drawn in another one. Films do the same if they have that font.
  for (const text of texts)
    for (const face of new Set(layOut(text).glyphs.map(glyph => glyph.font.face))) add(fonts.sourceOfFace(face))
  if (!sources.size) return []
  const { fonts: planned } = (await call('design_stage_font_plan', {
    baseRevision,
    fonts: [...sources].map(([key, source]) => ({ key, ...source, style: fonts.styleOf(source) })),
  })) as { fonts: Planned[] }
  const failed = planned.find(font => font.error)
  if (failed) throw new Error(failed.error!.message)
  return planned
}

// Letters can only be sent as outlines, or appear one by one, once their fonts are loaded.
const longest_wait = 20_000
async function fontsFor(texts: readonly Node[]) {
  const until = Date.now() + longest_wait
  while (texts.some(node => node.kind === 'text' && !layOut(node).ready)) {
    if (Date.now() > until) throw new Error('글꼴을 읽지 못했습니다. 글꼴을 바꾸거나 다시 보내세요.')
    let stop = () => {}
    await new Promise<void>(done => {
      stop = fonts.changed(done)
      setTimeout(done, 500)
    })
    stop()
  }
}

export async function gather(
  design: Design,
  film: Project,
  revision: number,
  ids: readonly string[],
  asked: readonly string[],
): Promise<Gathered> {
  await fontsFor(ids.flatMap(id => [nodeOf(design, id)!, ...nodesIn(nodeOf(design, id)!)]))
  const reasons = picturedIn(design, ids, asked)
  const media = new Media(film)
  const pictures = new Map<string, Picture>()
  for (const [id, reason] of reasons) pictures.set(id, await pictureNode(design, id, reason, media))

  const sent: Node[] = []
  const collect = (node: Node) => {
    if (reasons.has(node.id)) return
    sent.push(node)
    childrenOf(node).forEach(collect)
  }
  ids.forEach(id => collect(nodeOf(design, id)!))
  const found = new Map<string, ReturnType<PictureOf>>()
  const keyOf = (paint: Parameters<PictureOf>[0]) =>
    paint.kind === 'image' ? paint.asset : JSON.stringify([paint.node, paint.gap, paint.shift])
  for (const node of sent)
    for (const paint of node.kind === 'group' ? [] : [...(node.fills ?? []), ...(node.strokes ?? [])]) {
      if (paint.off || (paint.kind !== 'image' && paint.kind !== 'pattern') || found.has(keyOf(paint))) continue
      found.set(
        keyOf(paint),
        paint.kind === 'image'
          ? await storedPicture(paint.asset, node, media)
          : await pictureCell(design, paint, media),
      )
    }

  const planned = await planFonts(sent, revision)
  const added = planned.filter(font => font.add)
  return {
    files: [...media.files, ...added.map(({ key, path }) => ({ path, ...(JSON.parse(key) as Source) }))],
    commands: [
      ...media.commands,
      ...added.map(({ alias, path }) => asCommand({ op: 'add_font', family: alias, path })),
    ],
    change: media.change,
    pictures,
    reasons,
    pictureOf: paint => found.get(keyOf(paint)) ?? null,
    familyOf: style => planned.find(font => font.key === JSON.stringify(sourceOf(style)))?.alias ?? '',
  }
}
