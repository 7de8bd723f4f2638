// Outlines and matrices of the layers in the present frame, as the drawing thread computed them.
import { call } from '../../native/native'
import { film } from '../../film/film.svelte'
import { player } from '../../film/playing/player.svelte'
import { lookOf, type Value } from '../../film/document/document'
import { selection } from '../../film/selection.svelte'
import type { ControlEntry } from '../../native/commands'
import { bounds, type Point } from '../../kit/picture/geometry'
import { close, touches } from './outline'
import { sampled } from './values.svelte'
import { view } from './view.svelte'

export type Control = ControlEntry & { sample: Record<string, Value> }

const fillsPicture = ({ points }: Control) => {
  const { left, top, right, bottom } = bounds(points)
  return left <= 0 && top <= 0 && right >= film.project.width && bottom >= film.project.height
}
// Snow and components are mostly clear.
const isVeil = (entry: Control) => {
  const layer = film.layer(entry.id)
  return !!layer && /^(cloud|html)$/.test(lookOf(layer, film.project.media ?? [])) && fillsPicture(entry)
}

// Whom a layer follows, the nearest first: groups that hold it, and others that it hangs on.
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
  // The topmost first.
  under = (point: Point): Control[] => {
    const reach = 4 / view.rect.scale
    return this.entries.filter(entry => entry.pickable && touches(entry, point, reach)).reverse()
  }
  // Not a veil over the picture, as long as something smaller lies beneath it.
  #top(under: Control[]): Control | undefined {
    const seen = under.find(entry => !isVeil(entry))
    return seen && !fillsPicture(seen) ? seen : under[0]
  }
  // A group is taken as a whole, until something in it is selected.
  whole = ({ id }: Control): string => {
    const entered = new Set(selection.ids.flatMap(groupsOf))
    return groupsOf(id).findLast(group => !entered.has(group)) ?? id
  }
  // What a press there would take.
  hint(point: Point): string | null {
    const top = this.#top(this.under(point))
    return top ? this.whole(top) : null
  }
  #busy = false
  #wanted = ''

  // One question at a time; the newest one is asked again when the answer comes too late.
  async ask(frame: number, revision: number) {
    this.#wanted = `${frame} ${revision}`
    if (this.#busy) return
    this.#busy = true
    try {
      for (let asked = ''; asked !== this.#wanted;) {
        asked = this.#wanted
        const [frame, revision] = asked.split(' ').map(Number) as [number, number]
        const entries = await (call('stage_controls', { revision, frame }) as Promise<Control[]>).catch(() => null)
        if (!entries || asked !== this.#wanted) continue
        sampled.values = new Map(entries.map(entry => [entry.id, entry.sample]))
        this.entries = entries.map(close)
        this.frame = frame
        this.revision = revision
      }
    } finally {
      this.#busy = false
    }
  }
  // The layer that a click means; a double click means the one within a group. Only the program knows which of several
  // planes lies in front, but for it a drawn shape fills its whole canvas.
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
  // After an edit: what a drag left stays until the picture and the outlines have it.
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
