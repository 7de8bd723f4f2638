// Shows a document on the page's canvas.
import type { Matrix } from '../../kit/picture/geometry'
import { limits } from '../../native/commands'
import { host } from '../../native/native'
import type { Design } from '../document/schema'
import { fonts } from '../text/fonts'
import type { SeenPart } from './fit'
import type { Area } from './regions'
import { paint, Scene } from './scene'

// The canvas point (x, y) is at the element's top left corner. Sizes are in px of the element, each of which takes
// `pixels` of the screen.
export interface View {
  x: number
  y: number
  zoom: number
  width: number
  height: number
  pixels: number
  time?: number
  moving?: boolean
  held?: boolean
}

const max_refused = 3

// Rounds to whole pixels, so that what was drawn before can be moved.
export function frameOf({ x, y, zoom, width, height, pixels }: View) {
  const [w, h] = [Math.max(1, Math.round(width * pixels)), Math.max(1, Math.round(height * pixels))]
  const less = Math.min(1, Math.sqrt(limits.max_area / (w * h)))
  const scale = zoom * pixels * less
  return {
    width: Math.floor(w * less),
    height: Math.floor(h * less),
    view: [scale, 0, 0, scale, Math.round(-x * scale), Math.round(-y * scale)] as Matrix,
  }
}

// Adds some room around the view, so that small moves don't change which items are in sight.
function sightOf({ x, y, zoom, width, height, pixels }: View): SeenPart {
  const [w, h] = [width / zoom, height / zoom]
  const [left, top] = [Math.floor(x / w) * w, Math.floor(y / h) * h]
  return { scale: zoom * pixels, box: [left - w / 2, top - h / 2, left + w * 2.5, top + h * 2.5] }
}

export class Preview {
  onproblem: (text: string) => void = () => {}
  onshown: (design: Design, view: View) => void = () => {} // called when a frame is shown, so that handles can follow
  private beneath = host.picture // whether the program shows the canvas beneath the page
  private refused = 0 // how often in a row it failed
  private scene = new Scene(() => this.again())
  private stop = fonts.changed(() => this.again())
  private shown?: { design: Design; view: View }
  private wanted?: { design: Design; view: View }
  private running?: Promise<void>
  private last?: View

  constructor(private canvas: HTMLCanvasElement) {}

  // Calls made while a frame is being drawn are combined into one.
  show(design: Design, view: View): Promise<void> {
    this.wanted = { design, view }
    return (this.running ??= this.run().finally(() => {
      this.running = undefined
    }))
  }

  // Waits for the current frame, which would otherwise open the scene again.
  close() {
    this.wanted = this.shown = undefined
    this.onshown = this.onproblem = () => {}
    this.stop()
    void Promise.resolve(this.running).finally(() => this.scene.close())
  }

  // Redraws when a font or picture has been loaded.
  private again() {
    const last = this.wanted ?? this.shown
    if (last) void this.show(last.design, last.view)
  }

  private async run() {
    while (this.wanted) {
      const { design, view } = (this.shown = this.wanted)
      this.wanted = undefined
      if (!(view.width > 0 && view.height > 0)) continue
      try {
        await this.draw(design, view)
        this.onshown(design, view)
        if (!this.wanted) this.lookAhead(design, view)
      } catch (error) {
        this.onproblem(error instanceof Error ? error.message : `${error}`)
      }
    }
  }

  // Only the page can convert wide-gamut colours for the screen.
  private isBeneath = ({ p3 }: Design) => this.beneath && !p3

  // While the user pans, lets the program draw ahead.
  private lookAhead(design: Design, view: View) {
    const [dx, dy] =
      this.last && this.last.zoom === view.zoom
        ? [Math.sign(view.x - this.last.x), Math.sign(view.y - this.last.y)]
        : [0, 0]
    this.last = view
    if (!dx !== !dy) this.scene.lookAhead([dx, dy], this.isBeneath(design))
  }

  private async draw(design: Design, view: View) {
    const frame = frameOf(view)
    const shot = { ...frame, sight: sightOf(view), time: view.time, moving: view.moving, held: view.held, tile: 256 }
    const beneath = this.isBeneath(design)
    if (beneath) {
      try {
        await this.scene.draw(design, { ...shot, display: areaOf(this.canvas) })
        await this.scene.present()
        if (this.canvas.width > 1) this.canvas.width = this.canvas.height = 1 // makes the page's own canvas transparent
        this.refused = 0
        return
      } catch {} // if that fails, the page shows the picture itself
    }
    const drawn = await this.scene.draw(design, shot)
    if (beneath) this.beneath = ++this.refused < max_refused
    const pen = this.canvas.getContext('2d')!
    if (this.canvas.width !== frame.width || this.canvas.height !== frame.height)
      [this.canvas.width, this.canvas.height] = [frame.width, frame.height]
    paint(pen, drawn, frame.width, frame.height)
  }
}

function areaOf(element: Element): Area {
  const { x, y, width, height } = element.getBoundingClientRect()
  return [x, y, width, height, innerWidth, innerHeight]
}
