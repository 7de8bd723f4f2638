// The sections of a film. If nobody has defined any, they are derived from its clips.
import { newClip } from '../scene/edits/media'
import { placeClips } from '../scene/edits/place'
import { resizeSection } from '../scene/edits/resize'
import type { LengthOf } from '../scene/edits/source'
import type { Clip, Edit, Scene, Screen } from '../scene/scene'

// ---- Reading

const accent = '#71717a'
const two = (value: number) => `${value}`.padStart(2, '0')
const edge = 15 // frames: cuts this close to the beginning or end of the film don't count
const shortest = 45

function cutsOf({ tracks }: Scene, end: number): number[] {
  const all = tracks
    .filter(({ layer, kind }) => layer > 0 && kind !== 'transition' && kind !== 'camera')
    .flatMap(clip => [clip.start_frame, clip.end_frame])
    .filter(frame => frame > edge && frame < end - edge)
  const sorted = [...new Set([0, end, ...all])].sort((a, b) => a - b)
  const kept = [0]
  sorted.slice(1).forEach((cut, at, rest) => {
    if (cut - kept.at(-1)! >= shortest || at === rest.length - 1) kept.push(cut)
  })
  kept[kept.length - 1] = end
  return kept
}

function derived(scene: Scene): Screen[] {
  const end = scene.total_frames || 540
  const cuts = cutsOf(scene, end)
  const spans = cuts.slice(1).map((to, at) => [cuts[at]!, to] as const)
  const screens = spans
    .filter(([from, to]) => to > from)
    .map(([from, to], at): Screen => {
      const active = scene.tracks.filter(
        clip => clip.layer > 0 && clip.start_frame < to - 5 && clip.end_frame > from + 5,
      )
      const deep = active.some(({ kind }) => kind === 'three-3d')
      const main = active.find(({ kind }) => kind === 'ui-component' || kind === 'three-3d')
      const seconds = (frame: number) => (frame / (scene.fps || 60)).toFixed(2)
      return {
        id: `screen-${at + 1}`,
        name: `Screen ${two(at + 1)} · ${[...(main?.label ?? `Screen ${two(at + 1)}`)].slice(0, 22).join('')}`,
        role: at === 0 ? 'Hook / Intro' : deep ? '3D Visual Payoff' : 'Core Interaction',
        start_frame: from,
        end_frame: to,
        layout_preset: deep ? '3d-showcase' : at === 0 ? 'dual-split' : 'top-device-bottom-bento',
        transition_out: 'match-cut-flip',
        notes: `${seconds(from)}s ~ ${seconds(to)}s · 활성 레이어 ${active.length}개`,
        accent,
      }
    })
  return screens.length
    ? screens
    : [
        {
          id: 'screen-1',
          name: 'Screen 01 · Main Artboard',
          role: 'Main Sequence',
          start_frame: 0,
          end_frame: end,
          layout_preset: 'hero-center',
          transition_out: 'match-cut-flip',
          notes: '메인 화면 아트보드',
          accent,
        },
      ]
}
export const screensOf = (scene: Scene): readonly Screen[] => (scene.screens.length ? scene.screens : derived(scene))

// ---- Editing. This also stores sections that were only derived so far.

export const setScreen =
  (id: string, change: Partial<Screen>): Edit =>
  scene => ({
    ...scene,
    screens: screensOf(scene).map(screen => (screen.id === id ? { ...screen, ...change } : screen)),
  })

export const setScreenLength =
  (id: string, frames: number, lengthOf: LengthOf): Edit =>
  scene => {
    const screens = screensOf(scene)
    const screen = screens.find(screen => screen.id === id)
    return screen ? resizeSection(screen, frames, lengthOf)({ ...scene, screens: [...screens] }) : scene
  }

// Removes a section and gives its time to the one before.
export const removeScreen =
  (id: string): Edit =>
  scene => {
    const screens = screensOf(scene)
    const at = screens.findIndex(screen => screen.id === id)
    if (at < 0 || screens.length < 2) return scene
    const gone = screens[at]!
    return {
      ...scene,
      screens: screens
        .map((screen, index) =>
          index === at - 1
            ? { ...screen, end_frame: gone.end_frame }
            : !at && index === 1
              ? { ...screen, start_frame: gone.start_frame }
              : screen,
        )
        .filter((_, index) => index !== at),
    }
  }

export type Layout = Screen['layout_preset']
type Place = [x: number, y: number, width: number, height: number] // per cent
const places: Record<Layout, Place[]> = {
  'hero-center': [[12, 16, 76, 68]],
  'dual-split': [
    [6, 14, 42, 72],
    [52, 14, 42, 72],
  ],
  'top-device-bottom-bento': [
    [20, 8, 60, 48],
    [6, 62, 27, 30],
    [36.5, 62, 27, 30],
    [67, 62, 27, 30],
  ],
  '3d-showcase': [[18, 10, 64, 80]],
  'countdown-cta': [
    [25, 16, 50, 42],
    [32, 66, 36, 16],
  ],
  custom: [],
}
const seconds = 4

// Adds a section at the end, with a placeholder for each thing in its layout.
export const addScreen =
  (layout: Layout, made: (id: string) => void): Edit =>
  scene => {
    const screens = scene.tracks.length || scene.screens.length ? screensOf(scene) : []
    const start = screens.at(-1)?.end_frame ?? 0
    const end = start + Math.round(seconds * scene.fps)
    const number = screens.length + 1
    const taken = new Set(screens.map(({ id }) => id))
    let id = `screen-${number}`
    for (let next = number + 1; taken.has(id); next++) id = `screen-${next}`
    made(id)
    const clips = places[layout].map(([xPct, yPct, wPct, hPct], at): Clip => {
      const bounds = { xPct, yPct, wPct, hPct }
      const label = places[layout].length > 1 ? `자리 ${at + 1}` : '자리'
      return {
        ...newClip('ui-component', 'wireframe-slot-box', label, start, end),
        gizmo_bounds: bounds,
        params: { ...bounds, slotTitle: label },
      }
    })
    const screen: Screen = {
      id,
      name: `화면 ${number}`,
      role: '',
      start_frame: start,
      end_frame: end,
      layout_preset: layout,
      transition_out: 'hard-cut',
      notes: '',
      accent,
    }
    return {
      ...clips.reduce((scene, clip) => placeClips([clip])(scene), scene), // adds them one above another
      screens: [...screens, screen],
      total_frames: Math.max(scene.total_frames, end),
    }
  }
