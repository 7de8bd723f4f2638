// Lets the user type text on the canvas. An invisible field receives the keys, so that syllables are composed as
// everywhere else, while the picture shows the text in its own font and position.
import { untrack } from 'svelte'
import { letterAt, lettersOf, roundSize } from '../../film/edits/styles'
import { drag } from '../../kit/picture/drag'
import { apply, invert, type Matrix, type Point } from '../../kit/picture/geometry'
import { desk, type Next } from '../desk.svelte'
import { boxOnCanvas, identity, placeOnCanvas } from '../document/boxes'
import type { Command, NewNode } from '../document/commands'
import { frameUnder, inkIn } from '../document/drawing'
import { undone } from '../document/history'
import type { Text } from '../document/schema'
import { nodeOf, wayTo } from '../document/tree'
import { layOut } from '../text/layout'
import { ui } from '../ui.svelte'
import { inLine, marked, offsetOf, caretAt, standAt, wordAt } from './letters'
import { view } from './view.svelte'

interface NewText {
  node: NewNode
  parent: string | null
}
// Creates a text at a point: in one line, or broken at the width of a box that was dragged for it.
export function newText(at: Point, width = 0): NewText {
  const { design } = desk.history
  const parent = frameUnder(design, at)
  const back = parent === null ? null : invert(placeOnCanvas(design, parent))
  const [x, y] = back ? apply(back, at) : at
  const size = roundSize(24 / view.now.zoom) // so that it is easy to read at any zoom
  const boxed = width > 20
  const style = { 'font.size': size, ...(boxed && { 'text.box': 'auto_height' as const }) }
  return {
    parent,
    node: {
      kind: 'text',
      x: Math.round(x),
      y: Math.round(boxed ? y : y - size * 0.6),
      ...(boxed && { w: Math.round(width) }),
      style,
      fills: [inkIn(design, parent)],
    },
  }
}

// Puts the text in the centre of the frame's visible part, in lines that fit.
export function pasteText(text: string) {
  const { x, y, w, h } = view.box
  const { parent } = newText([x + w / 2, y + h / 2])
  const frame = parent === null ? view.box : boxOnCanvas(desk.history.design, parent)
  const [left, top] = [Math.max(x, frame.x), Math.max(y, frame.y)]
  const [right, bottom] = [Math.min(x + w, frame.x + frame.w), Math.min(y + h, frame.y + frame.h)]
  const room = 0.8 * (right - left)
  let longest = 0
  for (const line of text.split('\n')) longest = Math.max(longest, line.length)
  const width = Math.min(room, (longest * 14) / view.now.zoom) // assumes an average width for letters
  const breaks = width === room
  const made = newText(
    [(left + right - width) / 2, top + (bottom - top) * (breaks ? 0.2 : 0.5)],
    breaks ? width : undefined,
  )
  desk.add('글 붙이기', [{ op: 'add', node: { ...made.node, text } as NewNode, parent: made.parent }])
}

class Writing {
  id = $state<string | null>(null)
  text = $state('')
  range = $state.raw<[from: number, to: number]>([0, 0]) // positions in the field
  composing = $state<number | null>(null) // where the syllable being composed begins
  field: HTMLTextAreaElement | null = null
  #new: NewText | null = null // until it is in the design
  #before = '' // the text in the design
  #typed = '' // the last text that was typed, which may have been taken back since

  readonly node = $derived(this.id === null ? undefined : (nodeOf(desk.design, this.id) as Text | undefined))
  readonly block = $derived(this.node ? layOut(this.node) : null)
  readonly letters = $derived(lettersOf(this.text))
  // The selected letters.
  readonly chosen = $derived<[number, number]>([letterAt(this.text, this.range[0]), letterAt(this.text, this.range[1])])
  readonly matrix = $derived<Matrix>(this.id === null ? identity : placeOnCanvas(desk.design, this.id))
  readonly caret = $derived(this.block && standAt(this.block, this.letters, this.chosen[1]))
  readonly marks = $derived(this.block ? marked(this.block, ...this.chosen) : [])
  readonly underlined = $derived(
    this.block && this.composing !== null
      ? marked(this.block, letterAt(this.text, this.composing), this.chosen[1])
      : [],
  )

  // A click starts a text in one line. Dragging a box sets the width at which lines are broken.
  begin(event: PointerEvent, surface: SVGElement, hit: Text | undefined) {
    event.preventDefault()
    this.end()
    if (hit) return this.open(hit.id, this.#offsetAt(hit.id, view.at(event)))
    const from = view.at(event)
    let to = from
    drag(
      event,
      event => {
        to = view.at(event)
        desk.show([
          {
            op: 'add',
            node: {
              kind: 'shape',
              x: Math.min(from[0], to[0]),
              y: Math.min(from[1], to[1]),
              w: Math.abs(to[0] - from[0]),
              h: Math.abs(to[1] - from[1]),
              strokes: [{ kind: 'solid', color: '#80808080', width: 1 / view.now.zoom }],
            },
          },
        ])
      },
      (kept, moved) => {
        desk.drop()
        if (kept)
          this.#start([Math.min(from[0], to[0]), Math.min(from[1], to[1])], moved ? Math.abs(to[0] - from[0]) : 0)
      },
      surface,
    )
  }
  #start(at: Point, width: number) {
    this.#new = newText(at, width)
    this.text = this.#before = this.#typed = ''
    this.range = [0, 0]
    this.id = this.#show()
    if (this.id) desk.select([this.id])
  }
  open(id: string, offset?: [number, number]) {
    const node = nodeOf(desk.history.design, id)
    if (node?.kind !== 'text' || wayTo(desk.history.design, id).some(node => node.locked)) return
    this.#new = null
    this.text = this.#before = this.#typed = node.text ?? ''
    this.range = offset ?? [0, this.text.length]
    this.id = id
    desk.select([id])
  }

