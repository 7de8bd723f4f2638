// Shows the open scene in a frame, and keeps the frame up to date.
import { untrack } from 'svelte'
import { SceneFrame } from '../../frames/scene'
import type { Box, Media, Problem, Shading } from '../../frames/player/protocol'
import type { EditorMediaEntry } from '../../native/commands'
import { call } from '../../native/native'
import { refusal } from '../../native/errors'
import { floating } from '../../kit/floating/floating.svelte'
import { Pref } from '../../kit/prefs.svelte'
import { draftIn } from '../code/drafts.svelte'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import type { Scene } from '../scene/scene'
import { selection } from '../scene/selection.svelte'
import { Turns } from '../scene/turns'
import { ui } from '../scene/ui.svelte'
import { ended, note } from './running'
import { view } from './view.svelte'

// Modules that are being run for the first time. If there are any when the page starts, they ended the program.
const trying = new Pref<string[]>('cut-trying', [])
const stopped = new Pref<string[]>('cut-stopped', [])
if (trying.value.length || ended.length) {
  stopped.value = [...new Set([...stopped.value, ...trying.value, ...ended])]
  trying.value = []
}
// Leaving the page while a module starts doesn't mean that the module is faulty.
addEventListener('pagehide', () => (trying.value = []))

// Returns the properties of media that the player needs.
export const drawnMedia = (media: readonly EditorMediaEntry[]): Record<string, Media> =>
  Object.fromEntries(
    media.map(({ id, url, play_url, kind, missing, path, width, height }) => {
      const ratio = width > 0 && height > 0 ? width / height : undefined,
        solid = !!ratio && /\.(mp4|m4v|jpe?g)$/i.test(path) // other formats may be transparent
      return [id, { url, play_url, name: path.split('/').at(-1)!, kind: kind as Media['kind'], missing, ratio, solid }]
    }),
  )

class Picture {
  frame = $state.raw<SceneFrame | null>(null)
  fault = $state<string | null>(null)
  problems = $state.raw<ReadonlyMap<string, string>>(new Map()) // errors by the ids of clips that can't be shown
  boxes = $state.raw<ReadonlyMap<string, Box>>(new Map()) // corners of the selected clips, in pixels of the scene
  off = $state.raw<readonly string[]>(stopped.value) // modules that ended the program
  #tried = new Set<string>()

  readonly #media = $derived(drawnMedia([...reel.known.values()]))
  readonly #modules = $derived(reel.modules.filter(({ id }) => !this.off.includes(id)))
  readonly #shading = $derived<Shading>(ui.view === 'storyboard' ? 'render' : ui.view)

