// Animates how elements of a template appear and disappear: `enter="rise 0.5s at 0.2s each 0.1s by 5u"`.
//
// Kinds are named after the direction of the movement ("rise", "drop"), or after the side where elements enter and leave.

export interface TemplateMotion {
  kind: keyof typeof kinds
  duration: number // seconds
  at: number
  each: number | null
  by: number | null // pixels
}

interface State {
  opacity: number
  x: number
  y: number
  scale: number
  blur: number
  shown: number // visible part, from the left
  turn: string // an axis and an angle
}
const rest: State = { opacity: 1, x: 0, y: 0, scale: 1, blur: 0, shown: 1, turn: '' }

const clamp = (k: number) => Math.min(1, Math.max(0, k))
export const ease = (k: number) => 1 - (1 - clamp(k)) ** 3
export function back(k: number): number {
  const left = clamp(k) - 1
  return 1 + 2.70158 * left ** 3 + 1.70158 * left ** 2
}

// `k` is 0 if the element is hidden, and 1 if it is fully visible. `way` is 1 while it appears, and -1 while it disappears.
// `place` is its position among its siblings, from -1 to 1.
type Kind = (k: number, by: number, way: 1 | -1, place: number) => Partial<State>
const soon = (k: number) => clamp(k * 1.6)
const slow = (k: number, way: number) => (way > 0 ? ease(k) : 1 - (1 - k) ** 2)
const shift =
  (x: number, y: number, both: boolean): Kind =>
  (k, by, way) => {
    const off = (1 - slow(k, way)) * by * (both ? 1 : way)
    return { opacity: soon(k), x: x * off, y: y * off }
  }
// Returns a rotation even at rest. Without one, web views would draw the letters slightly differently from then on.
const turning =
  (axis: string, angle: number): Kind =>
  (k, _, way) => ({ opacity: soon(k), turn: `${axis} ${angle * way * (way > 0 ? (1 - k) ** 4 : (1 - k) ** 2)}deg` })

const kinds = {
  fade: (k => ({ opacity: ease(k) })) as Kind,
  rise: shift(0, 1, false),
  drop: shift(0, -1, false),
  left: shift(-1, 0, true),
  right: shift(1, 0, true),
  pop: ((k, _, way) => ({ opacity: soon(k * 1.5), scale: 0.6 + 0.4 * (way > 0 ? back(k) : k) })) as Kind,
  zoom: ((k, _, way) => ({ opacity: soon(k), scale: 1 + 0.35 * (1 - slow(k, way)) })) as Kind,
  wipe: ((k, _, way) => ({ shown: slow(k, way) })) as Kind,
  blur: ((k, by, way) => ({ opacity: soon(k), blur: (1 - slow(k, way)) * by * 0.5 })) as Kind,
  flip: turning('y', 90),
  tilt: turning('x', 70),
  swing: ((k, _, way) => ({
    opacity: soon(k),
    turn: `x ${(way > 0 ? Math.cos(k * Math.PI * 2.5) * (1 - k) ** 1.5 : 1 - k) * -75}deg`,
  })) as Kind,
  wave: ((k, by) => ({ opacity: soon(k * 1.5), y: k < 1 ? by * (1 - k) * Math.cos(k * Math.PI * 1.5) : 0 })) as Kind,
  arch: ((k, by, way, place) => {
    const off = 1 - slow(k, way)
    return { opacity: soon(k), y: by * off * (0.4 + 1.6 * place * place), turn: off ? `z ${place * 40 * off}deg` : '' }
  }) as Kind,
  scramble: (k => ({ opacity: k > 0 ? 1 : 0 })) as Kind,
}

export const inSpace = (motion?: TemplateMotion) => !!motion && ['flip', 'tilt', 'swing'].includes(motion.kind)

// ---- Reading

const units = { s: 1, ms: 0.001 }

