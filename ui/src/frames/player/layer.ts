// One clip's place in the picture:
//   outer   the whole canvas: what lies above what, transitions, cameras' depth
//   box     the clip's own size, place and look
//   root    the top of a tree of its own; module code builds in it
import type * as THREE from 'three'
import type { Clip, Look, Scene, Transform } from '../../timeline/scene/scene'
import type { ValueSet } from './curves'
import type { Cut } from './order'
import { leavingIsAbove, lookOf } from './cut'
import type { Host, Played } from './host'
import type { StillPicture } from './media'
import type { Problem } from './protocol'

export interface Layer {
  clip: Clip
  outer: HTMLElement
  box: HTMLElement
  root: HTMLElement
  width: number // of its box, before any scale
  height: number
  host?: Host
  space?: HTMLCanvasElement
  media?: StillPicture
  played?: Played // none: it failed, or shows media
  values: ValueSet
  told?: Record<string, unknown>
  problem?: Problem // it isn't asked again
  shown: number // when, counted in pictures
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

type Size = Pick<Scene, 'width' | 'height'>
export function openLayer(clip: Clip, scene: Size, values: ValueSet = { still: {}, moving: [] }): Layer {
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
  const layer = { clip, outer, box, root, width: 0, height: 0, values, shown: 0 }
  giveTo(layer, clip, scene)
  return layer
}

// A film's layer shows one clip after the other. What a module has built is made for its size.
export function giveTo(layer: Layer, clip: Clip, scene: Size) {
  const { widthPct = 100, heightPct = 100 } = clip.transform ?? {},
    width = (scene.width * widthPct) / 100,
    height = (scene.height * heightPct) / 100
  layer.clip = clip
  if (layer.width === width && layer.height === height) return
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
    // It is gone all the same.
  }
  host?.threeScene.clear()
  outer.remove()
}

// ---- How it lies and looks

const share = (value = 0) => Math.min(100, Math.max(0, value))

function filters({ brightness = 1, contrast = 1, saturate = 1, hue = 0, blur = 0 }: Partial<Look>): string {
  const parts = [
    brightness !== 1 && `brightness(${brightness})`,
    contrast !== 1 && `contrast(${contrast})`,
    saturate !== 1 && `saturate(${saturate})`,
    hue && `hue-rotate(${hue}deg)`,
    blur > 0 && `blur(${blur}px)`,
  ]
  return parts.filter(Boolean).join(' ')
}

export function place({ box, clip }: Layer, at: Transform, fade: number) {
  const { style } = box
  style.transform = `translate(${at.x}px, ${at.y}px) rotate(${at.rotation}deg) scale(${at.scaleX}, ${at.scaleY})`
  style.transformOrigin = `${at.anchorX * 100}% ${at.anchorY * 100}%`
  style.opacity = `${at.opacity * fade}`
  const look = clip.look ?? {},
    { cropL, cropT, cropR, cropB, radius = 0 } = look
  const ground = clip.params?.ground === true ? look.blur : 0
  style.filter = ground ? `${filters({ ...look, blur: 0 })} ${groundFilter(ground)}` : filters(look)
  const cropped = [cropT, cropR, cropB, cropL].map(share)
  style.clipPath =
    radius || cropped.some(Boolean) ? `inset(${cropped.map(part => `${part}%`).join(' ')} round ${radius}px)` : ''
}

// 0 to 1, by the clip's own fades.
export function fadeAt({ start_frame, end_frame, fade_in = 0, fade_out = 0 }: Clip, frame: number): number {
  const part = (frames: number, length: number) => (length > 0 ? Math.min(1, Math.max(0, frames / length)) : 1)
  return Math.min(part(frame - start_frame + 0.5, fade_in), part(end_frame - frame - 0.5, fade_out))
}

// `depth` is what a camera adds.
export function lie({ outer, clip }: Layer, height: number, cut: Cut | undefined, depth: string, unit: number) {
  const { style } = outer,
    look = cut ? lookOf(cut, unit, clip.kind === 'media') : {},
    { opacity = 1, transform = '', clip: shape = '', filter = '', toward } = look
  style.zIndex = `${height + (cut && leavingIsAbove(cut) && !cut.arrives ? 200 : 0)}`
  style.opacity = `${opacity}`
  style.transform = `${depth} ${transform}`.trim()
  style.clipPath = shape
  style.filter = toward ? towardFilter(...toward) : filter
  style.mixBlendMode = clip.transform?.blendMode ?? 'normal'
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
const filtersById = new Map<string, Element>() // those that were used last at the end: one picture needs but a few

// Each strength has a filter of its own: browsers may go on using one whose parts have changed.
function filter(name: string, make: () => Element | Element[]): string {
  const id = name.replaceAll('.', '-')
  if (!shelf.isConnected) document.body.append(shelf)
  let made = filtersById.get(id)
  if (!made) {
    const region = { x: '-20%', y: '-20%', width: '140%', height: '140%' }
    made = svg('filter', { id, ...region, 'color-interpolation-filters': 'sRGB' }, ...[make()].flat())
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
const rounded = (value: number, steps: number) => Math.round(value * steps) / steps

function towardFilter(color: 0 | 1, given: number): string {
  const part = rounded(given, 1000),
    line = { type: 'linear', slope: 1 - part, intercept: color * part }
  return filter(`toward${color}-${part}`, () =>
    svg('feComponentTransfer', {}, ...['R', 'G', 'B'].map(name => svg(`feFunc${name}`, line))),
  )
}
// Pixels in each direction.
export function smearFilter(...given: [x: number, y: number]): string {
  const strength = given.map(size => rounded(size, 10)).join(' ')
  return filter(`smear${strength.replace(' ', '-')}`, () => svg('feGaussianBlur', { stdDeviation: strength }))
}
// The blurred ground of a film reaches the picture's edges. There a plain blur lets shine through what lies behind it.
const groundFilter = (blur: number) =>
  filter(`ground${rounded(blur, 10)}`, () => [
    svg('feGaussianBlur', { stdDeviation: blur }),
    svg('feComponentTransfer', {}, svg('feFuncA', { type: 'linear', slope: 0, intercept: 1 })),
  ])
