// What a drawing tool is drawing. The page shows it until it is finished and becomes a single edit.
import { listOf, lookOf, type Value } from '../../film/document/document'
import type { Command } from '../../film/document/command'
import { film } from '../../film/film.svelte'
import { newId } from '../../film/edits/ids'
import { freeName } from '../../film/edits/names'
import { planned } from '../../film/agents/plan'
import { player } from '../../film/playing/player.svelte'
import { preview } from '../../film/preview'
import { selection } from '../../film/selection.svelte'
import { editor, type Tool } from '../../film/ui.svelte'
import { drag } from '../../kit/picture/drag'
import { floating } from '../../kit/floating/floating.svelte'
import { bending } from './bending.svelte'
import { controls } from './controls.svelte'
import { bounds, invert, type Point } from '../../kit/picture/geometry'
import { apart } from '../../kit/color/color'
import { distance, ellipse, smoothed, transformed, type Path } from '../../kit/picture/paths'
import { placer } from './placer.svelte'
import { fullOf } from './values.svelte'
import { view } from './view.svelte'

const close = 9 // page pixels around the first point in which a click closes the path

class Drafts {
  box = $state.raw<{ tool: Tool; from: Point; to: Point } | null>(null)
  path = $state.raw<Path | null>(null) // drawn with the pen, the pencil or the mask tool
  leaving = $state.raw<Path | null>(null) // finished, but not in the film yet
  #masks = false
  hover = $state.raw<Point | null>(null) // where a click would add the next point

  down(event: PointerEvent, target: SVGElement) {
    const { tool } = editor
    if (tool === 'pen' || tool === 'mask') return this.#point(event, target)
    if (tool === 'pencil') return this.#pencil(event, target)
    // Boxes are aligned to whole pixels.
    const at = (event: PointerEvent) => placer.snapped(view.at(event), event).map(Math.round) as Point
    const start = at(event)
    drag(
      event,
      event => {
        let [from, to] = [start, at(event)]
        if (event.shiftKey) to = tool === 'line' || tool === 'arrow' ? octant(from, to) : square(from, to)
        if (event.altKey) from = [2 * from[0] - to[0], 2 * from[1] - to[1]]
        this.box = { tool, from, to }
        placer.told = `${Math.round(Math.abs(to[0] - from[0]))} × ${Math.round(Math.abs(to[1] - from[1]))}`
      },
      async (kept, moved) => {
        placer.guides = { x: [], y: [] }
        placer.told = ''
        const { box } = this
        if (kept && moved && box) await add(tool, [box.from, box.to])
        if (this.box === box) this.box = null // otherwise the next one is being drawn already
      },
      target,
    )
  }

  #pencil(event: PointerEvent, target: SVGElement) {
    const line: Point[] = [view.at(event)]
    drag(
      event,
      event => {
        const next = event.getCoalescedEvents?.() ?? [event]
        for (const each of next.length ? next : [event]) line.push(view.at(each))
        this.path = { closed: false, points: line.map(pos => ({ pos })) }
      },
      async (kept, moved) => {
        const closed = distance(line[0]!, line.at(-1)!) * view.scale < close && line.length > 12
        const { path } = this
        this.path = null
        if (!kept || !moved) return
        this.leaving = path
        await add('pencil', smoothed(closed ? [...line.slice(0, -1), line[0]!] : line, 1.5 / view.scale), closed)
        if (this.leaving === path) this.leaving = null
      },
      target,
    )
  }

  // A click adds a corner, a drag also sets its handles. A mask that begins with a drag is an ellipse.
  #point(event: PointerEvent, target: SVGElement) {
    const masked = editor.tool === 'mask' ? this.#masked(event) : null
    if (editor.tool === 'mask' && !masked) return
    this.#masks = !!masked
    const before = this.path
    const at = placer.snapped(view.at(event), event).map(Math.round) as Point
    placer.guides = { x: [], y: [] }
    const [first] = before?.points ?? []
    const closing = first && before!.points.length > 1 && distance(first.pos, at) * view.scale < close
    if (!closing)
      this.path = { closed: false, points: [...(before?.points ?? []), { pos: at, in: [0, 0], out: [0, 0] }] }
    const round = masked && !before
    drag(
      event,
      event => {
        const to = view.at(event)
        if (round) {
          this.path = ellipse(at, event.shiftKey ? square(at, to) : to)
          preview.show(this.#mask(masked, this.path))
          return
        }
        const out: Point = [to[0] - (closing ? first!.pos : at)[0], to[1] - (closing ? first!.pos : at)[1]]
        const handles = { in: [-out[0], -out[1]] as Point, out }
        const points = [...this.path!.points]
        const index = closing ? 0 : points.length - 1
        points[index] = { ...points[index]!, ...handles }
        this.path = { closed: !!closing, points }
      },
      async (kept, moved) => {
        if (!kept) {
          this.path = before
          return preview.drop()
        }
        if (closing) this.path = { ...this.path!, closed: true }
        if (closing || (round && moved)) await this.finish()
      },
      target,
    )
  }
  #masked(event: PointerEvent) {
    const layer = selection.layer
    if (layer && !layer.locked && controls.byId.has(layer.id)) return layer
    floating.say(layer?.locked ? '잠긴 레이어에는 마스크를 그릴 수 없습니다' : '마스크를 씌울 레이어를 먼저 고르세요')
    event.preventDefault()
    return null
  }
  #mask(layer: NonNullable<typeof selection.layer>, path: Path, id?: string): Command[] {
    const into = invert(fullOf(layer))
    return into
      ? [
          {
            op: 'add_part',
            ...(id && { id }),
            layer: layer.id,
            list: 'masks',
            kind: 'path_mask',
            props: { path: transformed({ ...path, closed: true }, into) as Value },
          },
        ]
      : []
  }

  // Enter, Escape, a double-click or another tool finish a path. Paths that are too short are dropped.
  async finish() {
    const { path } = this
    const layer = this.#masks ? selection.layer : undefined
    this.path = this.hover = null
    if (!path || path.points.length < 2) return
    this.leaving = path
    if (this.#masks) {
      const id = newId('mask')
      if (layer) await film.change('마스크 그리기', this.#mask(layer, path, id))
      preview.done()
      if (editor.tool === 'mask') editor.tool = 'select'
      if (film.parts.has(id)) bending.open(id)
    } else await add('pen', path.points, path.closed)
    if (this.leaving === path) this.leaving = null
  }
  back() {
    const points = this.path?.points.slice(0, -1) ?? []
    this.path = points.length ? { closed: false, points } : null
  }
}
export const drafts = new Drafts()