  // Another film may be opened before the previous one is ready.
  #openings = 0
  async open(holder: HTMLElement): Promise<() => void> {
    const opening = ++this.#openings
    try {
      const frame = await this.another(holder, reel.shown)
      if (opening !== this.#openings) return () => frame.close()
      frame.troubled = this.#troubled
      frame.drawn = at => {
        playhead.drawn(at)
        if (!playhead.playing) this.#show() // the last picture was still being drawn when playback was stopped
      }
      this.frame = frame
      this.#show()
      this.#tell()
      return () => {
        if (this.frame === frame) this.frame = null
        frame.close()
      }
    } catch (failure) {
      if (opening === this.#openings) this.fault = refusal(failure).message
      return () => {}
    }
  }
  // Adds everything to a scene that is needed to draw it.
  of = (scene: Scene) => ({
    ...draftIn({ scene, modules: this.#modules }),
    media: this.#media,
    shading: this.#shading,
  })
  // Opens a further frame, to show several pictures of the film at once.
  async another(holder: HTMLElement, scene: Scene): Promise<SceneFrame> {
    const mediaOrigins = await Promise.all([call('editor_media_origin'), call('editor_playing_origin')])
    const frame = await this.#careful(scene, () => SceneFrame.open(holder, { ...this.of(scene), mediaOrigins }))
    frame.runs = ids => {
      const modules = reel.modules.filter(({ id }) => ids.includes(id)) // films and sounds don't have modules
      const own = modules.filter(module => !module.is_builtin)
      note((own.length ? own : modules).map(({ id }) => id))
    }
    return frame
  }
  #tell() {
    const names = ended.splice(0).map(id => reel.modules.find(module => module.id === id)?.title ?? id)
    if (!names.length) return
    const which = names.map(name => `‘${name}’`).join(', ')
    floating.complain(`메모리나 시간을 너무 많이 써서 편집기를 다시 열고, 그리던 모듈을 꺼 두었습니다: ${which}`)
  }
  // The user wants a module that ended the program to run again.
  allow(module: string) {
    this.off = stopped.value = stopped.value.filter(id => id !== module)
  }

  // Before a module runs for the first time, saves the film and notes the module.
  async #careful<T>(scene: Scene, run: () => Promise<T>): Promise<T> {
    const fresh = [...new Set(scene.tracks.map(clip => clip.module_id))].filter(
      id => !this.#tried.has(id) && this.#modules.some(module => module.id === id),
    )
    if (!fresh.length) return run()
    await reel.saving.now().catch(() => {})
    trying.value = [...trying.value, ...fresh]
    try {
      return await run()
    } finally {
      trying.value = trying.value.filter(id => !fresh.includes(id))
      fresh.forEach(id => this.#tried.add(id))
    }
  }
  #troubled = (problems: Problem[]) => {
    const next = new Map(this.problems)
    for (const { clip, message } of problems) if (clip) next.set(clip, message)
    if (next.size !== this.problems.size) this.problems = next
  }

  #change = new Turns(
    async (next: { scene: Scene; modules: typeof reel.modules; media: Record<string, Media>; shading: Shading }) => {
      const { frame } = this
      if (!frame) return
      try {
        this.problems = new Map()
        this.#troubled(await this.#careful(next.scene, () => frame.change(next)))
        this.fault = null
        if (!playhead.playing) this.#show()
        this.#soon()
      } catch (failure) {
        if (this.frame === frame) this.fault = refusal(failure).message // otherwise another film has been opened since
      }
    },
  )
  // Runs while the page is open.
  follow = () => {
    if (!this.frame) return
    void this.#change.put(this.of(reel.shown))
  }
  play = () => {
    const { frame } = this
    if (!frame || !playhead.playing) return
    return untrack(() => frame.follow(playhead.moment)) // edits don't stop playback. Afterwards, `seek` shows the playhead's frame
  }
  seek = () => {
    void playhead.frame
    if (!this.frame || playhead.playing) return
    this.#show()
    this.#soon()
  }
  // Pictures are loaded and drawn as large as they appear.
  resize = () => {
    void view.rect.scale
    const rest = setTimeout(() => !playhead.playing && this.#show(), 100)
    return () => clearTimeout(rest)
  }
  #rest: ReturnType<typeof setTimeout> | undefined
  #show() {
    const { frame, loop, range } = playhead
    this.frame?.show(frame)
    // After a short rest, earlier pictures are no longer needed, and the films get ready to start from here.
    clearTimeout(this.#rest)
    this.#rest = setTimeout(() => {
      if (!playhead.playing) void this.frame?.ready({ frame, ...(loop && { loop: range }) })
    }, 400)
  }

  // Measures the selected clips in a complete picture, once nothing moves any more.
  #timer: ReturnType<typeof setTimeout> | undefined
  #soon() {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(this.#measure, 60)
  }
  #measure = async () => {
    const { frame } = this
    const wanted = selection.clips.filter(
      clip =>
        clip.kind !== 'audio' &&
        clip.kind !== 'camera' &&
        clip.start_frame <= playhead.frame &&
        playhead.frame < clip.end_frame,
    )
    if (!frame || playhead.playing || !wanted.length) return void (this.boxes = new Map())
    await frame.stands()
    const boxes = await frame.boxes(wanted.map(({ id }) => ({ clip: id }))).catch(() => [])
    this.boxes = new Map(wanted.flatMap(({ id }, at) => (boxes[at] ? [[id, boxes[at]]] : [])))
  }
  measure = () => {
    void [selection.ids, playhead.playing]
    this.#soon()
  }
}
export const picture = new Picture()
playhead.ready = async start => picture.frame?.ready({ ...start, plays: true })
