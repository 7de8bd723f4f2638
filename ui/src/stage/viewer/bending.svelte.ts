// The path whose points are being edited, which belongs to a shape or a mask.
import { keysOf, partLists, type Layer, type Part } from '../../film/document/document'
import { keyAt, setValue } from '../../film/edits/edits'
import type { Command } from '../../film/document/command'
import { film } from '../../film/film.svelte'
import { preview } from '../../film/preview'
import { samples } from '../../film/keys/samples.svelte'
import { selection } from '../../film/selection.svelte'
import { tables } from '../../film/document/tables.svelte'
import { drag } from '../../kit/picture/drag'
import { apply, inside, invert, multiply, ownMatrix, turn, type Matrix, type Point } from '../../kit/picture/geometry'
import {
  nearest,
  pointAt,
  segments,
  transformed,
  withBent,
  withCorner,
  withHandle,
  withMoved,
  type Path,
} from '../../kit/picture/paths'
import { placementOf } from '../../film/edits/placing'
import { placer } from './placer.svelte'
import { fullOf } from './values.svelte'
import { view } from './view.svelte'

interface Bent {
  layer: Layer
  part: Part
  inside: Matrix
}

// The layer's paths, each with the groups around it.
function* pathsOf(layer: Layer): Generator<Bent> {
  function* within(parts: Part[], inside: Matrix): Generator<Bent> {
    for (const part of parts) {
      if (part.kind === 'shape_bezier' || part.kind === 'path_mask') yield { layer, part, inside }
      const matrix = part.kind === 'shape_group' ? multiply(inside, ownMatrix(placementOf(part.props ?? {}))) : inside
      yield* within(part.children ?? [], matrix)
    }
  }
  for (const list of partLists) yield* within(layer.parts?.[list] ?? [], [1, 0, 0, 1, 0, 0])
}

class Bending {
  #id = $state<string | null>(null)
  #draft = $state.raw<Path | null>(null)
  chosen = $state.raw<ReadonlySet<number>>(new Set())

