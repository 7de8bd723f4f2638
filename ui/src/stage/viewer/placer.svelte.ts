// Moves, resizes and rotates the selected layers and their anchors. Drags are shown live and become a single edit at
// their end.
import { copyLayers } from '../../film/actions/copies'
import { keysOf, listOf, type Layer, type PropPath, type Value } from '../../film/document/document'
import { setValue } from '../../film/edits/edits'
import type { Command } from '../../film/document/command'
import { film } from '../../film/film.svelte'
import { preview } from '../../film/preview'
import { samples } from '../../film/keys/samples.svelte'
import { selection } from '../../film/selection.svelte'
import { editor } from '../../film/ui.svelte'
import { drag } from '../../kit/picture/drag'
import { numberText } from '../../kit/fields/expression'
import {
  apply,
  bounds,
  inside,
  invert,
  multiply,
  ownMatrix,
  type Matrix,
  type Placement,
  type Point,
} from '../../kit/picture/geometry'
import { handlePoint, lineUp, snapStep } from '../../kit/picture/handles'
import { controls, groupsOf, isSeen, parentsOf } from './controls.svelte'
import { anchored, frameOf, grown, moved, resize, together, turned, type Frame } from '../../kit/picture/placing'
import { placementOf, placingProps } from '../../film/edits/placing'
import { fullOf, parentOf, valuesOf } from './values.svelte'
import { view } from './view.svelte'

// Groups draw nothing themselves, so their outline surrounds their layers. If nothing is visible, as of a line before it
// is drawn, only the anchor has a place.
export function outlineOf(layer: Layer): Point[] | null {
  const own = controls.byId.get(layer.id)
  if (own && (own.plane || isSeen(own))) return own.points
  const inner = layer.kind.type === 'group' ? controls.entries.filter(({ id }) => groupsOf(id).includes(layer.id)) : []
  const seen = inner.filter(isSeen).flatMap(entry => entry.points)
  if (seen.length) return frameOf(seen, fullOf(layer))?.corners ?? null
  const { x, y } = placementOf(valuesOf(layer))
  return own || inner.length ? [apply(parentOf(layer), [x, y])] : null
}

// Whether a press here drags a selected layer: on its visible area, even below other layers, or elsewhere in its box
// unless another layer is visible there. Layers that surround the whole box are only its background.
export function isHeld(layer: Layer, at: Point): boolean {
  const hits = controls.under(at)
  if (hits.some(({ id }) => id === layer.id || groupsOf(id).includes(layer.id))) return true
  const outline = outlineOf(layer)
  return !!outline && inside(outline, at) && (!hits[0] || outline.every(corner => inside(hits[0]!.points, corner)))
}

// Returns the same box in the layer's coordinates.
export function ownBox(layer: Layer) {
  const [outline, back] = [outlineOf(layer), invert(fullOf(layer))]
  return outline && back ? bounds(outline.map(point => apply(back, point))) : null
}

// Returns it in the pixels of the layer's picture.
export function pixelBox(layer: Layer) {
  const entry = controls.byId.get(layer.id)
  const back = entry && invert(entry.matrix)
  return back ? bounds(entry.points.map(point => apply(back, point))) : null
}

// Returns the anchor for a new group: the centre of the visible parts of its layers, in their parent's coordinates.
export function middleOf(layers: Layer[]): Point | null {
  const points = layers.flatMap(layer => outlineOf(layer) ?? [])
  const back = points.length ? invert(parentOf(layers[0]!)) : null
  if (!back) return null
  const { left, top, right, bottom } = bounds(points)
  const [x, y] = apply(back, [(left + right) / 2, (top + bottom) / 2])
  return [Math.round(x), Math.round(y)]
}

// Returns the size of rectangles, ellipses and solids, unless drawn shapes replace them.
function sizeOf(layer: Layer, values: Record<string, Value | undefined>): Point | null {
  const size = [values['size.width'], values['size.height']]
  const own = /^(shape|solid)$/.test(layer.kind.type) && !listOf(layer, 'shapes').length
  return own && size.every(side => typeof side === 'number') ? (size as Point) : null
}
// Rounds a step so that an edge ends up on whole pixels. Text, curves and rotated layers have no such edges, so their
// step itself is rounded.
function onPixels(layer: Layer, edge: number, by: number): number {
  const upright = Math.abs(2 * edge - Math.round(2 * edge)) < 0.01
  return layer.kind.type !== 'text' && upright ? Math.round(edge + by) - edge : Math.round(by)
}
const near = 6 // page pixels within which things snap

export interface Shown {
  layer: Layer
  frame: Frame
  placement: Placement
  parent: Matrix
}

