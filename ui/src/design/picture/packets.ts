// A document on the page's canvas: sends what changed since the last frame, and shows what comes back.
import type { Matrix } from '../../kit/geometry'
import { call } from '../../native/native'
import type { Design } from '../document/schema'
import { arrange, max_items, type Slots } from './arrange'
import { fit, type Sight } from './fit'
import { type Flat, flatten } from './flatten'
import { Pictures } from './images'
import type { Item } from './records'

// The canvas point x y lies at the element's top left. Sizes are the element's px, `pixels` the screen's for one of them.
export interface View { x: number; y: number; zoom: number; width: number; height: number; pixels: number; time?: number; moving?: boolean }

const head_bytes = 40
const max_pixels = 12_000_000
const out_of_step = '미리보기 동기화 필요'
const blank = { scopes: [], ellipse: false, matrix: [1, 0, 0, 1, 0, 0], size: [1, 1], color: [0, 0, 0, 0], parts: [] }

export interface Packet {
  session: string; p3: boolean; tile: number; zooming: boolean; transient: boolean; regions: number[][]; images: unknown[]; base: number | null
  width: number; height: number; view: Matrix; background: number[]; count: number; changes: [number, unknown][]
}

// The view in whole pixels: then what was drawn before can be moved.
export function frameOf({ x, y, zoom, width, height, pixels }: View) {
  const [w, h] = [Math.max(1, Math.round(width * pixels)), Math.max(1, Math.round(height * pixels))]
  const less = Math.min(1, Math.sqrt(max_pixels / (w * h)))
  const scale = zoom * pixels * less
  return { width: Math.floor(w * less), height: Math.floor(h * less), view: [scale, 0, 0, scale, Math.round(-x * scale), Math.round(-y * scale)] as Matrix }
}

// Some room around the view, so that a short way doesn't change what is in sight.
function sightOf({ x, y, zoom, width, height, pixels }: View): Sight {
  const [w, h] = [width / zoom, height / zoom]
  const [left, top] = [Math.floor(x / w) * w, Math.floor(y / h) * h]
  return { scale: zoom * pixels, box: [left - w / 2, top - h / 2, left + w * 2.5, top + h * 2.5] }
}

export class Preview {
  onproblem: (text: string) => void = () => {}
  private session = crypto.randomUUID()
  private pictures = new Pictures(() => this.again())
  private flat?: Flat
  private slots: Slots = []
  private base: number | null = null
  private shown?: { design: Design; view: View }
  private wanted?: { design: Design; view: View }
  private running?: Promise<void>

  constructor(private canvas: HTMLCanvasElement) {}

  // Calls while a frame is on its way become one.
  show(design: Design, view: View): Promise<void> {
    this.wanted = { design, view }
    return this.running ??= this.run().finally(() => { this.running = undefined })
  }

  close() {
    this.wanted = this.shown = undefined
    this.pictures.close()
    void call('design_preview_release' as never, { session: this.session } as never).catch(() => {})
  }

  private again() {
    if (this.shown) void this.show(this.wanted?.design ?? this.shown.design, this.wanted?.view ?? this.shown.view)
  }

  private async run() {
    while (this.wanted) {
      const { design, view } = this.wanted
      this.wanted = undefined
      this.shown = { design, view }
      if (!view.width || !view.height) continue
      try {
        await this.draw(design, view)
      } catch (error) {
        const text = error instanceof Error ? error.message : `${error}`
        const synced = this.base === null
        this.base = null
        if (text !== out_of_step || synced) this.onproblem(text)
        else this.wanted ??= { design, view }
      }
    }
  }

  private async draw(design: Design, view: View) {
    this.flat = flatten(design, view.time, this.flat)
    const sight = sightOf(view)
    const items = fit(this.flat.items, sight).slice(0, max_items)
    const { width, height, view: matrix } = frameOf(view)
    const pictures = this.pictures.prepare(items, sight, design, this.base === null)
    if (pictures.anew) this.base = null
    const slots = arrange(this.base === null ? [] : this.slots, items)
    const changes: [number, unknown][] = []
    slots.forEach((item, number) => {
      const old = this.base === null ? undefined : this.slots[number]
      if (item !== old || (item && this.pictures.differs(item))) changes.push([number, item ? this.pictures.sendable(item) : blank])
    })
    const packet: Packet = {
      session: this.session, p3: false, tile: 256, zooming: !!view.moving, transient: false, regions: [], images: pictures.bitmaps, base: this.base,
      width, height, view: matrix, background: [0, 0, 0, 0], count: slots.length, changes,
    }
    this.slots = slots
    const reply = await call('design_preview_frame' as never, { packet, display: null } as never) as unknown as ArrayBuffer
    this.base = new DataView(reply).getFloat64(0, true)
    const pen = this.canvas.getContext('2d')!
    if (this.canvas.width !== width || this.canvas.height !== height) [this.canvas.width, this.canvas.height] = [width, height]
    pen.putImageData(new ImageData(new Uint8ClampedArray(reply, head_bytes), width, height), 0, 0)
  }
}

export type { Item }
