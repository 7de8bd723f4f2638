// Outlines and matrices of the layers in the present frame, as the drawing thread computed them.
import { call } from '../../native/native'
import { film } from '../../film/film.svelte'
import { player } from '../../film/player.svelte'
import type { Value } from '../../film/document'
import type { Matrix, Point } from './geometry'

export interface Control { id: string; sample: Record<string, Value>; matrix: Matrix; points: Point[]; pickable: boolean; plane?: object }

class Controls {
  entries = $state.raw<Control[]>([])
  frame = $state(-1)
  revision = $state(-1)
  readonly byId = $derived(new Map(this.entries.map(entry => [entry.id, entry])))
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
        const entries = await call<Control[]>('stage_controls', { revision, frame }).catch(() => null)
        if (!entries || asked !== this.#wanted) continue
        this.entries = entries
        this.frame = frame
        this.revision = revision
      }
    } finally {
      this.#busy = false
    }
  }
  follow = () => {
    if (player.ready && !player.playing && player.frames && player.shownRevision === film.revision) this.ask(player.frame, film.revision)
  }
}
export const controls = new Controls()
