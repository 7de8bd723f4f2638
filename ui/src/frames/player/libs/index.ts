// The libraries for modules written in code.
import * as THREE from 'three'
import type { Host } from '../played'
import { drawnEase, type Ease } from './eases'
import { flipFor } from './flip'
import { fx } from './fx'
import { mixer } from './mixing'
import { splitTextFor } from './texts'
import { listOf, Timeline, type Surroundings } from './timeline'

type Vars = Record<string, any>

// If the last argument is missing, returns a function that takes it.
const later =
  (count: number, work: (...given: any[]) => unknown) =>
  (...given: any[]) =>
    given.length >= count ? work(...given) : (value: unknown) => work(...given, value)

const utils = {
  clamp: later(3, (low: number, high: number, value: number) => Math.min(high, Math.max(low, value))),
  interpolate: later(3, (from: unknown, to: unknown, k: number) =>
    typeof from === 'object' && from
      ? Object.fromEntries(Object.entries(from).map(([name, value]) => [name, mixer(value, (to as Vars)[name])(k)]))
      : mixer(from, to)(k),
  ),
  mapRange: later(
    5,
    (low: number, high: number, first: number, last: number, value: number) =>
      first + ((value - low) / (high - low)) * (last - first),
  ),
}

export function libsFor({ domLayer }: Host) {
  const around: Surroundings = {
    find: selector => [...(domLayer.getRootNode() as ShadowRoot).querySelectorAll(selector)],
    eases: new Map<string, Ease>(),
  }
  // A movement outside a timeline shows its beginning until it is moved to another time.
  const alone = (line: Timeline, vars: Vars, at: boolean) => (at && !vars.paused ? line.seek(0) : line)
  const gsap = {
    timeline: (told?: Vars) => new Timeline(around, told),
    to: (targets: unknown, vars: Vars) => new Timeline(around).to(targets, vars),
    from: (targets: unknown, vars: Vars) => alone(new Timeline(around).from(targets, vars), vars, true),
    fromTo: (targets: unknown, from: Vars, to: Vars) => alone(new Timeline(around).fromTo(targets, from, to), to, true),
    set: (targets: unknown, vars: Vars) => new Timeline(around).set(targets, vars).apply(),
    registerPlugin: () => {},
    utils: { ...utils, toArray: (targets: unknown) => listOf(targets, around) },
  }
  return {
    gsap,
    SplitText: splitTextFor(around),
    Flip: flipFor(around),
    DrawSVGPlugin: { name: 'drawSVG' },
    MorphSVGPlugin: { name: 'morphSVG' },
    CustomEase: {
      create(name: string, data: string) {
        const ease = drawnEase(data)
        around.eases.set(name, ease)
        return ease
      },
    },
    THREE,
    fx,
  }
}
