// The open scene. Panels show `reel.shown` and never write into it:
//
//   reel.change('클립 나누기', split([id], frame))   // a pure function from edits/. Makes an undo step and saves
//   reel.preview(move([id], 12))                     // during a drag; null cancels it, `change` ends it
//   reel.undo(), reel.redo(), reel.jump(step)        // `reel.steps`, `reel.at`, `reel.undoLabel`, `reel.redoLabel`
//   reel.media, reel.mediaOf(clip)                   // the project's files; media.ts imports and relinks them
//   reel.modules, reel.moduleOf(clip)                // built-in ones and the user's
//   selection.ids, selection.clips, selection.clip   // see selection.svelte.ts
//   playhead.frame, playhead.seek(120)               // see playhead.svelte.ts; in frames
//   ui.view, ui.left, …                              // see ui.svelte.ts
//
// Whatever several panels, buttons or shortcuts need is an entry in actions.ts.
import { untrack } from 'svelte'
import type { EditorMediaEntry } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call, on } from '../../native/native'
import { beforeQuitting } from '../../native/requests'
import { floating } from '../../kit/floating/floating.svelte'
import { offer } from '../../kit/floating/offer.svelte'
import { isTyping } from '../../kit/keys'
import { quoted } from '../../kit/korean'
import { router } from '../../kit/router.svelte'
import { filesOf, isFileId } from './clips'
import { settled } from './edits/length'
import { musicReaches } from './edits/music'
import { partedFrom } from './edits/transitions'
import { begun, isStill, modulesAt, moved, replacedIn, shownIn, stepped, withoutAi } from './history'
import type { History, Replaced, Step } from './history'
import { same } from './merge'
import { listModules, type TimelineModule } from './modules'
import { blank, opened } from './opening'
import { leaving } from './projects'
import { Saving } from './saving.svelte'
import { titleOf, type Clip, type Edit, type Scene } from './scene'

const listMedia = (projectId: string): Promise<EditorMediaEntry[]> =>
  call('editor_media_list', { projectId }).catch(failure => {
    floating.complain(refusal(failure).message)
    return []
  })

// An edit fails if the clips that it is about have been removed in the meantime.
function drafted(scene: Scene, edit: Edit): Scene | null {
  try {
    return settled(scene, edit(scene))
  } catch {
    return null
  }
}

const guarded = '원래 내용을 지키려고 저장을 막았어요'

