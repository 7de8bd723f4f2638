// Dragging something from the library to the viewer or the timeline.
import { dragOut } from '../../kit/picture/drag'
import type { Box } from '../../kit/floating/floating.svelte'
import { near, snapped } from '../../kit/timeline/snapping'
import type { Layer } from '../document/document'
import { film } from '../film.svelte'
import { player } from '../playing/player.svelte'
import type { Spot } from '../edits/place'
import { editor, type TimelineView } from '../ui.svelte'

type Point = [number, number]
export interface DropPlace {
  area: string | undefined
  at?: Point
  time?: number
  layer?: string | null
  index?: number // in the timeline: the number of layers below it
  parent?: string
  line?: number // in the timeline: the height of the line that shows this place
  element: Element | null
}

// Finds the layers above and below a height in the timeline. Rows of keys belong to the layer above them.
function between({ rows, rowHeight }: TimelineView, y: number): Pick<DropPlace, 'index' | 'parent' | 'line'> {
  if (!rows.length) return {}
  const at = Math.min(rows.length, Math.max(0, Math.round(y / rowHeight)))
  const below = rows.findIndex((row, index) => index >= at && film.layers.has(row.id))
  const next = film.layers.get(rows[below]?.id ?? '')
  if (!next) return { index: 0, line: rows.length * rowHeight }
  return { index: next.board.layers.indexOf(next.layer) + 1, parent: next.layer.parent, line: below * rowHeight }
}

// Converts a distance from the left edge of the lanes to the artboard's time, which snaps like bars that are dragged.
function timeAt({ span, whole, width }: TimelineView, x: number): number {
  const perPixel = (span.to - span.from) / width
  const time = Math.max(whole.from, span.from + x * perPixel)
  if (!editor.snapping.value) return time
  const ends = film.board(player.scene)?.layers.flatMap(({ range }) => [range.start, range.end]) ?? []
  return time + snapped(0, [time], [whole.from, player.boardTime, ...ends], near * perPixel)
}

class Carrying {
  it = $state.raw<{ name: string; icon: string; x: number; y: number } | null>(null)
  over = $state<string | null>(null) // the layer on which it would be dropped
  line = $state<number | null>(null) // the height of the line between the timeline's rows where it would be dropped
  // Set by the viewer, which knows the positions of layers: converts points of the page to the film, finds the layer
  // there and the centre of several layers, and moves the selected ones.
  viewer: {
    at(x: number, y: number): Point
    layer(x: number, y: number): string | null
    middle(layers: Layer[]): Point | null
    box(layer: Layer): Box | null // around what is visible, in the layer's coordinates
    pixels(layer: Layer): Box | null // the same in the pixels of its picture, which effects use
    nudge(by: Point): void
    align(label: string, axis: 'x' | 'y', mode: string): void
  } | null = null

  place(x: number, y: number): DropPlace {
    const element = document.elementFromPoint(x, y)
    const area = element?.closest<HTMLElement>('[data-area]')?.dataset.area
    if (area === 'viewer' && this.viewer)
      return { area, element, at: this.viewer.at(x, y), layer: this.viewer.layer(x, y) }
    const lanes = area === 'timeline' ? document.querySelector('.lanes')?.getBoundingClientRect() : undefined
    const view = editor.timeline?.look()
    if (!lanes || !view || x < lanes.left) return { area, element }
    const padding = (lanes.width - view.width) / 2
    return {
      area,
      element,
      ...between(view, y - lanes.top + view.top),
      time: timeAt(view, x - lanes.left - padding),
    }
  }

  // Starts dragging an item out of a list. `drop` gets the place where it ends.
  start(
    event: PointerEvent,
    what: { name: string; icon: string },
    over: (place: DropPlace) => void,
    drop: (place: DropPlace) => void,
    cancel: () => void = () => {},
  ) {
    if (event.button) return
    let last = [0, 0] as Point
    dragOut(
      event,
      event => {
        last = [event.clientX, event.clientY]
        this.it = { ...what, x: last[0], y: last[1] }
        over(this.place(...last))
      },
      (kept, moved) => {
        this.it = null
        this.over = this.line = null
        if (kept && moved) drop(this.place(...last))
        else if (moved) cancel()
      },
    )
  }
}
export const carried = new Carrying()

// Returns the place for a new layer in the current scene: from `time` or the playhead to the end of the scene.
export function spot({ at, time, index, parent }: Partial<DropPlace> = {}): Spot | null {
  const [board, { scene }] = [film.board(player.scene), player]
  if (!board || !scene) return null
  const start = scene.source_in ?? 0
  const end = start + scene.range.end - scene.range.start
  const from = time ?? player.boardTime
  return {
    board: board.id,
    range: { start: from < end - 0.05 ? Math.max(start, from) : start, end },
    at,
    index,
    parent,
  }
}
