// A scene of the timeline as a page shows it, in a frame of its own. It is as wide as its holder, whose form should be the
// scene's, and which needs a `position`.
//
//   const frame = await SceneFrame.open(holder, { scene, modules, media, mediaOrigin })
//   frame.show(120)                    // while somebody looks: the newest wish counts
//   const stop = frame.follow(() => ({ frame: playhead(), speed: 1 }))   // plays; after stop() show where it stands
//   await frame.draw(120)              // exact, with all that it waits for: to be captured
//   await frame.change({ scene: edited })                                // then draw or show again
//
// Places are pixels of the scene. `frame.size` is how many of the display one of them takes.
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
  modules: readonly Module[] // more than the scene needs do no harm
  media: Record<string, Media>
  shading: Shading
}
export interface PlayedMoment {
  frame: number
  speed: number // 1: as fast as the scene is meant to be
  loop?: Range // that is played again and again
}

const longest = 60000 // ms: a scene's first pictures wait for its films
const longestStart = 3000 // ms: then a film plays as well as it can
const latest = 100 // ms: a busy page draws less often, not later

export class SceneFrame {
  // Hears what goes wrong in pictures that nobody waits for.
  troubled = (_: Problem[]) => {}
  // Hears which modules a picture runs, just before it does.
  runs = (_: string[]) => {}
  // Hears of each picture that is drawn during playback, with the frame that it shows. The display shows it at its next refresh.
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
  ) {}

  // `patience`: ms after which a clip's script counts as endless. The page around it stands still meanwhile.
  // `mediaOrigin`: the frame reaches nothing else, also of what comes later. Without it that of the first media counts.
  static async open(
    holder: HTMLElement,
    {
      scene,
      modules,
      media = {},
      shading = 'render',
      mediaOrigin = Object.values(media)[0]?.url,
      patience = 5000,
    }: Pick<Shown, 'scene' | 'modules'> & Partial<Shown> & { mediaOrigin?: string; patience?: number },
  ): Promise<SceneFrame> {
    const sandbox = await openSandbox('stage', holder, mediaOrigin)
    const frame = new SceneFrame(sandbox, { scene, modules, media, shading })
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

  // Modules measure what they build, so the frame always has the scene's own size, and is shown smaller or larger.
  size = 1
  #seen = new ResizeObserver(() => this.#fit())
  #fit() {
    const { width, height } = this.shown.scene,
      { element } = this.sandbox,
      { clientWidth = width, clientHeight = height } = element.parentElement ?? {},
      across = clientWidth / width || 1,
      // Holders lie on whole pixels: else their lowest row would show their ground.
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
    this.#tell(answers.problems(await this.#ask({ mount })))
  }

  // Only what differs from before is sent. Clips that are the same objects count as unchanged.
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
    return Object.keys(change).length ? answers.problems(await this.#ask({ change })) : []
  }

  // ---- Pictures

  draw = async (frame: number, how: Partial<Draw> = {}): Promise<Problem[]> => (await this.#draw(frame, how)).problems
  async #draw(frame: number, { speed = 0, ...how }: Partial<Draw>): Promise<Drawn> {
    const seen = this.shown.scene.tracks.filter(clip => clip.start_frame <= frame && frame < clip.end_frame)
    this.runs([...new Set(seen.map(clip => clip.module_id))])
    return answers.drawn(await this.#ask({ draw: { frame, speed, size: this.size * devicePixelRatio, ...how } }))
  }

  // The newest wish is drawn as soon as the one before stands; those between them never are.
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
        if (this.#closed) break // whoever waits for an answer hears of it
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

  // Plays: asks `clock` with every refresh of the display for what is to be seen so many ms later, since drawing takes a
  // while, and draws each frame once. Whoever stops it shows the picture at which it stands.
  #takes = 16
  #begin = () => {}
  follow(clock: (later: number) => PlayedMoment): () => void {
    const begun = clock(0).frame
    let next = 0,
      last = performance.now(),
      drawn = NaN,
      refresh = 16 // ms: from one to the next, as long as the page takes for one
    const again = () => {
      cancelAnimationFrame(next)
      const now = performance.now()
      refresh += (Math.min(now - last, 250) - refresh) / 8
      last = now
      // A picture that is drawn waits for the next refresh, then the window's, and is seen with the one behind that.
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

  // Moves the films to where playing begins. Resolves once they stand there, or can't be waited for any longer.
  ready = async (ready: Start) => {
    if (ready.plays) this.#wanted = undefined // playing doesn't wait for a picture that isn't asked for yet
    await this.sandbox.ask({ ready: plain(ready) }, longestStart).catch(() => {})
    if (ready.plays) setTimeout(() => this.#begin()) // the first picture needn't wait for the next refresh
  }

  // ---- What is where

  pick = async (point: Place): Promise<Spot[]> => answers.spots(await this.#ask({ pick: point }))

  // Where they were drawn last, in the order of `spots`.
  boxes = async (spots: Spot[]): Promise<(Box | null)[]> =>
    answers.boxes(await this.#ask({ boxes: spots }), spots.length)

  elements = async (asked: Elements): Promise<ElementPage | ElementDetail | Field[]> =>
    answers.elements(await this.#ask({ elements: asked }))

  // Runs a module beside the scene.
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

  // ---- What goes over the port

  #ask<Name extends QuestionName>(question: { [_ in Name]: Questions[Name][0] }): Promise<unknown> {
    return this.sandbox.ask(plain(question), longest)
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

  // Nothing when the fonts that are there hold all letters.
  async #fonts(shown: unknown[]): Promise<string | undefined> {
    const text = JSON.stringify(shown)
    const before = this.#letters.size + this.#families.size
    for (const letter of text) this.#letters.add(letter)
    for (const family of fontsIn(text)) this.#families.add(family)
    if (this.#letters.size + this.#families.size === before) return undefined
    return fontsFor([...this.#families, ...this.#letters].join(' '))
  }
}

// Pages keep scenes in proxies, which no port takes.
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