class Reel {
  #history = $state.raw<History>(begun(blank(''), 0))
  #held = $state.raw<Edit | null>(null) // the edit of a drag, which also continues after an agent's change
  #draft = $derived.by(() => {
    const [held, scene] = [this.#held, this.scene]
    return held && untrack(() => drafted(scene, held))
  })
  id = $state<string | null>(null) // the open project, or null until it has been read
  // Why the scene can't be shown. Nothing is saved over it until the user chooses one of its versions, which may still
  // be readable.
  failure = $state<string | null>(null)
  media = $state.raw<EditorMediaEntry[]>([])
  modules = $state.raw<TimelineModule[]>([])

  // An earlier version that the user is looking at. In the meantime, only agents change the film.
  looked = $state.raw<Scene | null>(null)

  readonly scene = $derived(shownIn(this.#history))
  readonly shown = $derived(this.looked ?? this.#draft ?? this.scene) // including a drag
  readonly still = $derived(this.looked ?? this.scene) // without a drag
  readonly steps = $derived(this.#history.steps)
  readonly at = $derived(this.#history.at)
  readonly undoLabel = $derived(this.at > 0 ? this.steps[this.at]!.label : null)
  readonly redoLabel = $derived(this.steps[this.at + 1]?.label ?? null)
  readonly clips = $derived(new Map(this.shown.tracks.map(clip => [clip.id, clip])))
  readonly settled = $derived(new Map(this.still.tracks.map(clip => [clip.id, clip]))) // without a drag

  // Includes removed files, since undo and earlier versions can bring their clips back.
  known = $state.raw<ReadonlyMap<string, EditorMediaEntry>>(new Map())
  #modules = $derived(new Map(this.modules.map(module => [module.id, module])))
  mediaOf = (clip: Clip): EditorMediaEntry | undefined => this.known.get(clip.params.media_id as string)
  // Returns the length of a clip's file in seconds, or undefined if it has none.
  lengthOf = (clip: Clip): number | undefined => this.mediaOf(clip)?.duration || undefined
  moduleOf = (clip: Clip): TimelineModule | undefined => this.#modules.get(clip.module_id)

  saving = new Saving(async (scene, manual) => {
    if (this.failure) throw new Error(guarded)
    await call('editor_project_save', { id: scene.job_id, spec: scene, manual })
    // Saving restores removed files if clips use them again.
    const there = new Set(this.media.map(({ id }) => id))
    const isBack = ([name, value]: [string, unknown]) =>
      !there.has(value as string) && (name === 'media_id' || this.known.has(value as string)) // modules can use files too
    if (scene.tracks.some(({ params }) => Object.entries(params).some(isBack))) void this.readMedia()
  })

  // ---- Opening

  #openings = 0
  async open(id: string) {
    if (this.id === id && !this.failure) return this.#again(id)
    const opening = ++this.#openings
    const fault = await this.saving.now().then(
      () => '',
      failure => refusal(failure).message,
    )
    if (opening !== this.#openings) return // another project was requested in the meantime
    if (fault) return this.#stay(id, fault)
    this.id = null
    this.media = []
    this.known = new Map()
    this.failure = null
    const media = listMedia(id) // requested first, or its films would appear later than the scene
    try {
      const [scene] = await Promise.all([call('foundry_get_composition', { jobId: id }), this.readModules()])
      if (opening !== this.#openings) return
      this.show({ ...opened((scene as Scene | null) ?? blank('새 영상')), job_id: id })
    } catch (failure) {
      if (opening !== this.#openings) return
      this.show({ ...blank('열 수 없는 프로젝트'), job_id: id })
      this.failure = refusal(failure).message
    }
    const files = await media
    if (opening !== this.#openings) return
    this.#take(files)
    this.id = id
  }
  // Keeps a film open if it can't be saved, until saving works or the user discards the changes.
  #stay(wanted: string, fault: string) {
    const text = `${quoted(titleOf(this.scene))} 저장할 수 없어서 다른 영상을 열지 않았습니다. ${fault}`
    const go = () => {
      this.saving.begin(this.scene)
      router.go(`/editor?project=${encodeURIComponent(wanted)}`)
    }
    floating.complain(text, { name: '변경 버리기', run: go })
  }
  // The project is open already and keeps its undo steps, but agents may have changed it while no page showed it.
  async #again(id: string) {
    await Promise.all([this.leave(), this.readMedia(), this.takeModules()])
    const stored = (await call('foundry_get_composition', { jobId: id }).catch(() => null)) as Scene | null
    if (!stored || this.id !== id || this.saving.dirty) return
    const scene = opened(stored)
    if (!same(scene, this.scene)) this.change('다른 곳에서 바뀜', () => scene, true)
  }
  // Shows a scene that is saved already, without anything to undo.
  show(scene: Scene) {
    this.#held = this.looked = null
    this.#history = begun(scene, Date.now())
    this.saving.begin(scene)
  }
  // Allows saving again when an earlier version replaces a scene that couldn't be read.
  mend() {
    this.failure = null
  }
  readMedia = async () => {
    const { id } = this
    const media = id && (await listMedia(id))
    if (media && this.id === id) this.#take(media)
  }
  // Earlier versions may show files that were taken out since.
  async learnFiles({ tracks }: Scene) {
    const isUnknown = (value: unknown): value is string => isFileId(value) && !this.known.has(value)
    const ids = [...new Set(tracks.flatMap(filesOf).filter(isUnknown))]
    const found = ids.length ? await call('editor_media_find', { ids }) : []
    if (found.length) this.known = new Map([...this.known, ...found.map(item => [item.id, item] as const)])
  }
  // Files can appear and disappear, for example with a drive or when a folder is renamed.
  async #lookAfterFiles() {
    const { id, media } = this
    if (!id || document.hidden || !media.length) return
    const now = await call('editor_media_list', { projectId: id }).catch(() => [])
    if (this.id === id && now.some(item => item.missing !== this.known.get(item.id)?.missing)) this.#take(now)
  }
  #take(media: EditorMediaEntry[]) {
    this.media = media
    this.known = new Map([...this.known, ...media.map(item => [item.id, item] as const)])
  }
  readModules = async () => {
    this.modules = await listModules()
  }
  // An agent may have replaced modules of the user. Undoing its step brings the old code back.
  takeModules = () =>
    this.#inTurn(async () => {
      const before = this.modules
      await this.readModules()
      const modules = replacedIn(before, this.modules)
      if (!modules.length || !this.id || this.failure) return
      this.#step({ label: '모듈 코드 바꾸기', ai: true, scene: this.scene, modules })
    })
  #last = Promise.resolve()
  #inTurn = (run: () => Promise<void>) => (this.#last = this.#last.then(run, run))
  // Stores modules as they were at another step, except those that the user has changed since.
  #putModules(modules: readonly Replaced[] = []) {
    if (!modules.length) return
    void this.#inTurn(async () => {
      for (const { after: module } of modules.filter(module => isStill(module, this.modules)))
        await call('foundry_save_module', { module }).catch(failure => floating.complain(refusal(failure).message))
      await this.readModules()
    })
  }

  // Saves the film when the user leaves the editor.
  leave = () => (leaving.saved = this.saving.now().catch(failure => floating.complain(refusal(failure).message)))

  // Deletes the project with its versions. Nothing may be saved afterwards, or it would come back, so agents get none.
  async remove() {
    const { id } = this
    if (!id) return
    const work = (active_job_id: string | null) => call('editor_mcp_sync_state', { payload: { active_job_id } })
    await this.saving.now().catch(() => {}) // a save that is under way must not finish later
    this.id = null
    this.saving.begin(this.scene)
    try {
      await work(null)
      await call('editor_project_delete', { id })
      router.editor = '/editor' // nothing leads back to it
    } catch (failure) {
      this.id = id
      await work(id)
      throw failure
    }
  }

  // Runs while the page is open.
  follow = () => {
    const looking = setInterval(() => void this.#lookAfterFiles(), 5000)
    const offs = [
      () => clearInterval(looking),
      beforeQuitting(() => this.saving.now()),
      on('editor-media://ready', this.readMedia),
      on('editor-mcp://modules-changed', this.takeModules),
      () => void this.leave(),
    ]
    return () => offs.forEach(off => off())
  }

  // ---- Changing

  // What is being typed is also saved, since the page can end before the field is left.
  preview(edit: Edit | null) {
    this.#held = edit
    const scene = (edit && isTyping() && this.#draft) || this.scene
    if (!this.failure && scene !== this.saving.newest) this.saving.changed(scene)
  }
  byAgent = false // true while an agent uses a button
  // What a button does after a pause is still done by whoever pressed it.
  as(agent: boolean, work: () => unknown) {
    const before = this.byAgent
    this.byAgent = agent
    try {
      work()
    } finally {
      this.byAgent = before
    }
  }
  // Returns false if nothing was changed.
  change(label: string, edit: Edit, ai = this.byAgent): boolean {
    if (!ai) this.preview(null)
    if (this.failure && !ai) floating.complain(guarded)
    if (this.failure || (this.looked && !ai)) return false
    const before = this.scene
    let scene: Scene
    try {
      scene = musicReaches(before, settled(before, edit(before)), this.lengthOf)
    } catch (failure) {
      floating.complain(refusal(failure).message) // edits explain what prevents them
      return false
    }
    if (ai) this.saving.passed()
    if (same(scene, before)) return false // a clip may have been dropped where it was
    this.#step({ label, ai, scene })
    const { length: parted } = ai ? [] : partedFrom(before, scene)
    if (parted) offer(`맞닿은 클립이 떨어져서 컷 전환 ${parted}개가 빠졌습니다`, () => this.scene, this.undo)
    return true
  }
  #step(step: Omit<Step, 'time'>) {
    this.#set(stepped(this.#history, { ...step, time: Date.now() }))
  }
  #set(history: History) {
    if (shownIn(history) === this.scene && history.at === this.at) return
    this.#history = history
    this.saving.changed(this.scene)
  }
  undo = () => this.jump(this.at - 1)
  redo = () => this.jump(this.at + 1)
  // Undoes the newest step from its message. The message stays for a while and must not undo a later step.
  undoThis() {
    const step = this.steps[this.at]
    return () => {
      if (this.steps[this.at] === step) this.undo()
    }
  }
  jump = (step: number) => {
    this.preview(null)
    if (this.looked) return
    const next = moved(this.#history, step - this.at)
    this.#putModules(modulesAt(this.#history, next.at))
    this.#set(next)
  }
  undoAi() {
    if (this.looked || this.failure) return false
    this.preview(null)
    const without = withoutAi(this.#history, this.lengthOf)
    if (!without) return false
    this.#step({ label: 'AI 작업 되돌리기', ai: false, ...without })
    this.#putModules(without.modules)
    return true
  }
}
export const reel = new Reel()
