// Outlines and matrices of the layers in the current frame, as computed by the drawing thread.
import { call } from '../../native/native'
import { film } from '../../film/film.svelte'
import { player } from '../../film/playing/player.svelte'
import { lookOf, type Value } from '../../film/document/document'
import { selection } from '../../film/selection.svelte'
import type { ControlEntry } from '../../native/commands'
import { apply, bounds, invert, multiply, type Matrix, type Point } from '../../kit/picture/geometry'
import { close, touches } from './outline'
import { sampled } from './values.svelte'
import { view } from './view.svelte'

export type Control = ControlEntry & { sample: Record<string, Value> }

// What isn't is reported with its whole picture.
export const isSeen = ({ area }: Control): boolean => area.length > 0

const fillsPicture = ({ points }: Control) => {
  const { left, top, right, bottom } = bounds(points)
  return left <= 0 && top <= 0 && right >= view.paper.width && bottom >= view.paper.height
}
// Snow and components may cover the picture but are mostly transparent.
const isVeil = (entry: Control) => {
  const layer = film.layer(entry.id)
  return !!layer && /^(cloud|html)$/.test(lookOf(layer, film.project.media ?? [])) && fillsPicture(entry)
}

const isOn = (id: string) => film.layers.get(id)?.board.id === player.scene?.artboard

// Returns the parents of a layer, the nearest first.
export function* parentsOf(id: string): Generator<string> {
  const parent = film.layer(id)?.parent
  if (parent) yield* [parent, ...parentsOf(parent)]
}
export const groupsOf = (id: string) => [...parentsOf(id)].filter(parent => film.layer(parent)?.kind.type === 'group')

class Controls {
  entries = $state.raw<Control[]>([])
  frame = $state(-1)
  revision = $state(-1)
  readonly current = $derived(this.entries.length > 0 && !player.playing)
  readonly byId = $derived(new Map(this.entries.map(entry => [entry.id, entry])))
  // Returns all layers at a point, the topmost first.
  under = (point: Point): Control[] => {
    const reach = 4 / view.scale
    return this.entries.filter(entry => entry.pickable && touches(entry, point, reach)).reverse()
  }
  // Prefers a smaller layer to one that covers it like a veil.
  #top(under: Control[]): Control | undefined {
    const seen = under.find(entry => !isVeil(entry))
    return seen && !fillsPicture(seen) ? seen : under[0]
  }
  // Returns the outermost group of a layer, unless something in that group is selected.
  whole = ({ id }: Control): string => {
    const entered = new Set(selection.ids.flatMap(groupsOf))
    return groupsOf(id).findLast(group => !entered.has(group)) ?? id
  }
  // Returns the layer that a press at this point would select.
  hint(point: Point): string | null {
    const top = this.#top(this.under(point))
    return top ? this.whole(top) : null
  }
  #busy = false
  #wanted = ''

  // There is one request at a time. If the film changes before the answer arrives, asks again.
  async ask(frame: number, revision: number) {
    this.#wanted = `${frame} ${revision} ${player.isInside ? player.inside.at(-1) : ''}`
    if (this.#busy) return
    this.#busy = true
    try {
      for (let asked = ''; asked !== this.#wanted;) {
        asked = this.#wanted
        const [frame, revision] = asked.split(' ').map(Number) as [number, number]
        const shown = asked.split(' ')[2]!
        const isBoard = film.layers.has(shown)
        const opened = isBoard ? { within: shown, seconds: player.boardTime } : {}
        const found = await (call('stage_controls', { revision, frame, ...opened }) as Promise<Control[]>).catch(
          () => null,
        )
        if (!found || asked !== this.#wanted) continue
        const entries = isBoard ? this.#onBoard(found) : shown ? found.filter(({ id }) => isOn(id)) : found
        if (!isBoard) view.shown = null
        sampled.values = new Map(entries.map(entry => [entry.id, entry.sample]))
        this.entries = entries.map(close)
        this.frame = frame
        this.revision = revision
      }
    } finally {
      this.#busy = false
    }
  }
  // The first entry is the layer that shows the board. The others get their places on it.
  #onBoard([shown, ...inner]: Control[]): Control[] {
    const back = shown && !shown.plane ? invert(shown.matrix as Matrix) : null
    if (!back) return []
    view.shown = { layer: shown!.id, matrix: shown!.matrix as Matrix }
    const placed = (points: number[][]) => points.map(point => apply(back, point as Point))
    return inner
      .filter(({ plane }) => !plane)
      .map(entry => ({
        ...entry,
        matrix: multiply(back, entry.matrix as Matrix),
        points: placed(entry.points),
        area: entry.area.map(placed),
      }))
  }
  // Returns the layer that a click selects; a double-click selects a layer within a group. If layers overlap in space,
  // only the program knows which is in front, but it takes drawn shapes for rectangles that fill the picture.
  async at([x, y]: Point, within = false): Promise<string | null> {
    await this.caughtUp()
    const under = this.under([x, y])
    let top = this.#top(under)
    if (top && under.some(entry => entry.plane)) {
      const { layer } = await call('stage_pick', { x, y, frame: player.frame }).catch(() => ({ layer: null }))
      const front = under.find(entry => entry.id === layer && !isVeil(entry))
      if (front && !groupsOf(top.id).includes(front.id)) top = front
    }
    return top ? (within ? top.id : this.whole(top)) : null
  }
  // Waits until the picture and the outlines include the last edit.
  async caughtUp() {
    const there = () =>
      player.drawnRevision >= film.revision && this.revision === film.revision && this.frame === player.frame
    for (let wait = 0; wait < 120 && !there() && !player.playing; wait++)
      await new Promise(done => setTimeout(done, 16))
  }
  follow = () => {
    if (player.ready && !player.playing && player.frame < player.frames && player.shownRevision === film.revision)
      this.ask(player.frame, film.revision)
  }
}
export const controls = new Controls()
