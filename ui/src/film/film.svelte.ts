// The open film in the page. Only the program's answers change it: panels send edits and wait for the resulting event.
import { untrack } from 'svelte'
import { call, on, upload } from '../native/native'
import { refusal } from '../native/errors'
import { parcel } from '../native/parcel'
import { floating } from '../kit/floating/floating.svelte'
import { ahead } from './document/ahead'
import type { Command } from './document/command'
import { replaceLayer, type Change } from './document/changes'
import {
  complete,
  endOf,
  levelled,
  listOf,
  partLists,
  partsIn,
  pathName,
  type Artboard,
  type Layer,
  type Project,
  type PropPath,
  type Scene,
  type Stored,
  type Value,
} from './document/document'
import { share } from './document/share'
import { forUsers } from './document/undrawable'
import { draft } from './draft.svelte'
import { fileTitle } from './edits/place'
import { questions } from './edits/questions'
import { bringLetters } from './files/letters'

export interface Outcome {
  revision: number
  label: string
  changes: Change[]
  path: string | null
  dirty: boolean
}
interface News extends Outcome {
  layers?: Layer[] // of an edit that has changed nothing else
}
interface Header {
  revision: number
  path: string | null
  dirty: boolean
  undo: string | null
  redo: string | null
}
export interface HistoryStep {
  label: string
  made: number // the revision to which it led
  time: number | null
  agent: boolean
}

const empty: Project = {
  width: 1920,
  height: 1080,
  fps: { num: 30, den: 1 },
  background: '#000000ff',
  scenes: [],
  artboards: [],
}
const fileName = (path: string | null) => path?.slice(path.lastIndexOf('/') + 1) ?? null
export const stem = (file: string) => file.replace(/\.stage\.json$/, '')

export const tool = <T = unknown>(name: string, args: object = {}) => call<T>('stage_document', { name, args })

class Film {
  #confirmed = $state.raw<Project>(empty)
  #ahead = $state.raw<Command[][]>([]) // edits without an answer yet
  readonly project = $derived(this.#ahead.reduce(ahead, this.#confirmed))
  revision = $state(-1) // -1: not read yet
  file = $state<string | null>(null)
  dirty = $state(false)
  undo = $state<string | null>(null)
  redo = $state<string | null>(null)
  steps = $state.raw<HistoryStep[]>([])
  at = $state(0) // the number of steps that are applied
  first = $state(0) // the revision with which this film began; pictures from before show another one
  failure = $state<string | null>(null)

  // Values that are being set. Fields show them until the film has them or refuses them.
  #held = $state.raw(new Map<string, Value>())
  #queue: Promise<unknown> = Promise.resolve()
  #asked = 0 // the number of the page's own unanswered requests
  get busy() {
    return this.#asked > 0
  }
  #arrived: Promise<unknown> = Promise.resolve()
  // Resolves when all edits so far are in the film.
  get arrived() {
    return this.#arrived
  }
  #sent = -1 // the revision after the last request
  mine = -1 // the revision after the user has made or redone the last edit
  #made = new Set<number>() // the revisions to which the user's own requests have led
  #waiting: { revision: number; done: () => void }[] = []
  #reading: Promise<void> | null = null
  #again = false

  readonly name = $derived(this.file ? stem(this.file) : '새 영상')
  readonly length = $derived(endOf(this.project))
  readonly boards = $derived(new Map(this.project.artboards.map(board => [board.id, board])))
  readonly layers = $derived(
    new Map(this.project.artboards.flatMap(board => board.layers.map(layer => [layer.id, { layer, board }] as const))),
  )
  // Finds the layer of each part.
  readonly parts = $derived(
    new Map(
      this.project.artboards.flatMap(board =>
        board.layers.flatMap(layer =>
          partLists.flatMap(list => [...partsIn(listOf(layer, list))].map(part => [part.id, { layer, list }] as const)),
        ),
      ),
    ),
  )

  board = (scene: Scene | undefined): Artboard | undefined => (scene ? this.boards.get(scene.artboard) : undefined)
  layer = (id: string): Layer | undefined => this.layers.get(id)?.layer
  // Whether the layer is on the overlay, which lies above all scenes and uses the film's own time.
  overlay = (layer: Layer): boolean =>
    !!this.project.overlay && this.layers.get(layer.id)?.board.id === this.project.overlay

  held = (target: string, prop: string): Value | undefined => this.#held.get(`${target} ${prop}`)

  // Keeps the film up to date. Starts to listen before reading it, so that no change is missed.
  follow(): () => void {
    const off = on('stage://changed', (news: News) => this.#changed(news))
    this.#renew()
    return off
  }

  read(): Promise<void> {
    this.#again = true
    return (this.#reading ??= (async () => {
      try {
        while (this.#again) {
          this.#again = false
          const answer = await tool<
            Header & { document: Stored; history: { labels: string[]; made: number[]; index: number } }
          >('stage_read')
          if (answer.revision < this.revision) continue
          const { labels, made, index } = answer.history
          this.#confirmed = share(this.project, complete(answer.document))
          this.#head(answer)
          this.#history(labels, made, index)
          this.failure = null
        }
      } finally {
        this.#reading = null
      }
    })())
  }

