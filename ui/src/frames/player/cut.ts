// Transitions between clips. Each row tells how the leaving and the arriving clip move at a point of the transition, and which
// share of the picture each of them has. Both shares together are the whole picture.
import type { Transition } from '../../timeline/scene/scene'
import type { Cut } from './order'

export interface CutLook {
  opacity?: number
  transform?: string
  clip?: string
  filter?: string
  blur?: number // pixels
}
type Pair = readonly [leaves: CutLook, arrives: CutLook]
interface Way {
  moves?: Pair
  shares?: Pair
}
interface Size {
  width: number // of the scene
  height: number
  scale: number // display pixels for each of its pixels
}
type Ways = (k: number, dir: Transition['dir'], size: Size) => Way

const sides = { left: [-1, 0], right: [1, 0], up: [0, -1], down: [0, 1] } as const
const side = (dir: Transition['dir']) => sides[dir as keyof typeof sides] ?? sides.left
// Parts of a clip that lie outside the picture don't come into view.
const move = ([x, y]: readonly [number, number], part: number): CutLook => ({
  transform: `translate(${x * part * 100}%, ${y * part * 100}%)`,
  clip: 'inset(0)',
})
const within = (k: number, from: number, to: number) => Math.min(1, Math.max(0, (k - from) / (to - from)))
const soft = (k: number) => k * k * (3 - 2 * k)
// How far an edge has moved over the picture. It always lies between two pixels, or the ground of the scene would shine through.
function passed(k: number, dir: Transition['dir'], { width, height, scale }: Size): number {
  const pixels = scale * (side(dir)[0] ? width : height)
  return Math.round(soft(k) * pixels) / pixels
}
const fade = (k: number): Pair => [{ opacity: 1 - k }, { opacity: k }]

// Hides this part of the picture, beginning at the given side.
const without = ([x, y]: readonly [number, number], part: number): CutLook => ({
  clip: `inset(${[y < 0, x > 0, y > 0, x < 0].map(at => (at ? `${part * 100}%` : 0)).join(' ')})`,
})
const wipe = (part: number, dir: Transition['dir']): Pair => {
  const [x, y] = side(dir)
  return [without([-x, -y], part), without([x, y], 1 - part)]
}
// Shows the picture within a circle, and outside it. At 1, the circle reaches the corners.
const circle = (part: number, { width, height }: Size): Pair => {
  const radius = (part * Math.hypot(width, height)) / 2,
    arc = `a${radius} ${radius} 0 0 1`,
    ring = `M${width / 2 - radius} ${height / 2}${arc} ${2 * radius} 0${arc} ${-2 * radius} 0Z`
  return [{ clip: `path("${ring}")` }, { clip: `path(evenodd, "M0 0H${width}V${height}H0Z${ring}")` }]
}

const toBlack = (part: number) => `brightness(${1 - part})`
const toWhite = (part: number) => `invert(1) ${toBlack(part)} invert(1)`
const dip =
  (toward: typeof toBlack): Ways =>
  k => ({
    moves: [{ filter: toward(within(k, 0, 0.5)) }, { filter: toward(within(k, 1, 0.5)) }],
    shares: fade(within(k, 0.25, 0.75)),
  })
// The leaving clip stays until the arriving one is complete, since that doesn't always fill the picture before.
const zoom =
  (leaves: number, arrives: number): Ways =>
  k => ({
    moves: [
      { transform: `scale(${1 + leaves * soft(k)})` },
      { transform: `scale(${1 + arrives * (1 - soft(within(k, 0, 0.7)))})`, opacity: within(k, 0, 0.7) },
    ],
    shares: [{ opacity: 1 - soft(within(k, 0.7, 1)) }, {}],
  })

const kinds: Record<Transition['kind'], Ways> = {
  dissolve: k => ({ shares: fade(k) }),
  'dip-black': dip(toBlack),
  'dip-white': dip(toWhite),
  push: (k, dir, size) => {
    const part = passed(k, dir, size)
    return { moves: [move(side(dir), part), move(side(dir), part - 1)] }
  },
  slide: (k, dir, size) => {
    const part = passed(k, dir, size)
    return { moves: [{}, move(side(dir), part - 1)], shares: [wipe(part, dir)[0], {}] }
  },
  wipe: (k, dir, size) => ({ shares: wipe(passed(k, dir, size), dir) }),
  iris: (k, dir, size) => {
    if (dir === 'close') return { shares: circle(1 - soft(k), size) }
    const [inside, outside] = circle(soft(k), size)
    return { shares: [outside, inside] }
  },
  'zoom-in': zoom(0.6, -0.3),
  'zoom-out': zoom(-0.3, 0.6),
  blur: (k, _, { width, height }) => {
    const blur = Math.sin(k * Math.PI) * 0.03 * Math.min(width, height)
    return { moves: [{ blur }, { blur }], shares: fade(soft(k)) }
  },
}
// What hides what, as far as a transition depends on it.
interface Relation {
  isHidden: boolean // this clip, by the other one
  isGround: boolean // the clip is the blurred background of a film
}

// A clip that the other one hides keeps the whole picture. A background also stands still then, since the ground of the scene
// would shine through at its edges.
export function lookOf({ transition, progress, arrives }: Cut, size: Size, { isHidden, isGround }: Relation): CutLook {
  const way = (kinds[transition.kind] ?? kinds.dissolve)(progress, transition.dir, size),
    moves = way.moves?.[+arrives],
    share = way.shares?.[+arrives]
  if (!isHidden) return { ...moves, ...share }
  return isGround ? { filter: moves?.filter } : { ...moves }
}

// Whether the two clips are added up, so that nothing below them shines through. That takes time, and isn't necessary if one of
// them is hidden by the other. When zooming, they overlap instead.
export const isMixed = ({ transition: { kind } }: Cut) => !kind.startsWith('zoom')