  #commands(): Command[] {
    return this.#new
      ? [{ op: 'add', node: { ...this.#new.node, text: this.text } as NewNode, parent: this.#new.parent }]
      : [{ op: 'set', ids: [this.id!], props: { text: this.text } }]
  }
  #show(): string | null {
    const made = desk.show(this.#commands(), true)
    return this.#new ? (made?.created[0] ?? null) : this.id
  }
  // `isStep` if the field itself took something back, or brought it back.
  type(text: string, from: number, to: number, isStep = false) {
    this.text = text
    this.range = [from, to]
    if (!isStep) this.#typed = text
    this.#show()
  }

  // Makes a step of what was typed so far, and leaves the cursor in the text.
  keep = (next?: Next) => {
    if (this.id === null) return
    // An empty text counts if it is edited, for example to choose its size before typing, or if undo shall fill it again.
    const isKept = this.text.trim() || next === 'edit' || (next === 'step' && !this.#new)
    if (isKept && (this.#new || this.text !== this.#before)) this.#step()
    if (next === 'step') this.#giveBack()
  }
  #step() {
    const [label, commands] = [this.#new ? '글 쓰기' : '글 바꾸기', this.#commands()]
    this.#new = null
    this.#before = this.text
    const id = desk.change(label, commands)?.created[0]
    if (!id || id === this.id) return
    this.id = id
    desk.select([id])
  }
  // What was taken back in the field becomes a step that was undone, because the field won't be there to redo it.
  #giveBack() {
    const { text } = this
    if (this.#typed === text || !this.#typed.trim()) return
    this.text = this.#typed
    this.#step()
    desk.history = undone(desk.history)
    this.text = this.#before = this.#typed = text
  }
  end = () => {
    if (this.id === null) return
    const { id } = this
    desk.drop()
    this.#giveBack()
    const left = nodeOf(desk.history.design, id)
    const isEmptied = !this.text.trim() && left?.kind === 'text' && (left.text ?? '') === this.#before
    this.id = this.composing = null
    this.#new = null
    if (isEmptied) desk.change('글 지우기', [{ op: 'remove', ids: [id] }])
    if (ui.tool === 'text') ui.tool = 'select'
  }
  // Selecting something else or undoing a step ends typing.
  follow = () => {
    if (this.id === null) return
    const stays = desk.selection.length === 1 && desk.chosen.has(this.id) && /^(text|select)$/.test(ui.tool)
    if (!stays || (this.node?.text ?? '') !== this.text) untrack(this.end)
  }
  // Returns to the text after a choice in a panel, so that typing goes on and Delete removes a letter instead of the
  // whole text.
  resume = () => {
    if (this.field && document.activeElement === document.body) this.#mark(...this.range)
  }

  // Returns the position in the text at a point of the canvas.
  #offsetAt(id: string, point: Point): [number, number] {
    const node = nodeOf(desk.design, id) as Text
    const back = invert(placeOnCanvas(desk.design, id))
    const at = back ? caretAt(layOut(node), ...apply(back, point)) : 0
    const offset = offsetOf(lettersOf(node.text ?? ''), at)
    return [offset, offset]
  }
  press(event: PointerEvent) {
    event.preventDefault() // keeps the focus in the field
    const offset = (event: PointerEvent) => this.#offsetAt(this.id!, view.at(event))[0]
    const start = event.shiftKey ? this.range[0] : offset(event)
    const mark = (to: number) => this.#mark(Math.min(start, to), Math.max(start, to), to < start)
    if (event.detail > 1) return this.#mark(...wordAt(this.text, start))
    mark(offset(event))
    drag(
      event,
      event => mark(offset(event)),
      () => {},
      event.currentTarget as SVGElement,
    )
  }
  #mark(from: number, to: number, back = false) {
    this.range = [from, to]
    this.field?.setSelectionRange(from, to, back ? 'backward' : 'forward')
    this.field?.focus({ preventScroll: true })
  }

  // Handles keys that move between lines, because the field doesn't know how the picture breaks them.
  key(event: KeyboardEvent): boolean {
    const { block, field } = this
    if (!block || !field || event.isComposing) return false
    const back = field.selectionDirection === 'backward'
    const [low, high] = [field.selectionStart, field.selectionEnd]
    const head = back ? low : high
    const { x, line } = standAt(block, this.letters, letterAt(this.text, head))
    const { lines } = block
    const to =
      event.key === 'ArrowUp'
        ? line
          ? inLine(block, line - 1, x)
          : 0
        : event.key === 'ArrowDown'
          ? line < lines.length - 1
            ? inLine(block, line + 1, x)
            : this.letters.length
          : event.key === 'Home'
            ? (lines[line]?.first ?? 0)
            : event.key === 'End'
              ? inLine(block, line, Infinity)
              : null
    if (to === null || event.ctrlKey || event.altKey) return false
    const place = offsetOf(this.letters, to)
    const tail = event.shiftKey ? (back ? high : low) : place
    this.#mark(Math.min(tail, place), Math.max(tail, place), place < tail)
    return true
  }
}
export const writing = new Writing()
desk.typed = writing.keep
