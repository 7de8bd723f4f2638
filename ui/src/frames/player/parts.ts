// Finds the elements of a clip by ids that stay the same when values change.
//
// Elements of templates are numbered in the order of the markup: d3, or d3_1 if repeated. Elements built by code are found
// by their path from the top: d0_2_1, or g0_1 for objects in space.
import * as THREE from 'three'
import { threeOf, type Layer } from './layer'

export type Part = HTMLElement | SVGElement | THREE.Object3D
export interface Found {
  id: string
  part: Part
  depth: number
}

export const mark = 'data-el' // on elements of templates
const unseen = /^(style|script|defs|title|br)$/i

function* inSpace(children: readonly THREE.Object3D[], way: string, depth: number): Generator<Found> {
  for (const [at, part] of children.entries()) {
    const id = way ? `${way}_${at}` : `g${at}`
    yield { id, part, depth }
    yield* inSpace(part.children, id, depth + 1)
  }
}
function* inTree(children: Iterable<Element>, way: string, depth: number): Generator<Found> {
  let at = -1
  for (const part of children) {
    at++
    if (unseen.test(part.tagName) || part.classList.contains('mvt-piece')) continue
    const way_ = way ? `${way}_${at}` : `d${at}`
    if (part.getAttribute(mark) === '') {
      yield* inTree(part.children, way_, depth) // the element around a template
      continue
    }
    yield { id: part.getAttribute(mark) ?? way_, part: part as HTMLElement, depth }
    yield* inTree(part.children, way_, depth + 1)
  }
}
export function* allParts(layer: Layer): Generator<Found> {
  yield* inTree(layer.root.children, '', 0)
  yield* inSpace(threeOf(layer)?.children ?? [], '', 0)
}

export function findPart(layer: Layer, id: string): Part | undefined {
  const { root } = layer
  const marked = root.querySelector<HTMLElement>(`[${mark}="${CSS.escape(id)}"]`)
  if (marked) return marked
  const way = id.slice(1).split('_').map(Number)
  let part: { children: ArrayLike<unknown> } | undefined = id.startsWith('g') ? layer.host?.threeScene : root
  for (const at of way) part = part?.children[at] as typeof part
  return part as Part | undefined
}

export function idOf(layer: Layer, part: Part): string | undefined {
  for (const found of allParts(layer)) if (found.part === part) return found.id
}

export const isSpace = (part: Part): part is THREE.Object3D => part instanceof THREE.Object3D
export const isShape = (part: Part) => part instanceof SVGElement
export const ownText = (part: Part) =>
  !isSpace(part) && !part.firstElementChild?.matches(':not(.mvt-piece, .mvt-word)') && part.textContent?.trim()
