// Transitions between clips. Each row returns the looks of the leaving and the arriving clip at a point of the transition.
import type { Transition } from '../../timeline/scene/scene'
import type { Cut } from './order'

export interface CutLook {
  opacity?: number
  transform?: string
  clip?: string
  filter?: string
}

type Ways = (k: number, dir: Transition['dir'], unit: number) => [leaves: CutLook, arrives: CutLook]

const sides = { left: [-1, 0], right: [1, 0], up: [0, -1], down: [0, 1] } as const
const side = (dir: Transition['dir']) => sides[dir as keyof typeof sides] ?? sides.left
const move = ([x, y]: readonly [number, number], part: number) => `translate(${x * part * 100}%, ${y * part * 100}%)`
const toBlack = (part: number) => `brightness(${1 - part})`
const toWhite = (part: number) => `invert(1) ${toBlack(part)} invert(1)`
const dip =
  (toward: typeof toBlack): Ways =>
  k => [k < 0.5 ? { filter: toward(k * 2) } : { opacity: 0 }, k < 0.5 ? { opacity: 0 } : { filter: toward(2 - k * 2) }]
const soft = (k: number) => k * k * (3 - 2 * k)

const kinds: Record<Transition['kind'], Ways> = {
  dissolve: k => [{}, { opacity: k }],
  'dip-black': dip(toBlack),
  'dip-white': dip(toWhite),
  push: (k, dir) => [{ transform: move(side(dir), soft(k)) }, { transform: move(side(dir), soft(k) - 1) }],
  slide: (k, dir) => [{}, { transform: move(side(dir), soft(k) - 1) }],
  wipe: (k, dir) => {
    const [x, y] = side(dir),
      hidden = `${(1 - soft(k)) * 100}%`
    const inset = (hidden: string, x: number, y: number) => ({
      clip: `inset(${[y < 0, x > 0, y > 0, x < 0].map(at => (at ? hidden : 0)).join(' ')})`,
    })
    return [inset(`${soft(k) * 100}%`, -x, -y), inset(hidden, x, y)]
  },
  iris: (k, dir) => {
    const circle = (part: number) => ({ clip: `circle(${part * 71}% at 50% 50%)` })
    return dir === 'close' ? [circle(1 - soft(k)), {}] : [{}, circle(soft(k))]
  },
  'zoom-in': k => [
    { transform: `scale(${1 + 0.6 * soft(k)})` },
    { opacity: k, transform: `scale(${0.7 + 0.3 * soft(k)})` },
  ],
  'zoom-out': k => [
    { transform: `scale(${1 - 0.3 * soft(k)})` },
    { opacity: k, transform: `scale(${1.6 - 0.6 * soft(k)})` },
  ],
  blur: (k, _, unit) => {
    const filter = `blur(${Math.sin(k * Math.PI) * 3 * unit}px)`
    return [{ filter }, { opacity: soft(k), filter }]
  },
}

// In these transitions, the leaving clip has to fade out unless the arriving one covers it.
const fades = new Set<Transition['kind']>(['dissolve', 'slide', 'iris', 'zoom-in', 'zoom-out', 'blur'])

// `unit` is a hundredth of the picture's shorter side. `covered` means that the arriving clip hides the leaving one.
export function lookOf({ transition, progress, arrives }: Cut, unit: number, covered: boolean): CutLook {
  const [leaving, arriving] = (kinds[transition.kind] ?? kinds.dissolve)(progress, transition.dir, unit)
  if (arrives) return arriving
  if (covered) return transition.kind === 'wipe' ? {} : leaving
  return fades.has(transition.kind) ? { opacity: 1 - progress, ...leaving } : leaving
}
export const leavingIsAbove = ({ transition }: Cut) => transition.kind === 'iris' && transition.dir === 'close'
