// The text that is being typed on the picture.
import { wordOf, type Layer, type Value } from '../../film/document/document'
import { nameOfText, setText, setValue } from '../../film/edits/edits'
import { roundSize } from '../../film/edits/styles'
import type { Command } from '../../film/document/command'
import { draft } from '../../film/draft.svelte'
import { film } from '../../film/film.svelte'
import { fontForText, forgetTyped, keepTyped } from '../../film/typed'
import { newId } from '../../film/edits/ids'
import { player } from '../../film/playing/player.svelte'
import { preview } from '../../film/preview'
import { samples } from '../../film/keys/samples.svelte'
import { selection } from '../../film/selection.svelte'
import { editor } from '../../film/ui.svelte'
import { ink } from '../../kit/color/color'
import { drag } from '../../kit/picture/drag'
import { floating } from '../../kit/floating/floating.svelte'
import { refusal } from '../../native/errors'
import { beforeQuitting } from '../../native/requests'
import { controls } from './controls.svelte'
import { drafts, under } from './drafts.svelte'
import type { Matrix, Point } from '../../kit/picture/geometry'
import { placer } from './placer.svelte'
import { fullOf, valuesOf } from './values.svelte'
import { view } from './view.svelte'

export interface Written {
  layer: Layer | null // null: a new text, which isn't in the film yet
  full: Matrix
  values: Record<string, Value | undefined>
}

class Writing {
  it = $state.raw<Written | null>(null)
  text = $state('')
  over = $state(false) // finished, and only visible until the film shows it
  early = '' // keys typed before the release of the pointer was handled, on a busy machine
  #before = ''

  constructor() {
    beforeQuitting(() => this.end())
  }

  // A click starts a single line. A dragged box breaks lines at its width.
  begin(event: PointerEvent, surface: SVGElement) {
    event.preventDefault()
    if (this.it && !this.over) return void this.end()
    const from = view.at(event)
    const released = new AbortController()
    this.early = ''
    addEventListener(
      'keydown',
      event => {
        if (event.key.length > 1 || event.ctrlKey || event.metaKey || event.altKey) return
        event.preventDefault()
        event.stopPropagation()
        this.early += event.key
      },
      { capture: true, signal: released.signal },
    )
    drag(
      event,
      event => (drafts.box = { tool: 'text', from, to: view.at(event) }),
      (kept, moved) => {
        released.abort()
        const box = drafts.box
        drafts.box = null
        if (!kept) return
        // Without any delay, because the next keys belong to the text.
        const layer = moved ? undefined : film.layer(controls.under(from)[0]?.id ?? '')
        if (layer?.kind.type === 'text' && !layer.locked) return this.open(layer)
        const width = moved && box ? Math.abs(box.to[0] - from[0]) : 0
        const at: Point = width > 20 && box ? [Math.min(from[0], box.to[0]), Math.min(from[1], box.to[1])] : from
        this.#start(at, width > 20 ? width : 0)
      },
      surface,
    )
  }
  #start([x, y]: Point, width: number) {
    const size = roundSize(film.project.height * 0.06)
    const top = width ? y : y - size * 0.6 // a click is at the middle of the line
    const values: Record<string, Value> = {
      'position.x': Math.round(x),
      'position.y': Math.round(top),
      'font.size': size,
      'font.weight': 600,
      'fill.color': ink(under([[x, y]])),
      ...(width ? { 'text.box': { text: 'auto_height' }, 'text.width': Math.round(width) } : {}),
    }
    this.text = this.#before = ''
    this.over = false
    const [scene, start] = [player.scene, player.scene?.source_in ?? 0]
    draft.begin({
      id: newId('text'),
      name: '',
      kind: { type: 'text' },
      range: { start, end: start + (scene ? scene.range.end - scene.range.start : 0) },
      locked: false,
      visible: true,
      blend: 'normal',
      props: values,
    })
    this.it = { layer: null, full: [1, 0, 0, 1, Math.round(x), Math.round(top)], values }
  }
  open(layer: Layer) {
    if (!controls.byId.has(layer.id)) return
    selection.only(layer.id)
    const values = valuesOf(layer)
    this.text = this.#before = wordOf(values.text)
    this.over = false
    this.it = { layer, full: fullOf(layer), values }
  }
  // Hides the layer in the film, because the page shows its text. Each new picture of the film needs this again.
  hide() {
    const layer = !this.over && film.layer(this.it?.layer?.id ?? '')
    if (layer) preview.show([setValue(layer, 'opacity', 0, samples.time(layer))])
  }

  type(text: string) {
    this.text = text
    const layer = this.it?.layer
    const made = draft.layer
    if (!text.trim()) forgetTyped()
    else if (layer) keepTyped('글 바꾸기', layer.id, setText(layer, text, samples.time(layer)))
    else if (made) keepTyped('글 쓰기', film.board(player.scene)?.id ?? '', this.#adding(made, text))
  }
  // Puts the text into the film while the user goes on with it.
  keep() {
    const { it, text } = this
    if (it && !this.over && text !== this.#before && text.trim()) this.#keeping = this.#keep(it, text)
  }
  #keeping = Promise.resolve()
  async #keep(it: Written, text: string) {
    const before = this.#before
    this.#before = text
    const id = (it.layer ?? draft.layer!).id
    if (it.layer) await film.change('글 바꾸기', setText(it.layer, text, samples.time(it.layer)))
    else {
      const made = draft.layer!
      it.values = made.props!
      draft.end()
      await this.#add(made, text)
    }
    it.layer = film.layer(id) ?? null
    if (!it.layer) this.#before = before
    else if (this.it === it && !this.over) {
      this.hide()
      if (this.text === text) forgetTyped()
      else this.type(this.text)
    }
  }

  #ending = Promise.resolve()
  // Resolves when the film has the text, whoever ended it.
  end(): Promise<void> {
    if (this.it && !this.over) this.#ending = this.#end(this.it, this.text)
    return this.#ending
  }
  async #end(it: Written, text: string) {
    this.over = true
    forgetTyped()
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur() // the next keys are for the page
    editor.tool = 'select'
    placer.told = ''
    const made = draft.layer
    if (made?.props) it.values = made.props // until the film has them
    draft.end()
    await this.#keeping
    const { layer } = it
    if (text === this.#before || (!text.trim() && !layer)) {
      this.it = null
      if (layer) preview.drop()
      return
    }
    if (!layer) await this.#add(made!, text)
    else if (text.trim()) await film.change('글 바꾸기', setText(layer, text, samples.time(layer)))
    else await film.change('글 지우기', [{ op: 'remove_layer', layer: layer.id, with_children: true }])
    preview.done()
    await controls.caughtUp()
    if (this.it === it) this.it = null
  }
  #adding({ id, kind, range, props }: Layer, text: string): Command[] {
    const artboard = film.board(player.scene)?.id
    const name = nameOfText(text)
    return artboard ? [{ op: 'add_layer', id, artboard, name, kind, range, props: { ...props, text: { text } } }] : []
  }
  async #add(made: Layer, text: string) {
    const commands = this.#adding(made, text)
    if (!commands.length) return
    try {
      await film.edit('글 쓰기', [...(await fontForText()), ...commands])
      selection.only(made.id)
    } catch (failure) {
      floating.complain(refusal(failure).message)
    }
  }
}
export const writing = new Writing()
