// Outlines and matrices of the layers in the present frame, as the drawing thread computed them.
import { call } from '../../native/native'
import { film } from '../../film/film.svelte'
import { player } from '../../film/player.svelte'
import type { Value } from '../../film/document'
import type { ControlEntry } from '../../native/commands'
import { apply, bounds, invert, type Point } from './geometry'

export type Control = ControlEntry & { sample: Record<string, Value> }

// A text's picture leaves room for any glyph: 1.5 font sizes around each pen. Its outline here is that of the letters.
function textual(entry: Control): Control {
  const size = entry.sample['font.size']
  const back = typeof size === 'number' && !entry.plane ? invert(entry.matrix) : null
  if (!back || typeof size !== 'number') return entry
  const box = bounds(entry.points.map(point => apply(back, point)))
  const wide = /[\u1100-\u11ff\u2e80-\uffdc]\s*$/.test(String(entry.sample.text ?? ''))  // the last letter begins at the last pen
  const [left, top, right, bottom] = [box.left + 1.46 * size, box.top + 0.7 * size, box.right - (wide ? 0.58 : 0.92) * size, box.bottom - 1.26 * size]
  if (left >= right || top >= bottom) return entry
  const points = ([[left, top], [right, top], [right, bottom], [left, bottom]] as Point[]).map(point => apply(entry.matrix, point))
  return { ...entry, points }
}

class Controls {
  entries = $state.raw<Control[]>([])
  frame = $state(-1)
  revision = $state(-1)
  readonly current = $derived(this.entries.length > 0 && !player.playing)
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
        const entries = await (call('stage_controls', { revision, frame }) as Promise<Control[]>).catch(() => null)
        if (!entries || asked !== this.#wanted) continue
        this.entries = entries.map(textual)
        this.frame = frame
        this.revision = revision
      }
    } finally {
      this.#busy = false
    }
  }
  // After an edit: handles stay where a drag left them until the thread tells the new places.
  async caughtUp() {
    for (let wait = 0; wait < 20 && (this.revision !== film.revision || this.frame !== player.frame); wait++) await new Promise(done => setTimeout(done, 16))
  }
  follow = () => {
    if (player.ready && !player.playing && player.frame < player.frames && player.shownRevision === film.revision) this.ask(player.frame, film.revision)
  }
}
export const controls = new Controls()