  #head(header: Pick<Header, 'revision' | 'path' | 'dirty'>) {
    this.revision = header.revision
    this.file = fileName(header.path)
    this.dirty = header.dirty
    this.#waiting = this.#waiting.filter(({ revision, done }) => revision > header.revision || void done())
  }
  // Only the page knows when each step was made, and whether by its user.
  #history(labels: string[], made: number[], index: number) {
    const known = new Map(this.steps.map(step => [step.made, step]))
    if (!made.some(revision => known.has(revision))) this.first = made.length ? made[0]! - 1 : this.revision
    const time = this.steps.length || labels.length === 1 ? Date.now() : null
    this.steps = labels.map((label, step) => {
      const revision = made[step]!
      return known.get(revision) ?? { label, made: revision, time, agent: time !== null && !this.#made.has(revision) }
    })
    this.at = index
    this.undo = labels[index - 1] ?? null
    this.redo = labels[index] ?? null
  }
  // The step may be in the history before its request is answered.
  #own(revision: number) {
    this.#made.add(revision)
    if (this.steps.some(step => step.made === revision && step.agent))
      this.steps = this.steps.map(step => (step.made === revision ? { ...step, agent: false } : step))
  }

  #renew = () => this.read().catch(failure => (this.failure = refusal(failure).message))
  #changed(news: News) {
    if (news.revision < this.revision) return
    if (news.revision === this.revision) return this.#head(news)
    if (!news.layers || news.revision !== this.revision + 1 || this.#reading) return this.#renew()
    this.#confirmed = news.layers.reduce(
      (project, layer) => replaceLayer(project, share(this.layer(layer.id), levelled(layer))),
      this.#confirmed,
    )
    const steps = [...this.steps.slice(0, this.at), { label: news.label, made: news.revision }]
    this.#history(
      steps.map(({ label }) => label),
      steps.map(({ made }) => made),
      steps.length,
    )
    this.#head(news)
  }

  // Runs something that changes the film for the user outside of this queue. Reads the film first, so that only the new
  // steps count as the user's.
  async sent<T>(send: () => Promise<T>): Promise<T> {
    await this.read()
    const before = this.revision
    this.#asked++
    try {
      const done = await send()
      await this.read()
      for (const { made } of this.steps) if (made > before) this.#own(made)
      return done
    } finally {
      this.#asked--
    }
  }

  // Sends requests one after the other, each with the revision that the previous one has left. Resolves when the page
  // has the result. `mine` is false if an agent has asked for it.
  #request = (name: string, args: object) => this.turn(base_revision => tool<Outcome>(name, { base_revision, ...args }))
  turn<Reply extends Outcome>(send: (base_revision: number) => Promise<Reply>, mine = true): Promise<Reply> {
    const ask = () => send(Math.max(this.#sent, this.revision))
    this.#asked++
    const turn = this.#queue.then(async () => {
      try {
        if (this.revision < 0) await this.read() // the user may be faster than the program's start
        const outcome = await ask().catch(async failure => {
          if (!refusal(failure).stale) throw failure
          this.#sent = -1
          await this.read()
          return ask()
        })
        this.#sent = outcome.revision
        if (mine) this.#own(outcome.revision)
        return outcome
      } catch (failure) {
        throw forUsers(refusal(failure))
      }
    })
    this.#queue = turn.catch(() => {})
    const reached = turn.then(outcome => this.#reached(outcome)).finally(() => this.#asked--)
    this.#arrived = reached.catch(() => {})
    return reached
  }
  async #reached<Reply extends Outcome>(outcome: Reply): Promise<Reply> {
    if (this.revision >= outcome.revision) return outcome
    await new Promise<void>(done => {
      this.#waiting.push({ revision: outcome.revision, done })
      setTimeout(done, 1000)
    })
    if (this.revision < outcome.revision) await this.read()
    return outcome
  }

  #batch(label: string, commands: Command[], snap: boolean): Promise<Outcome> {
    return this.turn(async revision => {
      const edit = { label, snap, ...(await bringLetters(this.project.fonts, revision, commands)) }
      // Imports take more commands than tools for agents, and read them faster.
      return upload<Outcome>('stage_import_batch', parcel({ ...edit, files: [] }, []))
    })
  }

  // Sends a batch of commands, which is one undo step. Its values are visible immediately. Effects that call this don't
  // run again because of it. `snap` moves times to the nearest frame.
  edit = (label: string, commands: Command[], snap = true): Promise<Outcome> =>
    untrack(() => (draft.takes(commands) ? this.#sketch(label, commands) : this.#edit(label, commands, snap)))
  async #sketch(label: string, commands: Command[]): Promise<Outcome> {
    draft.keep(commands)
    return { revision: this.revision, label, changes: [], path: null, dirty: this.dirty }
  }
  async #edit(label: string, commands: Command[], snap: boolean): Promise<Outcome> {
    const held = new Map(this.#held)
    const mine: [string, Value][] = []
    for (const command of commands) {
      const path = command.path as PropPath | undefined
      if (path && (command.op === 'set_prop' || command.op === 'set_key') && command.value !== undefined)
        mine.push([`${path.target} ${pathName(path)}`, command.value as Value])
    }
    mine.forEach(([path, value]) => held.set(path, value))
    // Sent before the panels update, so that the program draws the film at the same time.
    const sent = this.#batch(label, commands, snap)
    if (mine.length) this.#held = held
    this.#ahead = [...this.#ahead, commands]
    try {
      const outcome = await sent
      this.mine = outcome.revision
      return outcome
    } finally {
      this.#ahead = this.#ahead.filter(other => other !== commands)
      if (mine.length) {
        const left = new Map(this.#held)
        for (const [path, value] of mine) if (left.get(path) === value) left.delete(path)
        this.#held = left
      }
    }
  }
  // Asks which of these edits the program would accept now. Returns the reasons against the others. The program refuses
  // them again anyway, so answers that take longer than `patience`, in milliseconds, aren't used. It doesn't know the
  // draft, which takes any.
  async whyNot(edits: Command[][], patience = 150): Promise<(string | null)[]> {
    const reasons = edits.map((): string | null => null)
    let waits = true
    const ask = async () => {
      for (const { first, batches } of questions(edits.map(edit => (draft.takes(edit) ? [] : edit)))) {
        const { refusals } = await tool<{ refusals: unknown[] }>('stage_try', { batches })
        if (!waits) return
        refusals.forEach((one, index) => {
          if (one && batches[index]!.length) reasons[first + index] = this.named(forUsers(refusal(one)).message)
        })
      }
    }
    await Promise.race([ask().catch(() => {}), new Promise(done => setTimeout(done, patience))])
    waits = false
    return reasons
  }
  // Replaces ids in error messages by names, because users never see ids.
  named = (message: string) =>
    message.replace(/[\w-]+/g, id => {
      const thing = this.layer(id) ?? this.boards.get(id) ?? this.project.scenes.find(scene => scene.id === id)
      if (thing) return `“${thing.name}”`
      const media = this.project.media?.find(media => media.id === id)
      return media ? `“${fileTitle(media)}”` : id
    })
  // Does the same as `edit`, but shows errors in a toast.
  async change(label: string, commands: Command[], snap = true): Promise<Outcome | null> {
    try {
      return await this.edit(label, commands, snap)
    } catch (failure) {
      floating.complain(this.named(refusal(failure).message))
      return null
    }
  }

  // Moves through the undo history.
  async move(name: 'stage_undo' | 'stage_redo' | 'stage_seek_history', args: object = {}) {
    try {
      const { revision } = await this.#request(name, args)
      // The last step may have been taken back because of its picture.
      if (name !== 'stage_undo' && this.at === this.steps.length) this.mine = revision
    } catch (failure) {
      const why = refusal(failure)
      if (!why.code.startsWith('nothing_to')) floating.complain(why.message)
    }
  }

  // Files. `discard` loses unsaved changes, so ask first.
  open = (path: string, discard = false) => this.#request('stage_open', { path, discard })
  create = (discard = false) => this.#request('stage_new', { discard })
  async save(name?: string) {
    const saved = await this.#request('stage_save', name === undefined ? {} : { path: `${name}.stage.json` })
    if (saved.revision >= this.revision) this.#head(saved) // otherwise the film has been edited since
  }
}

export const film = new Film()
