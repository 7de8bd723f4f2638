// Outlines and matrices of the layers in the present frame, as the drawing thread computed them.
import { call } from '../../native/native'
import { film } from '../../film/film.svelte'
import { player } from '../../film/playing/player.svelte'
import { lookOf, type Value } from '../../film/document/document'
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
  // What a person means there: not a veil over the picture, as long as something smaller lies beneath it.
  meant = (under: Control[]): Control | undefined => {
    const seen = under.find(entry => !isVeil(entry))
    return seen && !fillsPicture(seen) ? seen : under[0]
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
  // The layer that a click means. For the program a drawn shape fills its whole canvas, but only it knows which of
  // several planes lies in front.
  async at([x, y]: Point): Promise<string | null> {
    await this.caughtUp()
    const under = this.under([x, y])
    const meant = this.meant(under)
    if (!meant || !under.some(entry => entry.plane)) return meant?.id ?? null
    const { layer } = await call('stage_pick', { x, y, frame: player.frame }).catch(() => ({ layer: null }))
    return under.some(entry => entry.id === layer && !isVeil(entry)) ? layer! : meant.id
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
