// Shows the result of an edit during a drag. There is one request at a time; the newest replaces any that wait.
import { limits, type PreviewTransform } from '../native/commands'
import { call } from '../native/native'
import type { Command } from './document/command'
import { draft } from './draft.svelte'
import { film } from './film.svelte'
import { player } from './playing/player.svelte'

const previewable = new Set(['set_prop', 'reset_prop', 'set_key', 'set_key_interp', 'add_part'])

class Preview {
  #next: { commands: Command[]; transforms: PreviewTransform[] } | null = null
  #busy = false
  #shown = false
  #turn = 0 // changes with each drag

  show(commands: Command[], transforms: PreviewTransform[] = []) {
    if (draft.takes(commands)) return draft.show(commands)
    if (
      player.playing ||
      commands.length > limits.preview_commands ||
      !commands.every(command => previewable.has(command.op))
    )
      return
    this.#next = { commands, transforms }
    if (!this.#busy) this.#work()
  }
  // Shows what an edit would look like. Throws an error if it can't be drawn.
  async attempt(commands: Command[], frame: number) {
    const turn = ++this.#turn
    const args = { revision: film.revision, frame, interactive: true, commands, transforms: [] }
    const pixels = await call('stage_preview_effect', args, player.picture ?? undefined)
    if (turn === this.#turn && frame === player.frame) await this.#put(pixels)
  }
  // Ends a cancelled drag, and shows the film's own frame again. After an edit this happens automatically.
  drop() {
    draft.drop()
    this.#next = null
    this.#turn++
    if (this.#shown) player.seek(player.frame)
    this.#shown = false
  }
  done() {
    this.#next = null
    this.#turn++
    this.#shown = false
  }

  async #work() {
    this.#busy = true
    for (let asked; (asked = this.#next);) {
      this.#next = null
      const turn = this.#turn
      const args = { revision: film.revision, frame: player.frame, interactive: true, ...asked }
      const pixels = await call('stage_preview_effect', args, player.picture ?? undefined).catch(() => null)
      // If the drag has ended meanwhile, its final frame is already on the way.
      if (pixels && turn === this.#turn) await this.#put(pixels).catch(() => {})
    }
    this.#busy = false
  }
  async #put(pixels: ArrayBuffer) {
    if (pixels.byteLength < 8) return
    const head = new DataView(pixels)
    const [width, height] = [head.getUint32(0, true), head.getUint32(4, true)]
    if (pixels.byteLength === 8 + width * height * 4)
      await player.screen?.show(new ImageData(new Uint8ClampedArray(pixels, 8), width, height))
    this.#shown = true
  }
}
export const preview = new Preview()

// Returns the current frame for a dialog, in the size in which it is shown. A clear one has no background.
export async function stillUrl(width: number, clear: boolean): Promise<string | null> {
  const side = Math.ceil(width * devicePixelRatio)
  const args = { revision: film.revision, frame: player.frame, side, clear }
  const bytes = await call('stage_scene_thumbnail', args).catch(() => null)
  return bytes?.byteLength ? URL.createObjectURL(new Blob([bytes], { type: 'image/png' })) : null
}