  readonly it = $derived.by((): Bent | null => {
    const layer = this.#id && selection.ids.length === 1 ? selection.layer : undefined
    return (layer && !layer.locked && [...pathsOf(layer)].find(({ part }) => part.id === this.#id)) || null
  })
  readonly path = $derived.by((): Path | null => {
    if (!this.it) return null
    const def = tables.of(this.it.part).find(def => def.name === 'path')
    return this.#draft ?? (def ? (samples.value(this.it.part, def) as Path) : null)
  })
  readonly full = $derived<Matrix>(this.it ? multiply(fullOf(this.it.layer), this.it.inside) : [1, 0, 0, 1, 0, 0])

  open(part: string) {
    this.#id = part
    this.chosen = new Set()
  }
  // Opens the layer's first path, or the next one if a path is already open.
  openLayer(layer: Layer): boolean {
    const ids = [...pathsOf(layer)].map(({ part }) => part.id)
    if (!ids.length) return false
    this.open(ids[(ids.indexOf(this.#id ?? '') + 1) % ids.length]!)
    return true
  }
  close = () => (this.#id = null)

  #into = (event: MouseEvent): Point => apply(invert(this.full) ?? [1, 0, 0, 1, 0, 0], view.at(event))

  // Edits of single points give better descriptions than replacing the whole path, which is only necessary between
  // keys.
  #commands(next: Path, edits: object[]): Command[] {
    const { part } = this.it!
    const [keys, time] = [keysOf(part, 'path'), samples.time(part)]
    const key = keyAt(keys, time, 1e-4)
    if (!edits.length || edits.length > 100 || (keys.length && !key))
      return [setValue(part, 'path', next, key?.time ?? time)]
    return edits.map(edit => ({
      op: 'edit_vertex',
      path: { target: part.id, prop: 'path' },
      edit,
      ...(key && { time: key.time }),
    }))
  }
  async #change(label: string, next: Path, edits: object[] = []) {
    this.#draft = next
    await film.change(label, this.#commands(next, edits))
    preview.done()
    if (this.#draft === next) this.#draft = null
  }
  #run(
    event: PointerEvent,
    label: string,
    move: (event: PointerEvent) => Path,
    edits: () => object[],
    clicked?: () => void,
  ) {
    event.stopPropagation()
    const { part } = this.it!
    drag(
      event,
      event => {
        this.#draft = move(event)
        preview.show([setValue(part, 'path', this.#draft, samples.time(part))])
      },
      (kept, moved) => {
        placer.guides = { x: [], y: [] }
        if (kept && moved && this.#draft) return void this.#change(label, this.#draft, edits())
        if (moved) preview.drop()
        else if (kept) clicked?.()
        this.#draft = null
      },
    )
  }

  vertex(event: PointerEvent, index: number) {
    if (event.button) return
    const path = this.path!
    if (event.shiftKey)
      this.chosen = new Set(
        this.chosen.has(index) ? [...this.chosen].filter(other => other !== index) : [...this.chosen, index],
      )
    else if (!this.chosen.has(index)) this.chosen = new Set([index])
    const start = apply(this.full, path.points[index]!.pos)
    const back = invert(this.full) ?? [1, 0, 0, 1, 0, 0]
    let next = path
    this.#run(
      event,
      '점 옮기기',
      event => {
        const to = placer.snapped(view.at(event), event)
        return (next = withMoved(path, this.chosen, turn(back, [to[0] - start[0], to[1] - start[1]])))
      },
      () => [...this.chosen].map(index => ({ type: 'move', index, pos: next.points[index]!.pos })),
      () => {
        if (!event.shiftKey) this.chosen = new Set([index])
      },
    )
  }
  // Arrow keys move the chosen points, or all of them.
  nudge(by: Point) {
    const { path } = this
    const back = invert(this.full)
    if (!path || !back) return
    const indices = this.chosen.size ? [...this.chosen] : [...path.points.keys()]
    const next = withMoved(path, indices, turn(back, by))
    this.#change(
      '점 옮기기',
      next,
      indices.map(index => ({ type: 'move', index, pos: next.points[index]!.pos })),
    )
  }
  // A mask is dragged as a whole from anywhere inside it.
  holds = (at: Point): boolean =>
    this.it?.part.kind === 'path_mask' &&
    inside(
      segments(transformed(this.path!, this.full)).flatMap(line => [0, 0.25, 0.5, 0.75].map(t => pointAt(line, t))),
      at,
    )
  drag(event: PointerEvent) {
    const path = this.path!
    const all = [...path.points.keys()]
    const start = this.#into(event)
    let next = path
    this.#run(
      event,
      '마스크 옮기기',
      event => {
        const to = this.#into(event)
        return (next = withMoved(path, all, [to[0] - start[0], to[1] - start[1]]))
      },
      () => all.map(index => ({ type: 'move', index, pos: next.points[index]!.pos })),
      this.close,
    )
  }
  handle(event: PointerEvent, index: number, side: 'in' | 'out') {
    if (event.button) return
    const path = this.path!
    const { pos } = path.points[index]!
    this.#run(
      event,
      '곡선 바꾸기',
      event => {
        const to = this.#into(event)
        return withHandle(path, index, side, [to[0] - pos[0], to[1] - pos[1]], event.altKey)
      },
      () => [],
    )
  }
  segment(event: PointerEvent) {
    if (event.button) return
    const path = this.path!
    const place = nearest(path, this.#into(event))
    if (!place) return
    let to: Point = [0, 0]
    this.#run(
      event,
      '곡선 바꾸기',
      event => withBent(path, place.index, place.t, (to = this.#into(event))),
      () => [{ type: 'bend', index: place.index, t: place.t, pos: to }],
      () => (this.chosen = new Set()),
    )
  }
  insert(event: MouseEvent) {
    const place = this.path && nearest(this.path, this.#into(event))
    if (!place) return
    this.chosen = new Set([place.index + 1])
    film.change('점 더하기', this.#commands(this.path!, [{ type: 'insert', index: place.index, t: place.t }]))
  }
  corner(index: number) {
    if (this.path) this.#change('점 바꾸기', withCorner(this.path, index))
  }
  remove() {
    const path = this.path
    if (!path || !this.chosen.size || path.points.length - this.chosen.size < 2) return
    const gone = [...this.chosen].sort((a, b) => b - a)
    this.chosen = new Set()
    this.#change(
      '점 지우기',
      { ...path, points: path.points.filter((_, index) => !gone.includes(index)) },
      gone.map(index => ({ type: 'remove', index })),
    )
  }
}
export const bending = new Bending()
