// Handles drags on the canvas. They are shown live and become one undo step when the pointer is released.
import { soon } from '../../kit/picture/canvas'
import { drag } from '../../kit/picture/drag'
import { numberText } from '../../kit/fields/expression'
import { bounds, invert, turn, type Point } from '../../kit/picture/geometry'
import { handlePoint } from '../../kit/picture/handles'
import { clock } from '../clock.svelte'
import { desk } from '../desk.svelte'
import { boxOnCanvas, cornerOf, cornersOnCanvas, identity, placeOfWay, union, type Box } from '../document/boxes'
import type { Command } from '../document/commands'
import { drawCommand, frameUnder, type DrawingTool } from '../document/drawing'
import { edit } from '../document/edit'
import { nodeOf, parentOf, wayTo } from '../document/tree'
import { touchedBy } from '../picture/pick'
import { free } from '../selection'
import { ui } from '../ui.svelte'
import { moved, resized, scaled, stretched, turned } from './placing'
import { aroundIn, drawnBetween, gapsBetween, guideOf, snapBox, type Around, type Gap, type Guide } from './snapping'
import { view } from './view.svelte'

const near = 6 // px of the page within which things snap
const kinds: Record<DrawingTool, string> = {
  rectangle: '사각형',
  ellipse: '타원',
  line: '선',
  arrow: '화살표',
  polygon: '다각형',
  star: '별',
  frame: '프레임',
}
const whole = (value: number) => Math.round(value)

type Surface = Element & GlobalEventHandlers

class Hand {
  busy = $state(false)
  guides = $state.raw<Guide[]>([])
  gaps = $state.raw<Gap[]>([])
  told = $state('')
  band = $state.raw<{ from: Point; to: Point } | null>(null)

