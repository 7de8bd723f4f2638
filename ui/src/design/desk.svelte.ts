// The open design, as panels, canvas and agents see and change it. It stays open while other pages are shown.
import { floating } from '../kit/floating/floating.svelte'
import { freeName } from '../kit/names'
import { refusal } from '../native/errors'
import { beforeQuitting } from '../native/requests'
import { boxInParent, union } from './document/boxes'
import type { Command } from './document/commands'
import { edit, type Edit } from './document/edit'
import { done, isSameContent, opened, redone, undone, type History } from './document/history'
import { designText, newDesign, readDesign } from './document/read'
import type { Design, Point, Text } from './document/schema'
import { nodeOf, outermost, parentOf, placesOf, wayTo } from './document/tree'
import { files, nameOf, type Lost } from './files'
import { forgetPictures } from './picture/stored'
import { fonts } from './text/fonts'
import { measure } from './text/layout'

interface Made {
  time: number
  agent: boolean
}
const remembered = 'open-design' // its file, for a page that is loaded again

class OpenDesign {
  history = $state.raw<History>(opened(newDesign()))
  file = $state<string | null>(null)
  turn = $state(0) // counts designs that were opened
  #hash: string | null = null // of the version that was read or written last
  #saved = $state.raw<Design>(this.history.design)
  #trial = $state.raw<Edit | null>(null) // what a drag or a text in hand would give
  #made = new WeakMap<object, Made>()
  #ids = $state.raw<readonly string[]>([])
  #former: readonly string[] = [] // chosen before those

