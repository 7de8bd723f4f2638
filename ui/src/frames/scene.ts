// Shows the scene of a cut film in a frame of its own, which is as wide as its holder. The holder needs a `position` and the
// scene's proportions.
//
//   const frame = await SceneFrame.open(holder, { scene, modules, media, mediaOrigins })
//   frame.show(120)                    // for people; skipped if another frame is requested before it is drawn
//   const stop = frame.follow(() => ({ frame: playhead(), speed: 1 }))   // playback; after stop(), show the current frame
//   await frame.draw(120)              // exact and complete, so that it can be captured
//   await frame.change({ scene: edited })                                // then draw or show again
//
// Positions are in pixels of the scene. `frame.size` is the number of display pixels for each of them.
import type { Scene } from '../timeline/scene/scene'
import * as answers from './answers'
import { fontsFor, fontsIn } from './fonts'
import { guardScript, newQuestion } from './guard'
import type {
  Box,
  Change,
  Check,
  Checked,
  Draw,
  Drawn,
  ElementDetail,
  ElementPage,
  Elements,
  Field,
  Media,
  Module,
  Mount,
  Pick as Place,
  Problem,
  QuestionName,
  Questions,
  Range,
  Shading,
  Spot,
  Start,
} from './player/protocol'
import { openSandbox, type Sandbox } from './sandbox'

export interface Shown {
  scene: Scene
  modules: readonly Module[] // may include some that the scene doesn't need
  media: Record<string, Media>
  shading: Shading
}
// Called with the ids of modules that are about to run. The returned function is called when they have finished.
export type Runs = (modules: readonly string[], frame: number) => () => void
export interface PlayedMoment {
  frame: number
  speed: number // 1 is the normal speed
  loop?: Range // the range that is repeated
}

const longest = 60000 // ms; the first pictures of a scene have to wait for its films
const longestStart = 3000 // ms; after that, playback starts even if films aren't ready
const latest = 100 // ms; if drawing takes longer, fewer pictures are drawn, but not later ones

export class SceneFrame {
  // Called with errors in pictures that nobody waits for.
  troubled = (_: Problem[]) => {}
  // Called during playback with the frame of each picture that was drawn. It becomes visible at the display's next refresh.
  drawn = (_: number) => {}

  #guarded = new WeakMap<Module, Module>()
  #question = newQuestion()
  #letters = new Set<string>()
  #families = new Set(['Pretendard'])
  #wanted: Draw | undefined
  #drawing: Promise<void> | undefined

  private constructor(
    readonly sandbox: Sandbox,
    private shown: Shown,
    private runs: Runs,
  ) {}

  // Scripts of a clip are stopped after `patience` ms, because the whole page is blocked meanwhile. Media can only come from
  // `mediaOrigins`, even if others are added later. By default, it is the origin of the first medium.
  static async open(
    holder: HTMLElement,
    {
      scene,
      modules,
      media = {},
      shading = 'render',
      mediaOrigins = Object.values(media)
        .flatMap(({ url }) => url || [])
        .slice(0, 1),
      patience = 5000,
      runs = () => () => {},
    }: Pick<Shown, 'scene' | 'modules'> & Partial<Shown> & { mediaOrigins?: string[]; patience?: number; runs?: Runs },
  ): Promise<SceneFrame> {
    const sandbox = await openSandbox('stage', holder, mediaOrigins)
    const frame = new SceneFrame(sandbox, { scene, modules, media, shading }, runs)
    frame.#seen.observe(holder)
    frame.#fit()
    try {
      await frame.#mount(patience)
    } catch (fault) {
      frame.close()
      throw fault
    }
    return frame
  }

