// The elements that show a clip:
//   outer   as large as the canvas: order, transitions, and the depth effect of cameras
//   box     the clip's own size, position and look
//   root    in a shadow tree of its own; modules build their elements in it
import type * as THREE from 'three'
import type { Clip, Look, MediaParams, Transform } from '../../timeline/scene/scene'
import type { ValueSet } from './curves'
import type { CutLook } from './cut'
import type { MediaPicture } from './media'
import type { Host, Played } from './played'
import type { Problem } from './protocol'
import { boxOf, type Size } from './transform'

export interface Layer {
  clip: Clip
  outer: HTMLElement
  box: HTMLElement
  holder: HTMLElement // of the shadow tree
  root: HTMLElement
  width: number // of `box`, before scaling
  height: number
  host?: Host
  space?: HTMLCanvasElement
  media?: MediaPicture
  played?: Played // missing if the module failed, or for media
  values: ValueSet
  told?: Record<string, unknown>
  problem?: Problem // if set, the module isn't run again
  shown: number // the number of the last picture that included it
}

export const threeOf = ({ host }: Layer): THREE.Scene | undefined =>
  host?.threeScene.children.length ? host.threeScene : undefined

const sheet = new CSSStyleSheet()
sheet.replaceSync(`:host { display: block; position: absolute; inset: 0 }
  .layer { position: absolute; inset: 0 }
  .space { position: absolute; inset: 0; width: 100%; height: 100% }`)

const make = (style: string) => {
  const made = document.createElement('div')
  made.style.cssText = style
  return made
}

export function openLayer(
  clip: Clip,
  scene: Size,
  values: ValueSet = { still: {}, moving: [] },
  ratio?: number,
): Layer {
  const outer = make('position: absolute; inset: 0; pointer-events: none; display: none'),
    box = make('position: absolute'),
    holder = document.createElement('div'),
    root = document.createElement('div')
  const tree = holder.attachShadow({ mode: 'open' })
  tree.adoptedStyleSheets = [sheet]
  root.className = 'layer'
  tree.append(root)
  box.append(holder)
  outer.append(box)
  const layer: Layer = { clip, outer, box, holder, root, width: 0, height: 0, values, shown: 0 }
  sizeBox(layer, scene, ratio)
  return layer
}
// Modules build for this size, so it only changes for films and pictures. `ratio` is theirs.
export function sizeBox(layer: Layer, scene: Size, ratio?: number) {
  const { width, height } = boxOf(layer.clip, scene, ratio)
  Object.assign(layer, { width, height })
  Object.assign(layer.box.style, {
    width: `${width}px`,
    height: `${height}px`,
    left: `${(scene.width - width) / 2}px`,
    top: `${(scene.height - height) / 2}px`,
  })
}

export function closeLayer({ played, outer, host }: Layer) {
  try {
    played?.dispose()
  } catch {
    // The module is removed in any case.
  }
  host?.threeScene.clear()
  outer.remove()
}

// ---- Position and look

const share = (value = 0) => Math.min(100, Math.max(0, value))

// Returns how much of the box is empty above and beside a film or photo that is seen whole, in per cent.
function emptyIn({ clip, media, width, height }: Layer): [above: number, beside: number] {
  const { fit, paper } = (clip.params ?? {}) as MediaParams,
    ratio = media?.media.ratio
  if (!ratio || fit === 'cover' || paper) return [0, 0]
  return [50 * Math.max(0, 1 - width / ratio / height), 50 * Math.max(0, 1 - (height * ratio) / width)]
}

function filters({ brightness = 1, contrast = 1, saturate = 1, hue = 0 }: Partial<Look>, blur: string): string {
  const parts = [
    brightness !== 1 && `brightness(${brightness})`,
    contrast !== 1 && `contrast(${contrast})`,
    saturate !== 1 && `saturate(${saturate})`,
    hue && `hue-rotate(${hue}deg)`,
    blur,
  ]
  return parts.filter(Boolean).join(' ')
}

export function place(layer: Layer, at: Transform, fade: number) {
  const { box, clip } = layer,
    { style } = box
  style.transform = `translate(${at.x}px, ${at.y}px) rotate(${at.rotation}deg) scale(${at.scaleX}, ${at.scaleY})`
  style.transformOrigin = `${at.anchorX * 100}% ${at.anchorY * 100}%`
  style.opacity = `${at.opacity * fade}`
  const look = clip.look ?? {},
    { cropL, cropT, cropR, cropB, radius = 0, blur = 0 } = look
  // Web views draw turned pictures with stepped edges, but smooth those of a clip path.
  const isTurned = clip.kind === 'media' && at.rotation % 90 !== 0,
    [above, beside] = radius || isTurned ? emptyIn(layer) : [0, 0], // the corners are those of the picture
    cropped = [cropT, cropR, cropB, cropL].map((part, at) => Math.max(share(part), at % 2 ? beside : above)),
    isCut = radius || isTurned || cropped.some(Boolean) || (blur > 0 && clip.kind === 'media'),
    edge = 0.7 / Math.max(0.1, Math.abs(at.scaleX)), // most of a pixel of the scene
    insets = cropped.map(part => (isTurned ? `calc(${part}% + ${edge}px)` : `${part}%`))
  style.clipPath = isCut ? `inset(${insets.join(' ')} round ${radius}px)` : ''
}

