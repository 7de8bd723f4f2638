// Outlines and matrices of the layers in the present frame, as the drawing thread computed them.
import { call } from '../../native/native'
import { film } from '../../film/film.svelte'
import { player } from '../../film/playing/player.svelte'
import { listOf, wordOf, type Value } from '../../film/document/document'
import type { ControlEntry } from '../../native/commands'
import { apply, bounds, inside, invert, multiply, ownMatrix, type Point } from '../../kit/picture/geometry'
import { boxAround, drawnLines, placed, touches, type Box, type Line } from './outline'
import { placementOf } from './placing'
import { parentOf, sampled, valuesOf } from './values.svelte'
import { view } from './view.svelte'

export type Control = ControlEntry & { sample: Record<string, Value>; lines?: Line[] } // `lines`: of what was drawn

const boxed = (entry: Control, { left, top, right, bottom }: Box): Control =>
  left < right && top < bottom
    ? {
        ...entry,
        points: (
          [
            [left, top],
            [right, top],
            [right, bottom],
            [left, bottom],
          ] as Point[]
        ).map(point => apply(entry.matrix, point)),
      }
    : entry

// How wide the letter is that ends the longest line, in font sizes: outlines only know where it begins.
const pen = new OffscreenCanvas(1, 1).getContext('2d')!
function lastLetter(text: string): number {
  pen.font = '600 100px "Pretendard Variable"'
  const [longest = ''] = text.split('\n').sort((a, b) => pen.measureText(b).width - pen.measureText(a).width)
  return pen.measureText([...longest].at(-1) ?? '').width / 100
}

// Outlines as people see them. A text's picture leaves room for any glyph (1.5 font sizes around each pen) but on the
// sides where its box has a size of its own; a drawn shape's is the whole canvas.
function close(entry: Control): Control {
  const layer = film.layer(entry.id)
  if (entry.plane || !layer) return entry
  const shapes = listOf(layer, 'shapes')
  const lines = shapes.length ? drawnLines(shapes, player.timeOf(layer)) : null
  if (lines) {
    // Its picture begins elsewhere when it reaches beyond the canvas.
    const matrix = multiply(parentOf(layer), ownMatrix(placementOf({ ...valuesOf(layer), ...entry.sample })))
    return { ...boxed({ ...entry, matrix }, boxAround(lines)), lines: placed(lines, matrix) }
  }
  const size = entry.sample['font.size']
  const back = typeof size === 'number' ? invert(entry.matrix) : null
  if (!back || typeof size !== 'number') return entry
  const box = bounds(entry.points.map(point => apply(back, point)))
  const kind = wordOf(layer.props?.['text.box'])
  return boxed(entry, {
    left: box.left + 1.46 * size,
    top: box.top + 0.7 * size,
    right: /^(fixed|auto_height)$/.test(kind)
      ? box.right
      : box.right - (1.46 - lastLetter(wordOf(entry.sample.text))) * size,
    bottom: kind === 'fixed' ? box.bottom : box.bottom - 1.26 * size,
  })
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
    return this.entries
      .filter(
        ({ pickable, points, lines }) => pickable && (lines ? touches(lines, point, reach) : inside(points, point)),
      )
      .reverse()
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
        sampled.values = new Map(entries.map(entry => [entry.id, entry.sample])) // outlines lean on them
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
