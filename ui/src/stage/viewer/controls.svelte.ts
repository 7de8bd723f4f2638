// Outlines and matrices of the layers in the present frame, as the drawing thread computed them.
import { call } from '../../native/native'
import { film } from '../../film/film.svelte'
import { player } from '../../film/player.svelte'
import { listOf, type Value } from '../../film/document'
import type { ControlEntry } from '../../native/commands'
import { apply, bounds, inside, invert, type Point } from '../../kit/geometry'
import { boxAround, drawnLines, placed, touches, type Box, type Line } from './outline'
import { view } from './view.svelte'

export type Control = ControlEntry & { sample: Record<string, Value>; lines?: Line[] }  // `lines`: of what was drawn

const boxed = (entry: Control, { left, top, right, bottom }: Box): Control =>
  left < right && top < bottom ? { ...entry, points: ([[left, top], [right, top], [right, bottom], [left, bottom]] as Point[]).map(point => apply(entry.matrix, point)) } : entry

// Outlines as people see them. A text's picture leaves room for any glyph (1.5 font sizes around each pen), a drawn
// shape's is the whole canvas.
function close(entry: Control): Control {
  const layer = film.layer(entry.id)
  if (entry.plane || !layer) return entry
  const shapes = listOf(layer, 'shapes')
  const lines = shapes.length ? drawnLines(shapes, player.timeOf(layer)) : null
  if (lines) return { ...boxed(entry, boxAround(lines)), lines: placed(lines, entry.matrix) }
  const size = entry.sample['font.size']
  const back = typeof size === 'number' ? invert(entry.matrix) : null
  if (!back || typeof size !== 'number') return entry
  const box = bounds(entry.points.map(point => apply(back, point)))
  return boxed(entry, { left: box.left + 1.46 * size, top: box.top + 0.7 * size, right: box.right - 0.92 * size, bottom: box.bottom - 1.26 * size })
}

class Controls {
  entries = $state.raw<Control[]>([])
  frame = $state(-1)
  revision = $state(-1)
  readonly current = $derived(this.entries.length > 0 && !player.playing)
  readonly byId = $derived(new Map(this.entries.map(entry => [entry.id, entry])))
  // The topmost first.
  under = (point: Point): Control[] => {
    const reach = 4 / view.rect.scale
    return this.entries.filter(({ pickable, points, lines }) => pickable && (lines ? touches(lines, point, reach) : inside(points, point))).reverse()
  }
  #busy = false
  #wanted = ''

  // One question at a time; the newest one is asked again when the answer comes too late.
  async ask(frame: number, revision: number) {
    this.#wanted = `${frame} ${revision}`
    if (this.#busy) return
    this.#busy = true
    try {
      for (let asked = ''; asked !== this.#wanted; ) {
        asked = this.#wanted
        const [frame, revision] = asked.split(' ').map(Number) as [number, number]
        const entries = await (call('stage_controls', { revision, frame }) as Promise<Control[]>).catch(() => null)
        if (!entries || asked !== this.#wanted) continue
        this.entries = entries.map(close)
        this.frame = frame
        this.revision = revision
      }
    } finally {
      this.#busy = false
    }
  }
  // The layer that a click means. For the program a drawn shape fills its whole canvas, but only it knows which of
  // several planes lies in front.
  async at([x, y]: Point): Promise<string | null> {
    await this.caughtUp()
    const under = this.under([x, y])
    if (!under.some(entry => entry.plane)) return under[0]?.id ?? null
    const { layer } = await call('stage_pick', { x, y, frame: player.frame }).catch(() => ({ layer: null }))
    return under.some(({ id }) => id === layer) ? layer! : under[0]!.id
  }
  // After an edit: what a drag left stays until the picture and the outlines have it.
  async caughtUp() {
    const there = () => player.drawnRevision >= film.revision && this.revision === film.revision && this.frame === player.frame
    for (let wait = 0; wait < 120 && !there() && !player.playing; wait++) await new Promise(done => setTimeout(done, 16))
  }
  follow = () => {
    if (player.ready && !player.playing && player.frame < player.frames && player.shownRevision === film.revision) this.ask(player.frame, film.revision)
  }
}
export const controls = new Controls()
