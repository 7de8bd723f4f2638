// Shows the open scene in a frame, and keeps the frame up to date.
import { untrack } from 'svelte'
import { fileNameOf } from '../../film/edits/place'
import { SceneFrame } from '../../frames/scene'
import type { Box, Media, Problem, Shading } from '../../frames/player/protocol'
import type { EditorMediaEntry } from '../../native/commands'
import { call } from '../../native/native'
import { refusal } from '../../native/errors'
import { beforeQuitting } from '../../native/requests'
import { draftIn } from '../code/drafts.svelte'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import type { TimelineModule } from '../scene/modules'
import type { Clip, Scene } from '../scene/scene'
import { selection } from '../scene/selection.svelte'
import { Turns } from '../scene/turns'
import { ui } from '../scene/ui.svelte'
import { stopped } from './stopped.svelte'
import { view } from './view.svelte'

// Returns the properties of media that the player needs.
export const drawnMedia = (media: readonly EditorMediaEntry[]): Record<string, Media> =>
  Object.fromEntries(
    media.map(({ id, url, play_url, kind, missing, path, width, height }) => {
      const ratio = width > 0 && height > 0 ? width / height : undefined,
        solid = !!ratio && /\.(mp4|m4v|jpe?g)$/i.test(path) // other formats may be transparent
      return [id, { url, play_url, name: fileNameOf(path), kind: kind as Media['kind'], missing, ratio, height, solid }]
    }),
  )

class Picture {
  frame = $state.raw<SceneFrame | null>(null)
  fault = $state<string | null>(null)
  problems = $state.raw<ReadonlyMap<string, string>>(new Map()) // errors by the ids of clips that can't be shown
  boxes = $state.raw<ReadonlyMap<string, Box>>(new Map()) // corners of the selected clips, in pixels of the scene
  // Modules that ended the editor.
  readonly off = $derived(reel.modules.filter(module => stopped.has(reel.id, module)))
  isOff = (clip: Clip) => this.off.some(({ id }) => id === clip.module_id)
  #ran = new Set<TimelineModule>()

  readonly #media = $derived(drawnMedia([...reel.known.values()]))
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
  of = (scene: Scene) => {
    const drafted = draftIn({ scene, modules: reel.modules })
    return {
      ...drafted,
      modules: drafted.modules.filter(module => !this.off.includes(module)), // a draft of theirs may run
      media: this.#media,
      shading: this.#shading,
    }
  }
  // Opens a further frame, to show several pictures of the film at once.
  async another(holder: HTMLElement, scene: Scene): Promise<SceneFrame> {
    const mediaOrigins = await Promise.all([call('editor_media_origin'), call('editor_playing_origin')])
    const shown = this.of(scene)
    await this.#keep(shown)
    return SceneFrame.open(holder, { ...shown, mediaOrigins, runs: this.#runs })
  }
  #runs = (ids: readonly string[], frame: number) =>
    stopped.note(
      reel.id ?? '',
      Math.floor(frame),
      reel.modules.filter(({ id, is_builtin }) => !is_builtin && ids.includes(id)),
    )
  // Saves the film before code of others runs for the first time, since that can end the page.
  async #keep({ scene, modules }: { scene: Scene; modules: readonly TimelineModule[] }) {
    const used = new Set(scene.tracks.map(clip => clip.module_id))
    const fresh = modules.filter(module => !module.is_builtin && used.has(module.id) && !this.#ran.has(module))
    if (!fresh.length) return
    await reel.saving.now().catch(() => {})
    fresh.forEach(module => this.#ran.add(module))
  }
  #troubled = (problems: Problem[]) => {
    const next = new Map(this.problems)
    for (const { clip, message } of problems) if (clip) next.set(clip, message)
    if (next.size !== this.problems.size) this.problems = next
  }

  #change = new Turns(async (next: ReturnType<typeof this.of>) => {
    const { frame } = this
    if (!frame) return
    try {
      this.problems = new Map()
      await this.#keep(next)
      this.#troubled(await frame.change(next))
      this.fault = null
      if (!playhead.playing) this.#show()
      this.#soon()
    } catch (failure) {
      if (this.frame === frame) this.fault = refusal(failure).message // otherwise another film has been opened since
    }
  })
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
addEventListener('pagehide', stopped.leave)
beforeQuitting(stopped.leave)
playhead.ready = async start => picture.frame?.ready({ ...start, plays: true })
