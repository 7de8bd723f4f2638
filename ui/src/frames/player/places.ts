// Finds the position of clips and their elements in the picture, and what is under a point.
//
// Elements are measured while all transforms around them are switched off. A single projection then adds these transforms.
import * as THREE from 'three'
import { findPart, idOf, type Part } from './parts'
import { threeOf, type Layer } from './layer'
import type { Area } from './media'
import type { Box, Pick, Point, Spot } from './protocol'

interface Painted {
  element: Element
  area: Area
}

const maxPainted = 2000
const shapes = 'img, canvas, svg *, hr'

// Returns the box and all elements around it, except for the body.
function around(box: HTMLElement): HTMLElement[] {
  const chain = []
  for (let at: HTMLElement | null = box; at && at !== document.body; at = at.parentElement) chain.push(at)
  return chain
}

function still<T>(layer: Layer, measure: () => T): T {
  const chain = around(layer.box),
    moves = chain.map(({ style }) => style.transform)
  for (const { style } of chain) style.transform = 'none'
  try {
    return measure()
  } finally {
    chain.forEach(({ style }, at) => (style.transform = moves[at]!))
  }
}

// Returns the projection from the layer's own pixels to those of the scene, as rows for x, y and the divisor.
function projection(layer: Layer): number[][] {
  const whole = new DOMMatrix()
  for (const element of around(layer.box).slice(0, -1).reverse()) {
    const { transform, transformOrigin } = getComputedStyle(element),
      [x = 0, y = 0] = transformOrigin.split(' ').map(parseFloat)
    whole.translateSelf(element.offsetLeft + x, element.offsetTop + y)
    if (transform !== 'none') whole.multiplySelf(new DOMMatrix(transform))
    whole.translateSelf(-x, -y)
  }
  return [
    [whole.m11, whole.m21, whole.m41],
    [whole.m12, whole.m22, whole.m42],
    [whole.m14, whole.m24, whole.m44],
  ]
}
const project = (rows: number[][], [x, y]: Point): Point => {
  const [a, b, c] = rows.map(([p, q, r]) => p! * x + q! * y + r!) as [number, number, number]
  return [a / c, b / c]
}
function inverse(rows: number[][]): number[][] {
  const [a, b, c, d, e, f, g, h, i] = rows.flat() as [
    number,
    number,
    number,
    number,
    number,
    number,
    number,
    number,
    number,
  ]
  return [
    [e * i - f * h, c * h - b * i, b * f - c * e],
    [f * g - d * i, a * i - c * g, c * d - a * f],
    [d * h - e * g, b * g - a * h, a * e - b * d],
  ]
}

const paints = (element: Element) => {
  if (element.matches(shapes)) return !element.matches('g, defs, defs *, clipPath *, mask *')
  const { backgroundColor, backgroundImage, borderTopWidth, borderTopStyle, boxShadow } = getComputedStyle(element)
  return (
    !/^(rgba\(0, 0, 0, 0\)|transparent)$/.test(backgroundColor) ||
    backgroundImage !== 'none' ||
    (borderTopStyle !== 'none' && parseFloat(borderTopWidth) > 0) ||
    boxShadow !== 'none'
  )
}

// Returns the visible elements, roughly in the order in which they are painted. Call it while transforms are switched off.
function painted(layer: Layer, within: Element = layer.root): Painted[] {
  const found: Painted[] = [],
    from = layer.box.getBoundingClientRect(),
    range = document.createRange()
  const add = (element: Element, rects: Iterable<DOMRect>) => {
    for (const { left, top, right, bottom } of rects)
      if (right > left && bottom > top)
        found.push({
          element,
          area: { left: left - from.left, top: top - from.top, right: right - from.left, bottom: bottom - from.top },
        })
  }
  const look = (element: Element) => {
    if (found.length > maxPainted || /^(style|defs)$/i.test(element.tagName)) return
    const { visibility, display, opacity } = getComputedStyle(element)
    if (display === 'none' || opacity === '0') return
    if (visibility === 'visible' && element !== layer.root && paints(element))
      add(element, [element.getBoundingClientRect()])
    for (const child of element.childNodes) {
      if (child instanceof Element) look(child)
      else if (child.nodeType === Node.TEXT_NODE && child.nodeValue!.trim() && visibility === 'visible') {
        range.selectNodeContents(child)
        add(element, range.getClientRects())
      }
    }
  }
  look(within)
  return found
}