const square = (from: Point, to: Point): Point => {
  const side = Math.max(Math.abs(to[0] - from[0]), Math.abs(to[1] - from[1]))
  return [from[0] + side * (Math.sign(to[0] - from[0]) || 1), from[1] + side * (Math.sign(to[1] - from[1]) || 1)]
}
function octant(from: Point, to: Point): Point {
  const angle = Math.round(Math.atan2(to[1] - from[1], to[0] - from[0]) / (Math.PI / 4)) * (Math.PI / 4)
  const length = distance(from, to)
  return [from[0] + length * Math.cos(angle), from[1] + length * Math.sin(angle)]
}

const tidy = (value: number) => Math.round(value * 100) / 100

// Returns the colour below the centre of a drawing, or null if there is no single one. Components are ignored, because
// they are mostly transparent.
export function under(points: number[][]): string | null {
  const box = bounds(points.map(([x = 0, y = 0]) => [x, y]))
  const layer = controls
    .under([(box.left + box.right) / 2, (box.top + box.bottom) / 2])
    .flatMap(({ id }) => film.layer(id) ?? [])
    .find(layer => lookOf(layer, film.project.media ?? []) !== 'html')
  if (!layer) return film.project.background
  const fill = listOf(layer, 'shapes').length === 0 ? layer.props?.['fill.color'] : undefined
  return typeof fill === 'string' ? fill : null
}

// Uses the same commands as agents' drawings, with the anchor in the centre.
async function add(tool: Tool, points: Point[] | Path['points'], closed = false) {
  const [board, scene] = [film.board(player.scene), player.scene]
  if (!board || !scene) return
  const start = scene.source_in ?? 0
  const id = newId('layer')
  const list = points.map(point =>
    (Array.isArray(point) ? point : [...point.pos, ...(point.in ?? [0, 0]), ...(point.out ?? [0, 0])]).map(tidy),
  )
  const place = {
    board: board.id,
    range: { start, end: start + scene.range.end - scene.range.start },
    time: player.boardTime,
    find: film.layer,
  }
  const [step] = planned(
    {
      base_revision: film.revision,
      lanes: [{ agent: '', steps: [{ tool, id, points: list, closed, color: apart(under(list)) }] }],
    },
    place,
  )
  const [layer, ...parts] = step!.commands
  const name = freeName(`${layer!.name}`, new Set(board.layers.map(layer => layer.name)))
  const made = film.change(`${layer!.name} 그리기`, [{ ...(layer as Command<'add_layer'>), name }, ...parts])
  // Not later, because the next tool may be chosen before the layer is there.
  if (tool !== 'pen' && tool !== 'pencil') editor.tool = 'select'
  await selection.expect([id], made)
  await controls.caughtUp()
}
