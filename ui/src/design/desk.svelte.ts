// The open design, which panels, canvas and agents see and change. It stays open while other pages are shown.
import { floating } from '../kit/floating/floating.svelte'
import { store } from '../kit/prefs.svelte'
import { refusal } from '../native/errors'
import { beforeQuitting } from '../native/requests'
import type { Command } from './document/commands'
import { edit, type Edit } from './document/edit'
import { done, isSameContent, opened, redone, undone, type History } from './document/history'
import { designText, emptyDesign, readDesign } from './document/read'
import type { Design, Pair, Text } from './document/schema'
import { nodeOf, outermost, parentOf, placesOf, wayTo } from './document/tree'
import { files, type Lost } from './files'
import { forgetPictures } from './picture/stored'
import { writeCopy } from './recovered'
import { fonts } from './text/fonts'
import { measure } from './text/layout'
import { places } from './unsaved'

interface Made {
  time: number
  agent: boolean
}
// What happens next: an edit, which may be one of the text that is being typed, or a step back or forth.
export type Next = 'edit' | 'step'
const remembered = 'open-design' // remembers its file in case the page is reloaded

class OpenDesign {
  history = $state.raw<History>(opened(emptyDesign()))
  file = $state<string | null>(null)
  turn = $state(0) // how many designs have been opened
  #hash: string | null = null // of the version that was last read or written
  #saved = $state.raw<Design>(this.history.design)
  #trial = $state.raw<Edit | null>(null) // the result of the current drag or typing
  #made = new WeakMap<object, Made>()
  #ids = $state.raw<readonly string[]>([])
  #former: readonly string[] = [] // the previous selection

