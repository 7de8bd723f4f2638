// Keys for position, size, rotation, opacity and volume.
import { bezierAt } from '../../../frames/player/transform'
import { editClips } from '../clips'
import type { Bezier, Clip, Edit, Key } from '../scene'

export type Prop = Key['prop']
const usual: Bezier = [0.16, 1, 0.3, 1]
const near = 1e-6

export const keysOf = (clip: Pick<Clip, 'keyframes'>, prop: Prop): Key[] =>
  clip.keyframes.filter(key => key.prop === prop).sort((a, b) => a.frame - b.frame)

// An existing key keeps its curve.
export const putKey =
  (id: string, prop: Prop, frame: number, value: number): Edit =>
  scene =>
    editClips(scene, [id], clip => {
      const old = clip.keyframes.find(key => key.prop === prop && Math.abs(key.frame - frame) < 0.5)
      const key: Key = { ...old, frame: old?.frame ?? frame, prop, value }
      return { ...clip, keyframes: [...clip.keyframes.filter(key => key !== old), key] }
    })

// Splits the curve between two keys at the time `p`, from 0 to 1. Returns null if the value there equals that of a key,
// since a curve can't rise and fall between two equal values.
function cutBezier([x1, y1, x2, y2]: Bezier, p: number): [Bezier, Bezier] | null {
  let [low, high] = [0, 1]
  for (let step = 0; step < 50; step++) {
    const t = (low + high) / 2
    if (3 * (1 - t) ** 2 * t * x1 + 3 * (1 - t) * t * t * x2 + t ** 3 < p) low = t
    else high = t
  }
  const t = (low + high) / 2
  const mix = (a: number, b: number) => a + (b - a) * t
  const halves = (a: number, b: number) => {
    const [first, middle, last] = [mix(0, a), mix(a, b), mix(b, 1)]
    const [left, right] = [mix(first, middle), mix(middle, last)]
    return { first, left, at: mix(left, right), right, last }
  }
  const [x, y] = [halves(x1, x2), halves(y1, y2)]
  if (Math.abs(y.at) < 1e-3 || Math.abs(1 - y.at) < 1e-3) return null
  return [
    [x.first / x.at, y.first / y.at, x.left / x.at, y.left / y.at],
    [
      (x.right - x.at) / (1 - x.at),
      (y.right - y.at) / (1 - y.at),
      (x.last - x.at) / (1 - x.at),
      (y.last - y.at) / (1 - y.at),
    ],
  ]
}

// Divides the keys at a cut, so that every value moves as before.
export function cutKeys({ keyframes }: Clip, frame: number): [Key[], Key[]] {
  const [left, right]: [Key[], Key[]] = [[], []]
  for (const prop of new Set(keyframes.map(key => key.prop))) {
    const keys = keysOf({ keyframes }, prop)
    const next = keys.findIndex(key => key.frame >= frame - near)
    if (next === 0 || next < 0 || Math.abs(keys[next]!.frame - frame) < near) {
      // All keys are on one side, and the other side holds the nearest one. Or there is a key on the cut itself.
      const [first, last] = [next < 0 ? keys : keys.slice(0, next + 1), next < 0 ? keys.slice(-1) : keys.slice(next)]
      left.push(...first)
      right.push(...last)
      continue
    }
    const [a, b] = [keys[next - 1]!, keys[next]!]
    const p = (frame - a.frame) / (b.frame - a.frame)
    const halves = a.value === b.value ? [usual, usual] : cutBezier(a.bezier ?? usual, p)
    if (!halves) {
      left.push(...keys.slice(0, next + 1))
      right.push(...keys.slice(next - 1))
      continue
    }
    const value = a.value + (b.value - a.value) * bezierAt(a.bezier ?? usual, p)
    left.push(...keys.slice(0, next - 1), { ...a, bezier: halves[0] as Bezier }, { frame, prop, value })
    right.push({ frame, prop, value, bezier: halves[1] as Bezier }, ...keys.slice(next))
  }
  return [left, right]
}

// Stretches the keys with a clip that becomes longer or shorter.
export const stretched = (keys: readonly Key[], start: number, by: number): Key[] =>
  keys.map(key => {
    const frame = start + (key.frame - start) * by
    // Positions between frames stay exact, so that stretching back restores the same keys.
    return { ...key, frame: Math.abs(frame - Math.round(frame)) < 1e-4 ? Math.round(frame) : frame }
  })