// A plain blur would make the edges of the clip's box transparent, which are those of the frame if it fills that. Elsewhere, what
// a module draws has to fade out, instead of ending at them.
function keepsEdges({ clip: { kind, transform }, width, height }: Pick<Layer, 'clip' | 'width' | 'height'>): boolean {
  const { widthPct = 100, heightPct = 100, scaleX = 1, scaleY = 1, x = 0, y = 0 } = transform ?? {},
    fills = (side: number, part: number, scale: number, off: number) =>
      side * Math.abs(scale) - 2 * Math.abs(off) >= (100 * side) / part - 1
  return kind === 'media' || (fills(width, widthPct, scaleX, x) && fills(height, heightPct, scaleY, y))
}
const blurOf = (blur: number, isWide: boolean) => (blur > 0 ? (isWide ? blurWithin(blur) : `blur(${blur}px)`) : '')

const enough = 8 // pixels that a blur needs to look smooth

// Filters the clip's picture, also for a transition. Web views compute a filter for all pixels that its element has in the
// layout. So a film or photo is laid out only as large as it appears, which `appears` tells, or even smaller if it is blurred,
// and enlarged after the filter.
export function tint(
  { outer, box, holder, clip, media, ...layer }: Layer,
  { filter = '', blur = 0 }: CutLook = {},
  appears = 1,
) {
  const { look = {} } = clip,
    most = Math.max(blur, look.blur ?? 0),
    scale = media ? Math.min(appears, 0.5 ** Math.floor(Math.log2(Math.max(1, most / enough)))) : 1,
    cut = `${filter} ${blurOf(blur * scale, true)}`.trim(),
    own = filters(look, blurOf((look.blur ?? 0) * scale, keepsEdges({ clip, ...layer }))),
    isSmall = scale < 1 && !!(own || cut),
    // In whole pixels: a blur would spread an edge that is only partly covered.
    [width, height] = [layer.width, layer.height].map(side => Math.max(1, Math.round(side * scale))) as [
      number,
      number,
    ],
    // Web views sometimes leave the last row sharp, so it is moved out of the box.
    row = most > 0 ? 1.5 / height : 0
  outer.style.filter = isSmall ? '' : cut
  box.style.filter = isSmall ? '' : own
  if (isSmall && most > 0) box.style.clipPath ||= 'inset(0)'
  holder.style.cssText = isSmall
    ? `width: ${width}px; height: ${height}px; transform-origin: 0 0; transform: scale(${layer.width / width}, ${(layer.height / height) * (1 + row)}); filter: ${own} ${cut}`
    : ''
}

// `depth` is the transform that a camera adds for this layer.
export function lie({ outer }: Layer, height: number, depth: string, blend: string, look: CutLook = {}) {
  const { style } = outer,
    { opacity = 1, transform = '', clip: shape = '' } = look
  style.zIndex = `${height}`
  style.opacity = `${opacity}`
  style.transform = `${depth} ${transform}`.trim()
  style.clipPath = shape
  style.mixBlendMode = blend
}

const space = 'http://www.w3.org/2000/svg'
const svg = (name: string, attributes: Record<string, string | number>, ...children: Element[]) => {
  const made = document.createElementNS(space, name)
  for (const [key, value] of Object.entries(attributes)) made.setAttribute(key, `${value}`)
  made.append(...children)
  return made
}
const shelf = svg('svg', { width: 0, height: 0, style: 'position: absolute' })
const maxFilters = 100
const filtersById = new Map<string, Element>() // the most recently used are last. Each picture needs only a few

// Returns a blur that repeats the pixels at the edges. The sizes are in pixels. Neither may be 0, or web views leave out the last
// row. Each strength has its own filter, since browsers may not notice changes within a filter.
export function blurWithin(x: number, y = x): string {
  const [across, down] = [x, y].map(size => Math.round(Math.max(size, 0.5) * 10) / 10),
    id = `blur${across}-${down}`.replaceAll('.', '-')
  if (!shelf.isConnected) document.body.append(shelf)
  let made = filtersById.get(id)
  if (!made) {
    const region = { id, x: 0, y: 0, width: 1, height: 1, 'color-interpolation-filters': 'sRGB' }
    made = svg('filter', region, svg('feGaussianBlur', { stdDeviation: `${across} ${down}`, edgeMode: 'duplicate' }))
    shelf.append(made)
  }
  filtersById.delete(id)
  filtersById.set(id, made)
  if (filtersById.size > maxFilters) {
    const [oldest, unused] = filtersById.entries().next().value!
    filtersById.delete(oldest)
    unused.remove()
  }
  return `url(#${id})`
}