class Placer {
  #next = $state.raw(new Map<string, Placement>()) // new placements that aren't in the film yet
  guides = $state.raw<{ x: number[]; y: number[] }>({ x: [], y: [] })
  told = $state('')

  readonly shown = $derived.by((): Shown[] => {
    if (!controls.current || !editor.handles.value) return []
    return selection.layers.flatMap(layer => {
      const [control, outline] = [controls.byId.get(layer.id), outlineOf(layer)]
      if (!outline || control?.plane) return []
      const parent = parentOf(layer)
      const placement = placementOf(valuesOf(layer))
      const frame = frameOf(outline, multiply(parent, ownMatrix(placement)))
      const next = this.#next.get(layer.id)
      if (!frame || !next) return frame ? [{ layer, frame, placement, parent }] : []
      const full = multiply(parent, ownMatrix(next))
      const { left, top, right, bottom } = frame.box
      const corners = (
        [
          [left, top],
          [right, top],
          [right, bottom],
          [left, bottom],
        ] as Point[]
      ).map(point => apply(full, point))
      return [{ layer, frame: { ...frame, corners, full }, placement: next, parent }]
    })
  })

  // The box around several selected layers.
  readonly around = $derived(this.shown.length > 1 ? bounds(this.shown.flatMap(({ frame }) => frame.corners)) : null)