  #run(
    event: PointerEvent,
    target: Surface,
    label: string,
    move: (at: Point, event: PointerEvent) => readonly Command[],
    clicked?: () => void,
    kept?: () => void,
  ) {
    let last: readonly Command[] = []
    let newest: PointerEvent | null = null
    let stop: (() => void) | null = null
    const show = () => {
      stop = null
      if (!newest) return
      const next = move(view.at(newest), newest)
      newest = null
      if (desk.show(next)) last = next
      stop = soon(show)
    }
    this.busy = true
    // Handles the first move at once, then one for each frame, because some pointers report far more positions than can
    // be drawn.
    drag(
      event,
      event => {
        newest = event
        if (!stop) show()
      },
      (keeps, went) => {
        stop?.()
        show()
        stop?.()
        this.busy = false
        this.guides = []
        this.gaps = []
        this.told = ''
        if (keeps && went && desk.add(last[0]?.op === 'duplicate' ? '복제' : label, last)) kept?.()
        else desk.drop()
        if (keeps && !went) clicked?.()
      },
      target,
    )
  }

  // Returns the step by which a box snaps to nearby lines, and always to whole pixels.
  #snap(box: Box, around: Around, by: Point, event: PointerEvent): Point {
    const next = { ...box, x: box.x + by[0], y: box.y + by[1] }
    const { parent, others } = around
    const all = parent ? [parent, ...others] : others
    this.guides = []
    this.gaps = []
    const result: Point = [whole(next.x) - box.x, whole(next.y) - box.y]
    if (!ui.snapping.value || event.ctrlKey) return result
    const reach = near / view.now.zoom
    const [x, y] = [snapBox(next, around, 'x', reach), snapBox(next, around, 'y', reach)]
    if (x) result[0] = whole(next.x + x.by) - box.x
    if (y) result[1] = whole(next.y + y.by) - box.y
    const there = { ...box, x: box.x + result[0], y: box.y + result[1] }
    this.guides = [...(x ? [guideOf('x', x.line, there, all)] : []), ...(y ? [guideOf('y', y.line, there, all)] : [])]
    if (ui.measuring.value && parent)
      this.gaps = gapsBetween(there, parent, [...(x ? ['x' as const] : []), ...(y ? ['y' as const] : [])])
    return result
  }
  // Does the same for a single point.
  #snapPoint(point: Point, around: Around, event: PointerEvent): Point {
    const [x, y] = this.#snap({ x: 0, y: 0, w: 0, h: 0 }, around, point, event)
    this.gaps = []
    return [x, y]
  }

  move(event: PointerEvent, target: Surface, clicked?: () => void) {
    const ids = free()
    const { design } = desk.history
    const start = view.at(event)
    const box = union(ids.map(id => boxOnCanvas(design, id)))
    if (!ids.length || !box)
      return void drag(
        event,
        () => {},
        (kept, went) => kept && !went && clicked?.(),
        target,
      )
    const home = parentOf(design, ids[0]!)
    const around = aroundIn(design, home?.id ?? null, ids, view.box)
    const aroundCopy = aroundIn(design, home?.id ?? null, [], view.box) // a copy also snaps to its original
    // Nodes can be dragged from one frame to another. Whole frames and nodes in groups stay with their parent.
    const travels = home?.kind !== 'group' && ids.every(id => nodeOf(design, id)!.kind !== 'frame' || home)
    const skip = new Set(ids)
    const { time } = clock
    const corner = cornerOf(nodeOf(design, ids[0]!)!)
    const place = placeOfWay(wayTo(design, ids[0]!).slice(0, -1))
    const back = invert(place)
    this.#run(
      event,
      target,
      '옮기기',
      (at, event) => {
        let by: Point = [at[0] - start[0], at[1] - start[1]]
        if (event.shiftKey) by = Math.abs(by[0]) > Math.abs(by[1]) ? [by[0], 0] : [0, by[1]]
        by = this.#snap(box, event.altKey ? aroundCopy : around, by, event)
        if (event.shiftKey) by[Math.abs(at[0] - start[0]) > Math.abs(at[1] - start[1]) ? 1 : 0] = 0
        // Whole pixels count in the parent, which may itself be rotated.
        const step = turn(back ?? identity, by).map((value, axis) =>
          Math.abs(value) < 1e-6 ? 0 : whole(corner[axis]! + value) - corner[axis]!,
        ) as Point
        if (back) by = turn(place, step)
        const commands: Command[] = event.altKey
          ? [{ op: 'duplicate' as const, ids, by: step }]
          : [...moved(design, ids, by, time)]
        if (travels && !event.ctrlKey) {
          const into = frameUnder(design, at, skip)
          if (into !== (home?.id ?? null))
            commands.push({ op: 'move', ids: event.altKey ? edit(design, commands).created : ids, parent: into })
        }
        this.told = corner.map((value, axis) => numberText(value + step[axis]!)).join(', ')
        return commands
      },
      clicked,
    )
  }

  size(event: PointerEvent, handle: Point, clicked?: () => void) {
    const ids = free()
    const { design } = desk.history
    const from = union(ids.map(id => boxOnCanvas(design, id)))
    if (!from) return
    const corners =
      ids.length === 1
        ? cornersOnCanvas(design, ids[0]!)
        : ([
            [from.x, from.y],
            [from.x + from.w, from.y],
            [from.x + from.w, from.y + from.h],
            [from.x, from.y + from.h],
          ] as Point[])
    const start = view.at(event)
    const grip = handlePoint({ corners }, handle)
    const upright = Math.abs(corners[0]![1] - corners[1]![1]) < 1e-6
    const around = aroundIn(design, parentOf(design, ids[0]!)?.id ?? null, ids, view.box)
    this.#run(
      event,
      event.currentTarget as Surface,
      '크기 바꾸기',
      (at, event) => {
        let to: Point = [grip[0] + at[0] - start[0], grip[1] + at[1] - start[1]]
        if (upright && !event.shiftKey) to = this.#snapPoint(to, around, event)
        this.guides = this.guides.filter(guide => handle[guide.axis === 'x' ? 0 : 1])
        const commands =
          ids.length === 1
            ? resized(design, ids[0]!, handle, to, event.shiftKey, event.altKey)
            : scaled(design, ids, from, pulled(from, handle, to, event.shiftKey, event.altKey), event.shiftKey)
        const size = commands.find(command => command.op === 'resize')
        if (size?.op === 'resize') {
          const { w, h } = { ...boxOnCanvas(design, size.id), ...size }
          this.told = `${numberText(w)} × ${numberText(h)}`
        }
        return commands
      },
      clicked,
    )
  }
  stretch(event: PointerEvent, id: string, end: -1 | 1, clicked?: () => void) {
    const { design } = desk.history
    const around = aroundIn(design, parentOf(design, id)?.id ?? null, [id], view.box)
    this.#run(
      event,
      event.currentTarget as Surface,
      '선 바꾸기',
      (at, event) =>
        stretched(design, id, end, event.shiftKey ? at : this.#snapPoint(at, around, event), event.shiftKey),
      clicked,
    )
  }
  turn(event: PointerEvent, clicked?: () => void) {
    const ids = free()
    const { design } = desk.history
    const box = union(ids.map(id => boxOnCanvas(design, id)))
    if (!box) return
    const corners = ids.length === 1 ? cornersOnCanvas(design, ids[0]!) : []
    const about: Point = corners.length ? handlePoint({ corners }, [0, 0]) : [box.x + box.w / 2, box.y + box.h / 2]
    const angle = ([x, y]: Point) => (Math.atan2(y - about[1], x - about[0]) * 180) / Math.PI
    const start = angle(view.at(event))
    const own = ids.length === 1 ? (nodeOf(design, ids[0]!)!.rotation ?? 0) : 0
    const { time } = clock
    this.#run(
      event,
      event.currentTarget as Surface,
      '회전',
      (at, event) => {
        let by = ((angle(at) - start + 540) % 360) - 180
        if (event.shiftKey) by = Math.round((own + by) / 15) * 15 - own
        this.told = `${numberText(own + by, 1)}°`
        return turned(design, ids, about, by, time)
      },
      clicked,
    )
  }

  draw(event: PointerEvent, target: Surface, tool: DrawingTool) {
    const { design } = desk.history
    const around = aroundIn(design, frameUnder(design, view.at(event)), [], view.box)
    const start = view.at(event)
    const corner = this.#snapPoint(start, around, event)
    this.guides = []
    const finish = () => {
      ui.tool = 'select'
    }
    this.#run(
      event,
      target,
      `${kinds[tool]} 그리기`,
      (at, event) => {
        const end = event.shiftKey ? (at.map(whole) as Point) : this.#snapPoint(at, around, event)
        const hasOneSize = event.shiftKey || tool === 'line' || tool === 'arrow'
        const [from, to] = drawnBetween([start, at], [corner, end], hasOneSize, (4 * near) / view.now.zoom)
        this.guides = this.guides.filter(({ axis, at }) => Math.abs(at - to[axis === 'x' ? 0 : 1]) <= 0.5)
        this.told = `${Math.round(Math.abs(to[0] - from[0]) * (event.altKey ? 2 : 1))} × ${Math.round(Math.abs(to[1] - from[1]) * (event.altKey ? 2 : 1))}`
        return [drawCommand(design, { tool, from, to, shift: event.shiftKey, alt: event.altKey })]
      },
      () => {
        // A click without a drag makes a shape of default size.
        const [w, h] = tool === 'frame' ? [600, 840] : [100, tool === 'line' || tool === 'arrow' ? 0 : 100]
        desk.add(`${kinds[tool]} 그리기`, [
          drawCommand(design, { tool, from: corner, to: [corner[0] + w, corner[1] + h] }),
        ])
        finish()
      },
      finish,
    )
  }

  // Starts at an empty place and draws a rectangle that selects everything it touches.
  select(event: PointerEvent, target: Surface, clicked: () => void) {
    const before = event.shiftKey ? desk.selection : []
    const from = view.at(event)
    drag(
      event,
      event => {
        this.band = { from, to: view.at(event) }
        const { left, top, right, bottom } = bounds([from, this.band.to])
        const hit = touchedBy(desk.design, [left, top, right, bottom]).map(node => node.id)
        desk.select([...new Set([...before, ...hit])])
      },
      (kept, went) => {
        this.band = null
        if (kept && !went) clicked()
      },
      target,
    )
  }
}
export const hand = new Hand()

// Returns the box after one of its handles was dragged to another point.
function pulled(box: Box, handle: Point, to: Point, even: boolean, middle: boolean): Box {
  const axes = (
    [
      ['x', 'w'],
      ['y', 'h'],
    ] as const
  ).map(([start, size], at) => {
    const [low, length, side] = [box[start], box[size], handle[at]!]
    const share = middle || !side ? 0.5 : side > 0 ? 0 : 1 // where the fixed point is
    return {
      low,
      length,
      share,
      next: side ? Math.max(1, (to[at]! - low - length * share) * side * (middle ? 2 : 1)) : length,
    }
  })
  const scale = Math.max(...axes.filter((_, at) => handle[at]).map(({ next, length }) => next / (length || 1)))
  const [[x, w], [y, h]] = axes.map(({ low, length, share, next }) => {
    const size = even ? length * scale : next
    return [low + (length - size) * share, size] as const
  }) as [Point, Point]
  return { x, y, w, h }
}