export function readMotion(text: string, fps: number, unit: number): TemplateMotion {
  const [kind, ...parts] = text.trim().split(/\s+/)
  if (!Object.hasOwn(kinds, kind!)) throw new Error(`없는 움직임이에요: ${kind}`)
  const motion: TemplateMotion = { kind: kind as TemplateMotion['kind'], duration: 0.6, at: 0, each: null, by: null }
  const time = (part = '') => {
    const [, number, name] = part.match(/^(-?[\d.]+)(s|ms|f)$/) ?? []
    if (!name) throw new Error(`시간을 읽을 수 없어요: ${part || text}`)
    return Number(number) * (name === 'f' ? 1 / fps : units[name as keyof typeof units])
  }
  for (let at = 0; at < parts.length; at++) {
    const part = parts[at]!
    if (part === 'at' || part === 'each') motion[part] = time(parts[++at])
    else if (part === 'by') {
      const [, number, name] = parts[++at]?.match(/^(-?[\d.]+)(u|px)$/) ?? []
      if (!name) throw new Error(`거리를 읽을 수 없어요: ${text}`)
      motion.by = Number(number) * (name === 'u' ? unit : 1)
    } else motion.duration = time(part)
  }
  return motion
}

// ---- Showing

export interface Mover {
  element: HTMLElement
  enter?: TemplateMotion
  exit?: TemplateMotion
  pieces: HTMLElement[] // of a split text, otherwise empty
  index: number // within `each`
  count: number
  own: number // opacity from its own styles
  texts: Text[] // with `scramble`, letters change until they get the text in `said`
  said: string[]
}

const letters = 'ABCDEFGHKLMNPRSTUVXYZ0123456789'
const koreans = '가나다라마바사아자차카파하고노도로모보소오조구누두루무부수우주'
// Returns the same letter each time.
function anyLetter(letter: string, at: number, step: number): string {
  const from = /\p{Script=Hangul}/u.test(letter) ? koreans : letters,
    mixed = Math.imul((at + 1) * 7919 + step * 104729, 2654435761) >>> 8
  return /\s/.test(letter) ? letter : from[mixed % from.length]!
}
function scrambled(text: string, k: number, seed: number, step: number): string {
  const all = [...text],
    locked = all.length === 1 ? (k >= 1 ? 1 : 0) : Math.floor(k * (all.length + 1))
  return all.map((letter, at) => (at < locked ? letter : anyLetter(letter, at + seed, step))).join('')
}

export function show(mover: Mover, time: number, length: number, unit: number, leaves: boolean) {
  const { element, enter, exit, pieces } = mover,
    targets = pieces.length ? pieces : [element],
    count = pieces.length || mover.count
  targets.forEach((target, piece) => {
    const index = pieces.length ? piece : mover.index,
      place = count > 1 ? (index / (count - 1)) * 2 - 1 : 0,
      gap = ({ each }: TemplateMotion) => each ?? (pieces.length ? 0.03 : 0)
    const state = { ...rest }
    let said = 1
    const add = (motion: TemplateMotion, k: number, way: 1 | -1) => {
      const { opacity, x, y, scale, blur, shown, turn } = {
        ...rest,
        ...kinds[motion.kind](k, motion.by ?? 4 * unit, way, place),
      }
      state.opacity *= opacity
      state.x += x
      state.y += y
      state.scale *= scale
      state.blur += blur
      state.shown = Math.min(state.shown, shown)
      state.turn ||= turn
      if (motion.kind === 'scramble') said = Math.min(said, k)
    }
    if (enter) add(enter, clamp((time - enter.at - index * gap(enter) + 1e-6) / Math.max(enter.duration, 1e-6)), 1)
    if (exit && leaves) {
      const end = length - exit.at - (count - 1 - index) * gap(exit)
      add(exit, clamp((end - time) / Math.max(exit.duration, 1e-6)), -1)
    }
    dress(target, state, pieces.length ? 1 : mover.own)
    const spoken = enter?.kind === 'scramble' || exit?.kind === 'scramble'
    if (spoken) {
      const texts = pieces.length ? [mover.texts[piece]!] : mover.texts
      texts.forEach((text, at) => {
        const own = mover.said[pieces.length ? piece : at]!,
          now = said < 1 ? scrambled(own, said, piece * 31, Math.floor(time * 24)) : own
        if (text.data !== now) text.data = now
      })
    }
  })
}

function dress({ style }: HTMLElement, { opacity, x, y, scale, blur, shown, turn }: State, own: number) {
  style.opacity = opacity < 1 ? `${opacity * own}` : ''
  style.translate = x || y ? `${x}px ${y}px` : ''
  style.scale = scale !== 1 ? `${scale}` : ''
  style.rotate = turn
  style.filter = blur > 0.05 ? `blur(${blur}px)` : ''
  // Leaves room for shadows and descenders.
  style.clipPath = shown < 1 ? `inset(-20% ${(1 - shown) * 100}% -20% -5%)` : ''
}
