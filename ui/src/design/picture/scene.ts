// What the program holds of one canvas, and the packets that keep it so.
import type { Matrix } from '../../kit/geometry'
import { call } from '../../native/native'
import type { Design } from '../document/schema'
import { arrange, max_items, type Slots } from './arrange'
import { fit, type Sight } from './fit'
import { type Flat, flatten } from './flatten'
import { Pictures } from './images'

const out_of_step = '미리보기 동기화 필요'
const blank = { scopes: [], ellipse: false, matrix: [1, 0, 0, 1, 0, 0], size: [1, 1], color: [0, 0, 0, 0], parts: [] }
export const max_pixels = 12_000_000

export interface Shot {
  width: number; height: number; view: Matrix; sight: Sight
  time?: number; moving?: boolean; background?: readonly number[]
  tile?: number        // side of the tiles that the program keeps
  once?: boolean       // keeps nothing
  source?: Design      // where repeated nodes are found, if not in the design itself
  display?: readonly number[]  // shown beneath the page: no pixels come back
}

const ask = <T>(name: string, args: object) => call(name as never, args as never) as unknown as Promise<T>

export class Scene {
  ready = false  // whether all fonts and pictures were there for the last shot
  stamp: number | null = null
  private session = crypto.randomUUID()
  private pictures: Pictures
  private flat?: Flat
  private slots: Slots = []

  constructor(changed: () => void) { this.pictures = new Pictures(changed) }

  close() {
    this.pictures.close()
    void ask('design_preview_release', { session: this.session }).catch(() => {})
  }

  // Shows the last frame that was drawn for beneath the page.
  present = () => ask('design_preview_present', { session: this.session, token: this.stamp })
  lookAhead(direction: [number, number], direct: boolean) {
    if (this.stamp !== null) void ask('design_preview_prefetch', { session: this.session, token: this.stamp, direction, direct }).catch(() => {})
  }

  private packet(design: Design, shot: Shot) {
    const base = shot.once ? null : this.stamp
    this.flat = flatten(design, shot.time, this.flat)
    const items = fit(this.flat.items, shot.sight).slice(0, max_items)
    const pictures = this.pictures.prepare(items, shot.sight, shot.source ?? design, base === null)
    this.ready = pictures.ready && [...this.flat.entries.values()].every(entry => entry.ready)
    const known = base !== null && !pictures.anew
    const slots = arrange(known ? this.slots : [], items)
    const changes: [number, unknown][] = []
    slots.forEach((item, number) => {
      if (!known || item !== this.slots[number] || (item && this.pictures.differs(item))) changes.push([number, item ? this.pictures.sendable(item) : blank])
    })
    this.slots = slots
    const { width, height, view, background = [0, 0, 0, 0], tile = 0, moving = false, once = false } = shot
    return {
      session: this.session, p3: false, tile, zooming: moving, transient: once, regions: [], images: pictures.bitmaps, base: known ? base : null,
      width, height, view, background, count: slots.length, changes,
    }
  }

  // The program's answer: numbers, then pixels. It may have lost the scene: then all goes out once more.
  async draw(design: Design, shot: Shot): Promise<ArrayBuffer> {
    for (;;) {
      const packet = this.packet(design, shot)
      this.stamp = null
      try {
        const reply = await ask<ArrayBuffer>('design_preview_frame', { packet, display: shot.display ?? null })
        if (!shot.once) this.stamp = new DataView(reply).getFloat64(0, true)
        return reply
      } catch (error) {
        if (packet.base === null || !`${error}`.includes(out_of_step)) throw error
      }
    }
  }
}

const head_bytes = 40
export const pixelsOf = (reply: ArrayBuffer, width: number, height: number) => new ImageData(new Uint8ClampedArray(reply, head_bytes), width, height)
