// Lowers music during speech, with keys for its volume that follow the speech.
import { sourceTime } from '../../../frames/player/source'
import { editClips, mapClips } from '../clips'
import { ownVolume } from '../keyed'
import type { Bezier, Clip, Duck, Edit, Key, Scene } from '../scene'

export const usualDuck: Duck = { level: 0.2, attack: 0.25, release: 0.6 }
const breath = 0.5 // seconds: after shorter pauses the music stays low, since brief rises are distracting
const straight: Bezier = [0, 0, 1, 1]

type Stretch = [from: number, to: number] // frames, not always whole

// ---- Where somebody speaks

function stretchesOf(clip: Clip, fps: number): Stretch[] {
  const { start_frame: start, end_frame: end } = clip
  const said = clip.sound?.said
  if (!said) return [[start, end]]
  const length = end - start
  const [a, b] = [sourceTime(clip, 0, 0), sourceTime(clip, length / fps, 0)]
  if (a === b) return []
  const frameOf = (seconds: number) => start + Math.max(0, Math.min(1, (seconds - a) / (b - a))) * length
  return said
    .map(([from, to]): Stretch => [frameOf(from), frameOf(to)])
    .map(([from, to]): Stretch => [Math.min(from, to), Math.max(from, to)])
    .filter(([from, to]) => to > from)
}
// What has been turned down this far is only meant as background, such as wind and water under a narration.
const background = 0.1
const isHeard = (clip: Clip) => clip.kind === 'audio' && !clip.muted && ownVolume(clip) > background
const speechIn = ({ tracks, fps }: Scene): Stretch[] =>
  tracks.flatMap(clip => (isHeard(clip) && clip.sound?.role === 'voice' ? stretchesOf(clip, fps) : []))

// ---- Volume

function joined(stretches: readonly Stretch[], gap: number): Stretch[] {
  const all: Stretch[] = []
  for (const [from, to] of [...stretches].sort((a, b) => a[0] - b[0])) {
    const last = all.at(-1)
    if (last && from - last[1] <= gap) last[1] = Math.max(last[1], to)
    else all.push([from, to])
  }
  return all
}

// The music is low from the first word to the end of the last one.
function duckKeys(clip: Clip, speech: readonly Stretch[], { level, attack, release }: Duck, fps: number): Key[] {
  const { start_frame: start, end_frame: end } = clip
  const [down, up] = [Math.max(1, attack * fps), Math.max(1, release * fps)]
  const key = (frame: number, value: number): Key => ({ frame, prop: 'volume', value, bezier: straight })
  return joined(speech, down + up + breath * fps)
    .filter(([from, to]) => to + up > start && from - down < end)
    .flatMap(([from, to]) => {
      // If the music begins or ends during a fade, the fade starts or stops at the level that it has there.
      const fall = (frame: number) => 1 - (1 - level) * Math.min(1, Math.max(0, (frame - from + down) / down))
      const rise = (frame: number) => level + (1 - level) * Math.min(1, Math.max(0, (frame - to) / up))
      const [first, second] = [Math.max(start, from - down), Math.max(start, from)]
      const [third, last] = [Math.min(end, to), Math.min(end, to + up)]
      return [
        ...(first < second ? [key(first, fall(first))] : []),
        ...(second < end ? [key(second, second < to ? fall(second) : rise(second))] : []),
        ...(third > second && third < end ? [key(third, level)] : []),
        ...(last > Math.max(second, third) ? [key(last, rise(last))] : []),
      ]
    })
    .map(key => ({ ...key, frame: Math.round(key.frame), value: Math.round(key.value * 1e4) / 1e4 }))
}

const volumes = ({ keyframes }: Clip) => keyframes.filter(({ prop }) => prop === 'volume')
const text = (keys: readonly Key[]) => JSON.stringify(keys.map(({ frame, value }) => [frame, value]))

function ducked(clip: Clip, speech: readonly Stretch[], duck: Duck, fps: number): Clip {
  const keys = duckKeys(clip, speech, duck, fps)
  if (text(keys) === text(volumes(clip)) && clip.sound?.duck === duck) return clip
  const others = clip.keyframes.filter(({ prop }) => prop !== 'volume')
  return { ...clip, keyframes: [...others, ...keys], sound: { role: 'bgm', ...clip.sound, duck } }
}
export const duckMusic =
  (ids: readonly string[], duck: Duck = usualDuck): Edit =>
  scene => {
    const speech = speechIn(scene)
    // Where nobody is known to speak, the user's own volume keys aren't taken for nothing.
    const mayDuck = (clip: Clip) => speech.length > 0 || !volumes(clip).length
    return editClips(scene, ids, clip => (mayDuck(clip) ? ducked(clip, speech, duck, scene.fps) : clip))
  }

// Runs after every edit. Keys that the user has changed are left alone.
export function followSpeech(before: Scene, after: Scene): Scene {
  if (after.tracks === before.tracks || !after.tracks.some(({ sound }) => sound?.duck)) return after
  const old = new Map(before.tracks.map(clip => [clip.id, clip]))
  const speech = speechIn(after)
  return mapClips(after, clip => {
    const duck = clip.sound?.duck
    if (!duck || clip.locked) return clip
    const next = ducked(clip, speech, duck, after.fps)
    const was = old.get(clip.id)
    if (next === clip || !was || !isSame(was.sound?.duck, duck) || before.fps !== after.fps) return next
    const stays = was.start_frame === clip.start_frame && was.end_frame === clip.end_frame
    if (!stays || text(volumes(was)) === text(volumes(clip))) return next
    const { duck: _, ...sound } = clip.sound!
    return { ...clip, sound }
  })
}
const isSame = (a: Duck | undefined, b: Duck) =>
  a?.level === b.level && a.attack === b.attack && a.release === b.release
