// Keeps the program's copy of a canvas up to date by sending it packets.
import { type Matrix, multiply } from '../../kit/picture/geometry'
import type { Packet } from '../../native/commands'
import { call } from '../../native/native'
import type { Design } from '../document/schema'
import { arrange, max_items, nothing, type Order } from './arrange'
import type { Color } from './colors'
import { fit, isPlain } from './fit'
import { type Flat, flatten } from './flatten'
import { Pictures } from './images'
import type { Item } from './records'
import type { Edges } from './path'
import { type News, newsOf, type Shot } from './regions'

const blank = { scopes: [], ellipse: false, matrix: [1, 0, 0, 1, 0, 0], size: [1, 1], color: [0, 0, 0, 0], parts: [] }
const clear: Color = [0, 0, 0, 0]
const subpixels = 4096 // the program rounds positions to this fraction of a pixel

export interface Drawn {
  reply: ArrayBuffer
  news: News | null
  p3: boolean
}

export class Scene {
  ready = false // whether all fonts and pictures were loaded for the last shot
  stamp: number | null = null
  private session = crypto.randomUUID()
  private pictures: Pictures
  private flat?: Flat
  private order: Order = nothing
  private last?: Shot

  constructor(changed: () => void) {
    this.pictures = new Pictures(changed)
  }

  close() {
    this.pictures.close()
    void call('design_preview_release', { session: this.session }).catch(() => {})
  }

  // Shows the last frame that was drawn beneath the page.
  present = () => call('design_preview_present', { session: this.session, token: this.stamp ?? 0 })
  lookAhead(direction: [number, number], direct: boolean) {
    if (this.stamp !== null)
      void call('design_preview_prefetch', { session: this.session, token: this.stamp, direction, direct }).catch(
        () => {},
      )
  }

  private packet(design: Design, wanted: Shot) {
    // The canvas beneath the page has a scene of its own.
    const base = wanted.once || !wanted.display !== !this.last?.display ? null : this.stamp
    this.flat = flatten(design, wanted.time, this.flat, wanted.held ? 1 / wanted.view[0] : 0)
    const [x, y] = this.flat.corner,
      [left, top, right, bottom] = wanted.sight.box
    const shot = {
      ...wanted,
      view: multiply(wanted.view, [1, 0, 0, 1, -x, -y]).map((value, i) =>
        i < 4 ? value : Math.round(value * subpixels) / subpixels,
      ) as Matrix,
      sight: { ...wanted.sight, box: [left + x, top + y, right + x, bottom + y] as Edges },
    }
    const fitting = fit(
      this.flat.items,
      shot.sight,
      this.flat.entries.map(entry => entry.items),
    )
    const items = fitting.length > max_items ? fitting.slice(0, max_items) : fitting
    const pictures = this.pictures.prepare(items, shot.sight, shot.source ?? design, base === null, !!shot.moving)
    this.ready = pictures.ready && this.flat.ready
    const known = base !== null && !pictures.anew
    const old = this.order.slots,
      { slots } = (this.order = arrange(known ? this.order : nothing, items))
    const changes: [number, unknown][] = [],
      changed: Item[] = old.slice(slots.length).filter(item => item !== null)
    if (!known || slots !== old || this.pictures.any)
      for (let number = 0; number < slots.length; number++) {
        const item = slots[number]!,
          before = old[number]
        if (known && item === before && !(item && this.pictures.any && this.pictures.differs(item))) continue
        changes.push([number, item ? this.pictures.sendable(item) : blank])
        if (item) changed.push(item)
        if (before) changed.push(before)
      }
    const news =
      known && this.last && !shot.display && !shot.whole
        ? newsOf(this.last, shot, !changed.length ? [] : isPlain(items) ? changed : null)
        : null
    this.last = shot
    const { width, height, view, background = clear, tile = 0, moving = false, once = false } = shot
    const packet: Packet = {
      session: this.session,
      p3: !!design.p3,
      tile,
      zooming: moving,
      transient: once,
      regions: news?.regions ?? [],
      images: pictures.bitmaps,
      base: known ? base : null,
      width,
      height,
      view,
      background: [...background],
      count: slots.length,
      changes,
    }
    return { packet, news }
  }

  // Returns the program's reply: numbers, then pixels, but only those in `news` if that is set. If the program refuses,
  // it has lost the scene, so everything is sent again.
  async draw(design: Design, shot: Shot): Promise<Drawn> {
    for (;;) {
      const { packet, news } = this.packet(design, shot)
      this.stamp = null
      try {
        const reply = await call('design_preview_frame', { packet, display: shot.display ?? null })
        if (!shot.once) this.stamp = new DataView(reply).getFloat64(0, true)
        return { reply, news, p3: !!design.p3 }
      } catch (error) {
        if (packet.base === null) throw error
      }
    }
  }
}

const head_bytes = 40
const knows_p3 = (() => {
  try {
    return new ImageData(1, 1, { colorSpace: 'display-p3' }).colorSpace === 'display-p3'
  } catch {
    return false
  }
})()
export function paint(
  pen: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  { reply, news, p3 }: Drawn,
  width: number,
  height: number,
  x = 0,
  y = 0,
) {
  if (news && (news.dx || news.dy)) {
    pen.globalCompositeOperation = 'copy'
    pen.drawImage(pen.canvas, news.dx, news.dy)
    pen.globalCompositeOperation = 'source-over'
  }
  let at = head_bytes
  for (const [left, top, w, h] of news?.regions ?? [[0, 0, width, height] as const]) {
    pen.putImageData(
      new ImageData(
        new Uint8ClampedArray(reply, at, w * h * 4),
        w,
        h,
        p3 && knows_p3 ? { colorSpace: 'display-p3' } : undefined,
      ),
      x + left,
      y + top,
    )
    at += w * h * 4
  }
}