  #commands(all: Iterable<[string, Placement]> = this.#next): Command[] {
    return [...all].flatMap(([id, wanted]) => {
      const layer = film.layer(id)
      if (!layer) return []
      const values = valuesOf(layer)
      const [old, size] = [placementOf(values), sizeOf(layer, values)]
      const scaled = Math.abs(wanted.scaleX - old.scaleX) + Math.abs(wanted.scaleY - old.scaleY) > 1e-6
      const own = size && scaled && old.scaleX && old.scaleY ? grown(old, wanted, size) : null
      const next = own?.placement ?? wanted
      const set = (prop: string, value: number) => setValue(layer, prop, value, samples.time(layer))
      return [
        ...(own
          ? ['size.width', 'size.height'].flatMap((prop, axis) => {
              const side = Number(own.size[axis]!.toFixed(2))
              return side === size![axis] ? [] : [set(prop, side)]
            })
          : []),
        ...(Object.entries(placingProps) as [keyof typeof placingProps, string][]).flatMap(([member, prop]) => {
          const value = Number((next[member] ?? 0).toFixed(member.startsWith('scale') ? 4 : 2))
          return Math.abs(value - (old[member] ?? 0)) > 1e-6 ? [set(prop, value)] : []
        }),
      ]
    })
  }
  #show(next: [string, Placement][]) {
    this.#next = new Map(next)
    const commands = this.#commands()
    samples.during(commands)
    preview.show(
      commands,
      next.flatMap(([id, placement]) => {
        const layer = film.layer(id)
        return layer ? [{ id, matrix: multiply(view.board, multiply(parentOf(layer), ownMatrix(placement))) }] : []
      }),
    )
  }
  // Runs a drag. `move` returns the new placements.
  #run(
    event: PointerEvent,
    target: SVGElement,
    label: string,
    move: (at: Point, event: PointerEvent) => [string, Placement][],
    clicked?: () => void,
    copied: () => Layer[] = () => [], // layers to copy: the copies get the new placements
  ) {
    drag(
      event,
      event => this.#show(move(view.at(event), event)),
      async (kept, moved) => {
        this.guides = { x: [], y: [] }
        this.told = ''
        const mine = this.#next
        const commands = kept && moved ? this.#commands() : []
        if (kept && !moved) clicked?.()
        if (commands.length) {
          const layers = copied()
          await (layers.length ? this.#copy(layers, commands) : film.change(label, commands))
          preview.done()
          await controls.caughtUp()
        } else if (moved) preview.drop()
        samples.during([])
        // The next drag may have begun already.
        if (this.#next === mine) this.#next = new Map()
      },
      target,
    )
  }

  #copy(layers: Layer[], moves: Command[]) {
    const { ids, commands } = copyLayers(layers)
    const made = moves.map(command => {
      const path = command.path as PropPath
      return { ...command, path: { ...path, target: ids.get(path.target)! } } as Command
    })
    return selection.expect([...ids.values()], film.change('레이어 복사', [...commands, ...made]))
  }

  // Lines to which edges and centres snap: those of the film and of other layers.
  lines(axis: 'x' | 'y'): number[] {
    const [low, high] = axis === 'x' ? (['left', 'right'] as const) : (['top', 'bottom'] as const)
    const size = axis === 'x' ? view.paper.width : view.paper.height
    const others = controls.entries
      .filter(isSeen)
      .filter(({ id }) => !selection.set.has(id) && ![...parentsOf(id)].some(parent => selection.set.has(parent)))
      .slice(0, 60)
      .map(entry => bounds(entry.points))
    return [0, size / 2, size, ...others.flatMap(box => [box[low], (box[low] + box[high]) / 2, box[high]])]
  }
  // Snaps a single point to these lines.
  snapped([x, y]: Point, event: PointerEvent): Point {
    if (!editor.snapping.value || event.ctrlKey) {
      this.guides = { x: [], y: [] }
      return [x, y]
    }
    const reach = near / view.scale
    const [nearX, nearY] = [snapStep([x, x], this.lines('x'), reach), snapStep([y, y], this.lines('y'), reach)]
    this.guides = { x: nearX ? [nearX.line] : [], y: nearY ? [nearY.line] : [] }
    return [x + (nearX?.by ?? 0), y + (nearY?.by ?? 0)]
  }

  // Without the children of selected layers, which move with them.
  #movable = () =>
    selection.layers
      .filter(layer => !layer.locked && outlineOf(layer) && !(layer.parent && selection.set.has(layer.parent)))
      .map(
        layer =>
          this.shown.find(shown => shown.layer === layer) ?? {
            layer,
            frame: null,
            placement: placementOf(valuesOf(layer)),
            parent: parentOf(layer),
          },
      )

  move(event: PointerEvent, target: SVGElement, clicked?: () => void) {
    const start = view.at(event)
    const layers = this.#movable()
    let copying = false
    const box = bounds(layers.flatMap(({ layer, frame }) => frame?.corners ?? outlineOf(layer)!))
    const [xs, ys] = [this.lines('x'), this.lines('y')]
    this.#run(
      event,
      target,
      '위치 옮기기',
      (at, event) => {
        copying = event.altKey
        let [dx, dy] = [Math.round(at[0] - start[0]), Math.round(at[1] - start[1])]
        if (event.shiftKey) Math.abs(dx) > Math.abs(dy) ? (dy = 0) : (dx = 0)
        this.guides = { x: [], y: [] }
        if (editor.snapping.value && !event.ctrlKey) {
          const reach = near / view.scale
          const x = dx || !event.shiftKey ? snapStep([box.left + dx, box.right + dx], xs, reach) : null
          const y = dy || !event.shiftKey ? snapStep([box.top + dy, box.bottom + dy], ys, reach) : null
          // Edges of text are between pixels, but layers move in whole ones.
          if (x) dx = Math.round(dx + x.by)
          if (y) dy = Math.round(dy + y.by)
          this.guides = { x: x ? [x.line] : [], y: y ? [y.line] : [] }
        }
        const next = layers.map(({ layer, placement, parent }): [string, Placement] => [
          layer.id,
          moved(placement, parent, [dx, dy]),
        ])
        const last = next.at(-1)?.[1]
        if (last) this.told = `${numberText(last.x, 0)}, ${numberText(last.y, 0)}`
        return next
      },
      clicked,
      () => (copying ? layers.map(({ layer }) => layer) : []),
    )
  }

  // Moves by arrow keys. Steps that arrive while the film is changing are combined.
  #steps: Point = [0, 0]
  #stepping = false
  async nudge([x, y]: Point) {
    this.#steps = [this.#steps[0] + x, this.#steps[1] + y]
    if (this.#stepping) return
    this.#stepping = true
    while (this.#steps.some(Boolean)) {
      const [by, layers] = [this.#steps, this.#movable()]
      this.#steps = [0, 0]
      await this.#shift('위치 옮기기', layers, () => by)
      if (layers.some(({ layer }) => keysOf(layer, 'position.x').length + keysOf(layer, 'position.y').length))
        await controls.caughtUp()
    }
    this.#stepping = false
  }
  #shift(label: string, layers: Pick<Shown, 'layer' | 'placement' | 'parent'>[], by: (index: number) => Point) {
    const commands = this.#commands(
      layers.map(({ layer, placement, parent }, index) => [layer.id, moved(placement, parent, by(index))]),
    )
    return commands.length ? film.change(label, commands) : null
  }
  // Uses the visible parts, because positions are at the corner of a text but at the centre of a picture. A single
  // layer is aligned to the film.
  align(label: string, axis: 'x' | 'y', mode: string) {
    const layers = this.#movable()
    if (!layers.length) return
    const { width, height } = view.paper
    const boxes = layers.map(({ layer }): [number, number] => {
      const { left, right, top, bottom } = bounds(outlineOf(layer)!)
      return axis === 'x' ? [left, right] : [top, bottom]
    })
    const steps = lineUp(boxes, mode, layers.length > 1 ? undefined : [0, axis === 'x' ? width : height])
    this.#shift(label, layers, index => {
      const by = onPixels(layers[index]!.layer, boxes[index]![0], steps[index]!)
      return axis === 'x' ? [by, 0] : [0, by]
    })
  }

  size(event: PointerEvent, { layer, frame, placement }: Shown, handle: Point, clicked?: () => void) {
    const straight = Math.abs(frame.full[1]) < 1e-6 && Math.abs(frame.full[2]) < 1e-6
    const [grip, size] = [handlePoint(frame, handle), sizeOf(layer, valuesOf(layer))]
    const start = view.at(event)
    this.#run(
      event,
      event.currentTarget as SVGElement,
      '크기 바꾸기',
      (at, event) => {
        let to: Point = [grip[0] + at[0] - start[0], grip[1] + at[1] - start[1]]
        if (straight && !event.shiftKey) to = this.snapped([Math.round(to[0]), Math.round(to[1])], event)
        const next = resize(placement, frame, handle, to, event.shiftKey, event.altKey)
        const own = size && grown(placement, next, size).size
        this.told = own
          ? `${numberText(own[0], 0)} × ${numberText(own[1], 0)}`
          : `${numberText(next.scaleX * 100, 0)}%, ${numberText(next.scaleY * 100, 0)}%`
        return [[layer.id, next]]
      },
      clicked,
    )
  }
  // Several layers are scaled and rotated around their common box, and keep their shapes.
  sizeAll(event: PointerEvent, handle: Point, clicked?: () => void) {
    const [layers, box] = [this.#movable(), this.around!]
    const corner = ([x, y]: Point): Point => [x < 0 ? box.left : box.right, y < 0 ? box.top : box.bottom]
    const [grip, start] = [corner(handle), view.at(event)]
    this.#run(
      event,
      event.currentTarget as SVGElement,
      '크기 바꾸기',
      (at, event) => {
        const fixed: Point = event.altKey
          ? [(box.left + box.right) / 2, (box.top + box.bottom) / 2]
          : corner([-handle[0], -handle[1]])
        const ratio = (axis: 0 | 1) => {
          const length = grip[axis] - fixed[axis]
          return length ? (length + at[axis] - start[axis]) / length : 0
        }
        const scale = Math.max(0.01, ratio(0), ratio(1))
        this.told = `${numberText(scale * 100, 0)}%`
        return layers.map(({ layer, placement, parent }) => [layer.id, together(placement, parent, fixed, { scale })])
      },
      clicked,
    )
  }
  turnAll(event: PointerEvent, clicked?: () => void) {
    const [layers, { left, top, right, bottom }] = [this.#movable(), this.around!]
    const middle: Point = [(left + right) / 2, (top + bottom) / 2]
    const angle = ([x, y]: Point) => (Math.atan2(y - middle[1], x - middle[0]) * 180) / Math.PI
    const start = angle(view.at(event))
    this.#run(
      event,
      event.currentTarget as SVGElement,
      '회전',
      (at, event) => {
        const by = ((angle(at) - start + 540) % 360) - 180
        const degrees = event.shiftKey ? Math.round(by / 15) * 15 : by
        this.told = `${numberText(degrees, 1)}°`
        return layers.map(({ layer, placement, parent }) => [
          layer.id,
          together(placement, parent, middle, { degrees }),
        ])
      },
      clicked,
    )
  }
  turn(event: PointerEvent, { layer, frame, placement }: Shown, clicked?: () => void) {
    const start = view.at(event)
    this.#run(
      event,
      event.currentTarget as SVGElement,
      '회전',
      (at, event) => {
        const next = turned(placement, frame.full, start, at, event.shiftKey)
        this.told = `${numberText(next.rotation, 1)}°`
        return [[layer.id, next]]
      },
      clicked,
    )
  }
  // The anchor snaps to the corners, edges and centre of the box.
  anchor(event: PointerEvent, { layer, frame, placement, parent }: Shown) {
    const places = [-1, 0, 1].flatMap(x => [-1, 0, 1].map(y => handlePoint(frame, [x, y])))
    this.#run(event, event.currentTarget as SVGElement, '기준점 옮기기', (at, event) => {
      const near =
        editor.snapping.value && !event.ctrlKey
          ? places.find(place => Math.hypot(place[0] - at[0], place[1] - at[1]) * view.scale < 8)
          : undefined
      const next = anchored(placement, frame.full, parent, near ?? at)
      this.told = `${numberText(next.anchorX, 0)}, ${numberText(next.anchorY, 0)}`
      return [[layer.id, next]]
    })
  }
}
export const placer = new Placer()