  readonly design = $derived(this.#trial?.design ?? this.history.design)
  readonly name = $derived(this.file ?? '새 디자인')
  readonly dirty = $derived(!isSameContent(this.history.design, this.#saved))
  readonly blank = $derived(!this.file && !this.dirty)
  // The last one chosen is the one that counts where only one can.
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

  // Whoever types a text sets this: what was typed so far becomes a step before anything else does.
  typed = () => {}

  // One undo step. Throws what the commands refuse.
  edit = (commands: readonly Command[], label?: string, agent = false): Edit => {
    this.drop()
    const made = edit(this.history.design, commands, this.#measure)
    const next = done(this.history, { ...made, ...(label && { label }) })
    if (next !== this.history) this.#made.set(next.past.at(-1)!, { time: Date.now(), agent })
    this.history = next
    return made
  }
  // Small steps of the same kind, one right after the other, are taken back together.
  join(label: string, commands: readonly Command[]) {
    const last = this.history.past.at(-1)
    const isNear = last?.label === label && Date.now() - (this.#made.get(last)?.time ?? 0) < 900
    if (!this.change(label, commands) || !isNear) return
    const step = this.history.past.at(-1)!
    const joined = { ...step, before: last.before }
    this.#made.set(joined, this.#made.get(step)!)
    this.history = { ...this.history, past: [...this.history.past.slice(0, -2), joined] }
  }
  // The same where a refusal has no better place than a toast.
  change = (label: string, commands: readonly Command[]): Edit | null => {
    try {
      return commands.length ? this.edit(commands, label) : null
    } catch (failure) {
      floating.complain(refusal(failure).message)
      return null
    }
  }
  // What is new is selected then.
  add(label: string, commands: readonly Command[]): Edit | null {
    const made = this.change(label, commands)
    if (made?.created.length) this.select(outermost(placesOf(made.design), made.created))
    const [copied] = commands
    if (made && copied?.op === 'duplicate') this.#copied = { from: copied.ids, to: this.#ids }
    return made
  }
  #copied: { from: readonly string[]; to: readonly string[] } | null = null
  // How far the copies that are still selected lie from what they were made of, in the same frame.
  get copyStep(): Point {
    if (this.#copied?.to !== this.#ids) return [0, 0]
    const parents = [this.#copied.from, this.#ids].map(([id]) => parentOf(this.design, id!))
    if (parents[0] !== parents[1]) return [0, 0]
    const [from, to] = [this.#copied.from, this.#ids].map(ids =>
      union(ids.flatMap(id => nodeOf(this.design, id) ?? []).map(boxInParent)),
    )
    return from && to ? [to.x - from.x, to.y - from.y] : [0, 0]
  }
  // What commands would give, until they are kept by `change` or dropped. What can't be leaves the last one standing.
  show = (commands: readonly Command[], typing = false): Edit | null => {
    if (!typing) this.typed()
    try {
      return (this.#trial = edit(this.history.design, commands, this.#measure))
    } catch {
      return null
    }
  }
  drop = () => {
    this.typed()
    this.#trial = null
  }

  // Texts that were measured before their font was there.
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
  // Belongs to the last step: nobody asked for it.
  #amend(commands: readonly Command[]) {
    const { design } = edit(this.history.design, commands)
    const last = this.history.past.at(-1)
    const past = last ? [...this.history.past.slice(0, -1), { ...last, after: design }] : []
    if (last) this.#made.set(past.at(-1)!, this.#made.get(last)!)
    if (this.#saved === this.history.design) this.#saved = design
    this.history = { ...this.history, past, design }
  }

  undo = () => {
    this.drop()
    this.history = undone(this.history)
    // Where a copy was chosen that is gone, its original is again.
    if (this.#ids.length && !this.selection.length) this.#ids = this.#former
  }
  redo = () => {
    this.drop()
    this.history = redone(this.history)
  }
  // To the state after so many steps.
  jump(to: number) {
    this.drop()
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
    if (file) localStorage.setItem(remembered, file)
    else localStorage.removeItem(remembered)
  }
  create = (design = newDesign()) => this.#begin(design, null, null)
  #wanted = 0 // counts askings: of two that come quickly the last one holds
  async open(name: string) {
    const wanted = ++this.#wanted
    const { text, hash } = await files.read(name)
    if (wanted === this.#wanted) this.#begin(readDesign(text), name, hash)
  }
  // A page that was loaded again goes on with the same file.
  async resume() {
    const name = localStorage.getItem(remembered)
    if (name && this.blank) await this.open(name).catch(() => this.#name(null))
  }
  // A copy is a design of its own: the film must be able to tell them apart.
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
  // A new name must be free. One after the other: each needs what the one before left.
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
    const { id } = this.file && target !== this.file ? newDesign() : design
    const { hash } = await files.write(target, designText({ ...design, id }), target === this.file ? this.#hash : null)
    if (turn !== this.turn) return // another design was opened meanwhile, which must not get this file
    if (id !== design.id) this.#become(id)
    this.#hash = hash
    this.#saved = design
    this.#name(target)
    this.#keepWhileOpen()
    drawThumbnail(target, design)
  }
  // Over whatever the file has become meanwhile.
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
  // Without its file the design is unsaved, until that comes out of the trash again.
  #lost: { id: string; hash: string | null; saved: Design } | null = null
  thrown({ id, name }: Lost) {
    if (this.file !== name) return
    this.#lost = { id, hash: this.#hash, saved: this.#saved }
    this.#name(null)
    ;[this.#hash, this.#saved] = [null, newDesign()]
  }
  restored(id: string, name: string) {
    if (this.file || this.#lost?.id !== id) return
    ;({ hash: this.#hash, saved: this.#saved } = this.#lost)
    this.#name(name)
  }

  // Never over the design's own file: whoever didn't save may have meant it.
  #keepUnsaved = async () => {
    this.typed()
    if (this.dirty)
      localStorage.setItem('recovered-design', await writeCopy(this.name, designText(this.history.design)))
    localStorage.removeItem('unsaved-design')
  }
  // The program can also end without being asked: with its display, or with the power.
  #kept: Design | null = null
  #keepWhileOpen = () => {
    const unsaved = this.dirty ? this.history.design : null
    if (unsaved === this.#kept) return
    this.#kept = unsaved
    if (!unsaved) return localStorage.removeItem('unsaved-design')
    try {
      localStorage.setItem('unsaved-design', JSON.stringify({ name: this.name, text: designText(unsaved) }))
    } catch {
      // There is room for some millions of letters.
    }
  }

  constructor() {
    beforeQuitting(this.#keepUnsaved)
    setInterval(this.#keepWhileOpen, 3000)
    fonts.changed(this.#measureAgain)
  }
}
export const desk = new OpenDesign()

// The frame in whose time something moves: the outermost one around it.
export function topFrame(design: Design, id: string | undefined) {
  const top = id === undefined ? undefined : wayTo(design, id)[0]
  return top?.kind === 'frame' ? top : undefined
}

const drawThumbnail = (name: string, design: Design) =>
  import('./thumbnail').then(({ keepThumbnail }) => keepThumbnail(name, design)).catch(() => {})

async function writeCopy(of: string, text: string): Promise<string> {
  const taken = (await files.list()).map(file => file.name)
  const copy = freeName(`${nameOf(of.replace(/ 복구( \d+)?$/, ''))} 복구`, taken)
  await files.write(copy, text, null)
  return copy
}

// What the last run had no time to keep. This one writes its own in its place.
let leftOver = localStorage.getItem('unsaved-design')

// Once, at the next start.
export async function offerRecovered(open: (name: string) => void) {
  const unsaved = leftOver
  leftOver = null
  const left = unsaved && (JSON.parse(unsaved) as { name: string; text: string })
  const copy = left ? await writeCopy(left.name, left.text) : localStorage.getItem('recovered-design')
  if (unsaved === localStorage.getItem('unsaved-design')) localStorage.removeItem('unsaved-design')
  localStorage.removeItem('recovered-design')
  if (!copy) return
  floating.say(`저장하지 않은 변경이 “${copy}”에 있습니다`, { name: '열기', run: () => open(copy) })
  const { text } = await files.read(copy)
  await drawThumbnail(copy, readDesign(text))
}