  readonly design = $derived(this.#trial?.design ?? this.history.design)
  readonly name = $derived(this.file ?? '새 디자인')
  readonly dirty = $derived(!isSameContent(this.history.design, this.#saved))
  readonly blank = $derived(!this.file && !this.dirty)
  // The node selected last counts where there can only be one.
  readonly selection = $derived.by(() => {
    const places = placesOf(this.design)
    return this.#ids.filter(id => places.has(id))
  })
  readonly chosen = $derived(new Set(this.selection))
  readonly nodes = $derived(this.selection.map(id => nodeOf(this.design, id)!))
  readonly steps = $derived(
    [...this.history.past, ...this.history.future.toReversed()].map(step => ({
      label: step.label,
      ...this.#made.get(step),
    })),
  )

  select = (ids: readonly string[]) => {
    ;[this.#former, this.#ids] = [this.#ids, ids]
  }
  toggle = (ids: readonly string[]) => {
    this.#ids = ids.every(id => this.chosen.has(id))
      ? this.#ids.filter(id => !ids.includes(id))
      : [...this.#ids.filter(id => !ids.includes(id)), ...ids]
  }

  // Edits

  // Set while a text is being typed: makes a step of what was typed so far, before anything else happens.
  typed: (next?: Next) => void = () => {}

  // Applies commands as one undo step. Throws if they are refused.
  edit = (commands: readonly Command[], label?: string, agent = false): Edit => {
    this.drop('edit')
    const made = edit(this.history.design, commands, this.#measure)
    const next = done(this.history, { ...made, ...(label && { label }) })
    if (next !== this.history) this.#made.set(next.past.at(-1)!, { time: Date.now(), agent })
    this.history = next
    return made
  }
  // Combines small steps of the same kind into one undo step if they follow each other quickly.
  join(label: string, commands: readonly Command[]) {
    const last = this.history.past.at(-1)
    const isNear = last?.label === label && Date.now() - (this.#made.get(last)?.time ?? 0) < 900
    if (!this.change(label, commands) || !isNear) return
    const step = this.history.past.at(-1)!
    const joined = { ...step, before: last.before }
    this.#made.set(joined, this.#made.get(step)!)
    this.history = { ...this.history, past: [...this.history.past.slice(0, -2), joined] }
  }
  // Like `edit`, but shows a refusal as a toast.
  change = (label: string, commands: readonly Command[]): Edit | null => {
    try {
      return commands.length ? this.edit(commands, label) : null
    } catch (failure) {
      floating.complain(refusal(failure).message)
      return null
    }
  }
  // Adds nodes and selects them.
  add(label: string, commands: readonly Command[]): Edit | null {
    const made = this.change(label, commands)
    if (made?.created.length) this.select(outermost(placesOf(made.design), made.created))
    const [copied] = commands
    if (made && copied?.op === 'duplicate') this.#copied = { from: copied.ids, to: this.#ids }
    return made
  }
  #copied: { from: readonly string[]; to: readonly string[] } | null = null
  // Returns how far the copies, if they are still selected, were moved away from their originals in the same frame.
  get copyStep(): Pair {
    if (this.#copied?.to !== this.#ids) return [0, 0]
    const parents = [this.#copied.from, this.#ids].map(([id]) => parentOf(this.design, id!))
    if (parents[0] !== parents[1]) return [0, 0]
    // Places without rotation: a copy that was only turned stays where it is, but its box doesn't.
    const [from, to] = [this.#copied.from, this.#ids].map((ids): Pair => {
      const nodes = ids.flatMap(id => nodeOf(this.design, id) ?? [])
      return [Math.min(...nodes.map(({ x = 0 }) => x)), Math.min(...nodes.map(({ y = 0 }) => y))]
    }) as [Pair, Pair]
    const step: Pair = [to[0] - from[0], to[1] - from[1]]
    return step.every(Number.isFinite) ? step : [0, 0]
  }
  // Shows the result of commands until `change` keeps it or it is dropped. If they are refused, the last result stays.
  show = (commands: readonly Command[], typing = false): Edit | null => {
    if (!typing) this.typed('edit')
    try {
      return (this.#trial = edit(this.history.design, commands, this.#measure))
    } catch {
      return null
    }
  }
  drop = (next?: Next) => {
    this.typed(next)
    this.#trial = null
  }

  // Texts that couldn't be measured because their font wasn't loaded.
  #unmeasured = new Set<string>()
  #measure = (text: Text) => {
    const size = measure(text)
    if (!size) this.#unmeasured.add(text.id)
    return size
  }
  #measureAgain = () => {
    const commands = [...this.#unmeasured].flatMap((id): Command[] => {
      const text = nodeOf(this.history.design, id)
      const size = text?.kind === 'text' && text.style?.['text.box'] !== 'fixed' ? measure(text) : null
      if (size || text?.kind !== 'text') this.#unmeasured.delete(id)
      const box = text?.kind === 'text' ? (text.style?.['text.box'] ?? 'auto') : 'auto'
      return size
        ? [
            {
              op: 'set',
              ids: [id],
              props: { w: box === 'auto' ? size.w : (text as Text).w, h: size.h, style: { 'text.box': box } },
            },
          ]
        : []
    })
    if (commands.length) this.#amend(commands)
  }
  // Adds to the last step, since nobody asked for this change itself.
  #amend(commands: readonly Command[]) {
    const { design } = edit(this.history.design, commands)
    const last = this.history.past.at(-1)
    const past = last ? [...this.history.past.slice(0, -1), { ...last, after: design }] : []
    if (last) this.#made.set(past.at(-1)!, this.#made.get(last)!)
    if (this.#saved === this.history.design) this.#saved = design
    this.history = { ...this.history, past, design }
  }

  undo = () => {
    this.drop('step')
    const before = this.history.design
    this.history = undone(this.history)
    // If the undo removed the selected copy, its original is selected again.
    if (this.#ids.length && !this.selection.length) this.#ids = this.#former
    // Parts that were ungrouped are selected as their group.
    const ways = this.selection.map(id => wayTo(this.design, id))
    const old = placesOf(before)
    const back = ways.map(way => (way.find(node => !old.has(node.id)) ?? way.at(-1)!).id)
    if (back.some((id, at) => id !== ways[at]!.at(-1)!.id)) this.#ids = [...new Set(back)]
  }
  redo = () => {
    this.drop('step')
    this.history = redone(this.history)
  }
  // Goes to the state after that many steps.
  jump(to: number) {
    this.drop('step')
    let { history } = this
    while (history.past.length > to && history.past.length) history = undone(history)
    while (history.past.length < to && history.future.length) history = redone(history)
    this.history = history
  }

  // Files

  #begin(design: Design, file: string | null, hash: string | null) {
    this.drop()
    this.#lost = null
    this.#ids = []
    this.#unmeasured.clear()
    forgetPictures()
    this.history = opened(design)
    this.turn++
    this.#saved = this.history.design
    this.#hash = hash
    this.#name(file)
    this.#keepWhileOpen()
  }
  #name(file: string | null) {
    this.file = file
    store(remembered, file)
  }
  create = (design = emptyDesign()) => this.#begin(design, null, null)
  #wanted = 0 // counts requests, so that the last of several quick ones wins
  async open(name: string) {
    const wanted = ++this.#wanted
    const { text, hash } = await files.read(name)
    if (wanted === this.#wanted) this.#begin(readDesign(text), name, hash)
  }
  // Reopens the same file after the page was reloaded.
  async resume() {
    const name = localStorage.getItem(remembered)
    if (name && this.blank) await this.open(name).catch(() => this.#name(null))
  }
  // Gives a copy its own ID, because films must be able to tell designs apart.
  #become(id: string) {
    const other = (design: Design) => ({ ...design, id })
    const steps = (list: History['past']) =>
      list.map(step => {
        const next = { ...step, before: other(step.before), after: other(step.after) }
        this.#made.set(next, this.#made.get(step)!)
        return next
      })
    const { past, future, design } = this.history
    this.history = { ...this.history, past: steps(past), future: steps(future), design: other(design) }
  }
  // A new name must not be taken. Saves run one after another, because each depends on the result of the one before.
  #saving: Promise<unknown> = Promise.resolve()
  save(name?: string): Promise<void> {
    this.typed()
    const saved = this.#saving.then(() => this.#save(name))
    this.#saving = saved.catch(() => {})
    return saved
  }
  async #save(name?: string) {
    const target = name ?? this.file!
    const { turn } = this
    const { design } = this.history
    const { id } = this.file && target !== this.file ? emptyDesign() : design
    const { hash } = await files.write(target, designText({ ...design, id }), target === this.file ? this.#hash : null)
    if (turn !== this.turn) return // another design was opened in the meantime, which must not get this file
    if (id !== design.id) this.#become(id)
    this.#hash = hash
    this.#saved = design
    this.#name(target)
    this.#keepWhileOpen()
    drawThumbnail(target, design)
  }
  // Overwrites the file, whatever has become of it in the meantime.
  replace = async () => {
    this.#hash = await files.read(this.file!).then(
      ({ hash }) => hash,
      () => null,
    )
    await this.save()
  }
  renamed(from: string, to: string) {
    if (this.file === from) this.#name(to)
  }
  // If its file is deleted, the design counts as unsaved until the file is restored from the trash.
  #lost: { id: string; hash: string | null; saved: Design } | null = null
  thrown({ id, name }: Lost) {
    if (this.file !== name) return
    this.#lost = { id, hash: this.#hash, saved: this.#saved }
    this.#name(null)
    ;[this.#hash, this.#saved] = [null, emptyDesign()]
  }
  restored(id: string, name: string) {
    if (this.file || this.#lost?.id !== id) return
    ;({ hash: this.#hash, saved: this.#saved } = this.#lost)
    this.#name(name)
  }

  #keepUnsaved = async () => {
    this.typed()
    if (this.dirty) store(places.copy, await writeCopy(this.name, designText(this.history.design)))
    store(places.unsaved, null)
  }
  // Needed because the program can also end without warning, for example in a power cut. Includes what is being typed.
  #kept: Design | null = null
  #keepWhileOpen = () => {
    const unsaved = isSameContent(this.design, this.#saved) ? null : this.design
    if (unsaved === this.#kept) return
    this.#kept = unsaved
    store(places.unsaved, unsaved && JSON.stringify({ name: this.name, text: designText(unsaved) }))
  }

  constructor() {
    beforeQuitting(this.#keepUnsaved)
    setInterval(this.#keepWhileOpen, 3000)
    fonts.changed(this.#measureAgain)
  }
}
export const desk = new OpenDesign()

// Returns the frame whose time applies to a node: the outermost frame around it.
export function topFrame(design: Design, id: string | undefined) {
  const top = id === undefined ? undefined : wayTo(design, id)[0]
  return top?.kind === 'frame' ? top : undefined
}

const drawThumbnail = (name: string, design: Design) =>
  import('./thumbnail').then(({ keepThumbnail }) => keepThumbnail(name, design)).catch(() => {})
