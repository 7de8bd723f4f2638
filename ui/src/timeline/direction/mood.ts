// Chooses the music for a film by the look of its pictures, how fast they change, and what they show.
import type { Clip, Scene } from '../scene/scene'

export interface Tone {
  light: number // all values are from 0 to 1
  colour: number
  warmth: number
}
interface Character extends Tone {
  pace: number // 1: a cut every second
  screens: number // the fraction that shows screens of apps or computers
  numbers: number
}

const characters: Record<string, Character> = {
  tech: { pace: 0.4, light: 0.4, colour: 0.45, warmth: 0.35, screens: 1, numbers: 0.2 },
  tension: { pace: 0.3, light: 0.12, colour: 0.2, warmth: 0.4, screens: 0, numbers: 0 },
  bright: { pace: 0.4, light: 0.75, colour: 0.55, warmth: 0.6, screens: 0.2, numbers: 0.1 },
  calm: { pace: 0.1, light: 0.65, colour: 0.25, warmth: 0.5, screens: 0, numbers: 0 },
  hype: { pace: 0.95, light: 0.45, colour: 0.7, warmth: 0.55, screens: 0.2, numbers: 0.1 },
  cinematic: { pace: 0.15, light: 0.3, colour: 0.4, warmth: 0.4, screens: 0, numbers: 0 },
  lofi: { pace: 0.15, light: 0.45, colour: 0.35, warmth: 0.8, screens: 0, numbers: 0 },
  corporate: { pace: 0.3, light: 0.7, colour: 0.3, warmth: 0.35, screens: 0.2, numbers: 0.8 },
}

const screens = new Set(['phone', 'code-window', 'field', 'button', 'notice-card', 'plans'])
const numbers = new Set(['bars', 'ring', 'gauge', 'counter', 'dots', 'areas', 'price-table'])

function characterOf({ tracks, fps, total_frames }: Scene, tone: Tone): Character {
  const shown = tracks.filter(({ kind, muted }) => kind !== 'audio' && kind !== 'camera' && !muted)
  const cuts = new Set(shown.map(({ start_frame }) => start_frame)).size
  const share = (which: (clip: Clip) => boolean) => shown.filter(which).length / Math.max(1, shown.length)
  return {
    ...tone,
    pace: Math.min(1, cuts / Math.max(1, total_frames / fps)),
    screens: share(({ module_id }) => screens.has(module_id)),
    numbers: share(({ module_id }) => numbers.has(module_id)),
  }
}
export function moodOf(scene: Scene, tone: Tone): string {
  const own = characterOf(scene, tone)
  const distance = (other: Character) =>
    (Object.keys(own) as (keyof Character)[]).reduce((sum, name) => sum + (own[name] - other[name]) ** 2, 0)
  return Object.entries(characters).reduce((best, next) => (distance(next[1]) < distance(best[1]) ? next : best))[0]
}

// The pixels have red, green, blue and opacity.
export function toneOf(pixels: ArrayLike<number>): Tone {
  const sum = { light: 0, colour: 0, warmth: 0 }
  for (let at = 0; at < pixels.length; at += 4) {
    const [red, green, blue] = [pixels[at]!, pixels[at + 1]!, pixels[at + 2]!]
    const most = Math.max(red, green, blue)
    sum.light += (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255
    sum.colour += most && (most - Math.min(red, green, blue)) / most
    sum.warmth += 0.5 + (red - blue) / 510
  }
  const count = Math.max(1, pixels.length / 4)
  return { light: sum.light / count, colour: sum.colour / count, warmth: sum.warmth / count }
}
