// The messages of a trial run, each below its line of code.
import { RangeSet, StateEffect, StateField, type EditorState } from '@codemirror/state'
import { Decoration, EditorView, GutterMarker, gutterLineClass, WidgetType, type DecorationSet } from '@codemirror/view'
import { mount, unmount } from 'svelte'
import Note, { type LineNote } from './Note.svelte'

class NoteWidget extends WidgetType {
  #shown = new WeakMap<HTMLElement, object>()
  constructor(readonly note: LineNote) {
    super()
  }
  override eq({ note }: NoteWidget) {
    return note === this.note
  }
  toDOM() {
    const holder = document.createElement('div')
    holder.style.display = 'flow-root' // so that its measured height includes the margins inside
    this.#shown.set(holder, mount(Note, { target: holder, props: { note: this.note } }))
    return holder
  }
  override destroy(holder: HTMLElement) {
    void unmount(this.#shown.get(holder)!)
  }
  override ignoreEvent() {
    return true
  }
}

class Numbered extends GutterMarker {
  constructor(override readonly elementClass: string) {
    super()
  }
}
const numbers = { bad: new Numbered('bad'), warn: new Numbered('warn') }
const lines = { bad: Decoration.line({ class: 'bad' }), warn: Decoration.line({ class: 'warn' }) }

interface Shown {
  below: DecorationSet
  beside: RangeSet<GutterMarker>
}
const nothing: Shown = { below: Decoration.none, beside: RangeSet.empty }

function place({ doc }: EditorState, notes: readonly LineNote[]): Shown {
  const known = notes.filter(({ line }) => line >= 1 && line <= doc.lines)
  const look = ({ bad }: LineNote) => (bad ? 'bad' : 'warn')
  return {
    below: Decoration.set(
      known.flatMap(note => {
        const { from, to } = doc.line(note.line)
        const widget = Decoration.widget({ widget: new NoteWidget(note), block: true, side: 1 })
        return [lines[look(note)].range(from), widget.range(to)]
      }),
      true,
    ),
    beside: RangeSet.of(
      known.map(note => numbers[look(note)].range(doc.line(note.line).from)),
      true,
    ),
  }
}

const set = StateEffect.define<readonly LineNote[]>()
const field = StateField.define<Shown>({
  create: () => nothing,
  update({ below, beside }, { changes, effects, state }) {
    const told = effects.find(effect => effect.is(set))
    return told ? place(state, told.value) : { below: below.map(changes), beside: beside.map(changes) }
  },
  provide: field => [
    EditorView.decorations.from(field, ({ below }) => below),
    gutterLineClass.from(field, ({ beside }) => beside),
  ],
})

export function showNotes(view: EditorView, notes: readonly LineNote[]) {
  const effects: StateEffect<unknown>[] = [set.of(notes)]
  if (!view.state.field(field, false)) view.dispatch({ effects: StateEffect.appendConfig.of(field) })
  view.dispatch({ effects })
}