  // Modules measure their elements, so the frame always has the scene's own size, and is scaled to fit.
  size = 1
  #seen = new ResizeObserver(() => this.#fit())
  #fit() {
    const { width, height } = this.shown.scene,
      { element } = this.sandbox,
      { clientWidth = width, clientHeight = height } = element.parentElement ?? {},
      across = clientWidth / width || 1,
      // The height of holders is rounded to whole pixels. Without this correction, their background could be visible in the
      // last row.
      down = Math.abs(clientHeight - height * across) < 1 ? clientHeight / height : across
    this.size = Math.abs(across - 1) < 1e-3 ? 1 : across
    element.style.cssText += `; position: absolute; left: 0; top: 0; width: ${width}px; height: ${height}px; transform-origin: 0 0; transform: ${this.size === 1 ? 'none' : `scale(${across}, ${down})`}`
  }

  async #mount(patience: number) {
    const { scene, media, shading } = this.shown
    const mount: Mount = {
      scene,
      modules: this.#needed().map(module => this.#guard(module)),
      media,
      fonts: (await this.#fonts([scene.tracks, scene.font_family, this.#needed()])) ?? '',
      shading,
      question: this.#question,
      patience,
    }
    this.#tell(answers.problems(await this.#run(idsOf(mount.modules), 0, { mount })))
  }

  // Sends only what has changed. Clips are unchanged if they are the same objects.
  async change(next: Partial<Shown>): Promise<Problem[]> {
    const before = this.shown,
      known = new Set(this.#needed())
    this.shown = { ...before, ...next }
    this.#fit()
    const change: Change = differences(before, this.shown)
    const modules = this.#needed().filter(module => !known.has(module))
    if (modules.length) change.modules = modules.map(module => this.#guard(module))
    const fonts = await this.#fonts([change.clips, change.scene?.font_family, change.modules])
    if (fonts !== undefined) change.fonts = fonts
    return Object.keys(change).length ? answers.problems(await this.#run(idsOf(modules), 0, { change })) : []
  }

  // ---- Pictures

  draw = async (frame: number, how: Partial<Draw> = {}): Promise<Problem[]> => (await this.#draw(frame, how)).problems
  async #draw(frame: number, { speed = 0, ...how }: Partial<Draw>): Promise<Drawn> {
    const { tracks, fps } = this.shown.scene,
      until = speed ? frame + 2 * fps : frame, // during playback, clips are prepared earlier
      seen = tracks.filter(clip => clip.start_frame <= until && frame < clip.end_frame),
      draw = { frame, speed, size: this.size * devicePixelRatio, ...how }
    return answers.drawn(await this.#run([...new Set(seen.map(clip => clip.module_id))], frame, { draw }))
  }

  // Draws a frame as soon as the previous one is finished. If several are requested meanwhile, only the last one is drawn.
  show(frame: number, how: Partial<Draw> = {}) {
    this.#wanted = { ...how, frame, speed: how.speed ?? 0 }
    this.#drawing ??= this.#catchUp()
  }
  // Resolves when nothing is left to show.
  stands = async () => this.#drawing
  async #catchUp() {
    while (this.#wanted) {
      const { frame, ...how } = this.#wanted,
        begun = performance.now()
      this.#wanted = undefined
      try {
        const drawn = await this.#draw(frame, how)
        if (how.speed) {
          this.drawn(Math.floor(drawn.frame + 0.01))
          this.#meet(drawn.frame)
        }
        this.#tell(drawn.problems)
        if (how.speed) this.#takes += (performance.now() - begun - this.#takes) / 8
      } catch {
        if (this.#closed) break // errors are reported to callers that wait for an answer
      }
    }
    this.#drawing = undefined
  }

  // A film that is painted just when its picture changes would skip some and repeat others. So it is painted a little earlier or
  // later, until that is near the middle of each picture.
  #shift = 0 // ms
  #meet(frame: number) {
    const away = (frame % 1) - 0.5,
      picture = 1000 / this.shown.scene.fps
    if (frame % 1 && Math.abs(away) > 0.3) this.#shift += 0.2 * away * picture
    if (Math.abs(this.#shift) > picture / 2) this.#shift -= Math.sign(this.#shift) * picture
  }

  // Plays the scene until the returned function is called. With every refresh of the display, asks `clock` for the frame
  // that will be due when the drawing is finished, and draws each frame once.
  #takes = 16
  #begin = () => {}
  follow(clock: (later: number) => PlayedMoment): () => void {
    const begun = clock(0).frame
    let next = 0,
      last = performance.now(),
      drawn = NaN,
      refresh = 16 // ms between two refreshes, including the page's own work
    const again = () => {
      cancelAnimationFrame(next)
      const now = performance.now()
      refresh += (Math.min(now - last, 250) - refresh) / 8
      last = now
      // After it is drawn, a picture waits for the page's next refresh and for the window's, and is visible one later.
      const { frame, ...how } = clock(Math.min(this.#takes + 3 * refresh, latest) + this.#shift)
      if (frame !== begun && Math.floor(frame) !== drawn) {
        drawn = Math.floor(frame)
        this.show(frame, how)
      }
      next = requestAnimationFrame(again)
    }
    this.#begin = again
    again()
    return () => {
      this.#begin = () => {}
      cancelAnimationFrame(next)
    }
  }

  // Moves films to where playback will start. Resolves when they are ready or have taken too long.
  ready = async (ready: Start) => {
    if (ready.plays) this.#wanted = undefined // playback doesn't have to wait for a picture that isn't being drawn yet
    await this.sandbox.ask({ ready: plain(ready) }, longestStart).catch(() => {})
    if (ready.plays) setTimeout(() => this.#begin()) // the first picture needn't wait for the next refresh
  }

  // ---- Positions

  pick = async (point: Place): Promise<Spot[]> => answers.spots(await this.#ask({ pick: point }))

  // Returns the positions where the spots were last drawn, in the same order.
  boxes = async (spots: Spot[]): Promise<(Box | null)[]> =>
    answers.boxes(await this.#ask({ boxes: spots }), spots.length)

  elements = async (asked: Elements): Promise<ElementPage | ElementDetail | Field[]> =>
    answers.elements(await this.#ask({ elements: asked }))

  // Tries a module out without changing the scene.
  async check({ module, ...rest }: Check): Promise<Checked> {
    return answers.checked(await this.#ask({ check: { module: this.#guard(module), ...rest } }))
  }

  #closed = false
  close() {
    this.#closed = true
    this.#wanted = undefined
    this.#seen.disconnect()
    this.sandbox.close()
  }

  // ---- Messages

  #ask<Name extends QuestionName>(question: { [_ in Name]: Questions[Name][0] }): Promise<unknown> {
    return this.sandbox.ask(plain(question), longest)
  }
  async #run<Name extends QuestionName>(
    modules: readonly string[],
    frame: number,
    question: { [_ in Name]: Questions[Name][0] },
  ): Promise<unknown> {
    const end = this.runs(modules, frame)
    try {
      return await this.#ask(question)
    } finally {
      end()
    }
  }
  #tell(problems: Problem[]) {
    if (problems.length) this.troubled(problems)
  }

  #needed(): Module[] {
    const used = new Set(this.shown.scene.tracks.map(clip => clip.module_id))
    return this.shown.modules.filter(({ id }) => used.has(id))
  }
  #guard(module: Module): Module {
    const { code_js = '', js } = module
    let guarded = this.#guarded.get(module)
    if (!guarded) {
      guarded = { ...module, code_js: guardScript(code_js, this.#question) }
      if (js) guarded.js = guardScript(js, this.#question)
      this.#guarded.set(module, guarded)
    }
    return guarded
  }

  // Returns nothing if the current fonts already contain all letters.
  async #fonts(shown: unknown[]): Promise<string | undefined> {
    const text = JSON.stringify(shown)
    const before = this.#letters.size + this.#families.size
    for (const letter of text) this.#letters.add(letter)
    for (const family of fontsIn(text)) this.#families.add(family)
    if (this.#letters.size + this.#families.size === before) return undefined
    return fontsFor([...this.#families, ...this.#letters].join(' '))
  }
}

const idsOf = (modules: readonly Module[]) => modules.map(({ id }) => id)

// Pages keep scenes in proxies, which can't be sent over a port.
const plain = <T extends object>(value: T): T => JSON.parse(JSON.stringify(value)) as T

function differences(before: Shown, after: Shown): Change {
  const change: Change = {}
  if (before.media !== after.media) change.media = after.media
  if (before.shading !== after.shading) change.shading = after.shading
  const [{ tracks: old, ...was }, { tracks, ...is }] = [before.scene, after.scene]
  const changed = Object.entries(is).filter(([name, value]) => value !== was[name as keyof typeof was])
  if (changed.length) change.scene = Object.fromEntries(changed)
  if (old === tracks) return change
  const kept = new Set(old),
    clips = tracks.filter(clip => !kept.has(clip))
  if (clips.length) change.clips = clips
  if (old.length !== tracks.length || old.some(({ id }, at) => id !== tracks[at]!.id))
    change.order = tracks.map(({ id }) => id)
  return change
}