const union = (areas: Area[]): Area | undefined =>
  areas.length
    ? {
        left: Math.min(...areas.map(area => area.left)),
        top: Math.min(...areas.map(area => area.top)),
        right: Math.max(...areas.map(area => area.right)),
        bottom: Math.max(...areas.map(area => area.bottom)),
      }
    : undefined

// Returns the area of an object in space as seen by the clip's camera.
function areaInSpace({ host, width, height }: Layer, part: THREE.Object3D): Area | undefined {
  const bounds = new THREE.Box3().setFromObject(part)
  if (bounds.isEmpty()) return undefined
  const points: Area[] = []
  for (let corner = 0; corner < 8; corner++) {
    const at = new THREE.Vector3(
      ...(['x', 'y', 'z'] as const).map((axis, bit) => bounds[(corner >> bit) & 1 ? 'max' : 'min'][axis]),
    )
    const { x, y } = at.project(host!.camera),
      [left, top] = [((x + 1) / 2) * width, ((1 - y) / 2) * height]
    points.push({ left, top, right: left, bottom: top })
  }
  const { left, top, right, bottom } = union(points)!
  return {
    left: Math.max(0, left),
    top: Math.max(0, top),
    right: Math.min(width, right),
    bottom: Math.min(height, bottom),
  }
}

function areaOf(layer: Layer, element?: string): Area | undefined {
  const { width, height } = layer,
    whole = { left: 0, top: 0, right: width, bottom: height }
  if (layer.media) return layer.media.areaIn(width, height)
  const part = element ? findPart(layer, element) : layer.root
  if (!part) return undefined
  if (part instanceof THREE.Object3D) return areaInSpace(layer, part)
  const areas = still(layer, () => painted(layer, part).map(({ area }) => area)),
    space = !element && threeOf(layer)
  const inSpace = space && areaInSpace(layer, space)
  return union(inSpace ? [...areas, inSpace] : areas) ?? (element ? undefined : whole)
}

export function boxOf(layer: Layer, element?: string): Box | null {
  const area = areaOf(layer, element)
  if (!area) return null
  const { left, top, right, bottom } = area,
    rows = projection(layer)
  return (
    [
      [left, top],
      [right, top],
      [right, bottom],
      [left, bottom],
    ] as Box
  ).map(point => project(rows, point)) as Box
}

function hitInSpace(layer: Layer, [x, y]: Point): THREE.Object3D | undefined {
  const scene = threeOf(layer)
  if (!scene) return undefined
  const ray = new THREE.Raycaster(),
    { camera } = layer.host!
  camera.updateMatrixWorld()
  ray.setFromCamera(new THREE.Vector2((x / layer.width) * 2 - 1, 1 - (y / layer.height) * 2), camera)
  return ray.intersectObject(scene).find(({ object }) => object.visible)?.object
}

// `layers` are sorted from front to back.
export function under(layers: Layer[], { x, y }: Pick): Spot[] {
  return layers.flatMap((layer): Spot[] => {
    const clip = layer.clip.id,
      point = project(inverse(projection(layer)), [x, y]),
      inside = ({ left, top, right, bottom }: Area) =>
        left <= point[0] && point[0] < right && top <= point[1] && point[1] < bottom
    if (layer.media) return inside(areaOf(layer)!) ? [{ clip }] : []
    const hit =
      still(layer, () => painted(layer).findLast(({ area }) => inside(area))?.element) ?? hitInSpace(layer, point)
    if (!hit) return []
    const part = hit instanceof Element ? (hit.closest('.mvt-piece')?.parentElement ?? hit) : hit,
      element = idOf(layer, part as Part)
    return [{ clip, ...(element && { element }) }]
  })
}
