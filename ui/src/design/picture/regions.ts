// Finds the parts of a picture that changed since the last one, so that only these are sent back.
import { type Matrix, multiply } from '../../kit/picture/geometry'
import type { Design } from '../document/schema'
import type { Color } from './colors'
import { mapBox } from './effects'
import type { SeenPart } from './fit'
import type { Edges } from './path'
import type { Item } from './records'

const max_changed = 20 // items; if more change, most of the picture is new anyway

export type Area = [x: number, y: number, width: number, height: number, pageWidth: number, pageHeight: number]
export interface Shot {
  width: number
  height: number
  view: Matrix
  sight: SeenPart
  time?: number
  moving?: boolean
  background?: Color
  held?: boolean // whether something is being dragged
  tile?: number // side length of the tiles that the program keeps
  once?: boolean // whether the program should keep nothing
  source?: Design // where to find repeated nodes, if not in the design itself
  whole?: boolean // whether all pixels are needed, not only new ones
  display?: Area // shown beneath the page, so no pixels come back
}

export type Region = [x: number, y: number, width: number, height: number]
// `dx` and `dy` tell how far the last picture is moved first.
export interface News {
  dx: number
  dy: number
  regions: Region[]
}

// Returns the box in the item's own space, including control points.
function boxOf({ size, parts }: Item): Edges {
  const box: Edges = [0, 0, ...size]
  for (const { path } of parts) {
    let across = true
    for (const word of path.split(' ')) {
      if (word >= 'A') continue
      const value = +word,
        at = across ? 0 : 1
      if (value < box[at]) box[at] = value
      else if (value > box[at + 2]!) box[at + 2] = value
      across = !across
    }
  }
  return box
}

// `changed` holds the old and new versions of changed items, or null if anything may have changed. Returns null if the
// whole picture is needed.
export function newsOf(before: Shot, now: Shot, changed: readonly Item[] | null): News | null {
  const [x, y] = [now.view[4] - before.view[4], now.view[5] - before.view[5]]
  const [width, height] = [now.width, now.height]
  const alike =
    before.width === width &&
    before.height === height &&
    before.display === now.display &&
    `${before.background}` === `${now.background}` &&
    now.view.slice(0, 4).every((value, i) => value === before.view[i])
  if (
    !alike ||
    !changed ||
    changed.length > max_changed ||
    !Number.isInteger(x) ||
    !Number.isInteger(y) ||
    Math.abs(x) >= width ||
    Math.abs(y) >= height
  )
    return null
  const news: News = { dx: x, dy: y, regions: [] }
  if (x) news.regions.push([x > 0 ? 0 : width + x, 0, Math.abs(x), height])
  if (y) news.regions.push([0, y > 0 ? 0 : height + y, width, Math.abs(y)])
  if (changed.length) {
    if (x || y) return null
    const boxes = changed.map(item => mapBox(multiply(now.view, item.matrix), boxOf(item)))
    const edge = (at: 0 | 1 | 2 | 3, most: number) =>
      Math.min(
        most,
        Math.max(
          0,
          at < 2
            ? Math.floor(Math.min(...boxes.map(box => box[at]))) - 2
            : Math.ceil(Math.max(...boxes.map(box => box[at]))) + 2,
        ),
      )
    const [left, top, right, bottom] = [edge(0, width), edge(1, height), edge(2, width), edge(3, height)]
    if (right > left && bottom > top) news.regions.push([left, top, right - left, bottom - top])
  }
  if (!news.regions.length) news.regions.push([0, 0, 1, 1]) // an empty list would mean everything
  return news
}
