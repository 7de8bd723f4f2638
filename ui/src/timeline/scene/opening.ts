// Prepares scenes that come from storage, tools and earlier versions.
import { endIsIncluded, halfOpen } from '../../frames/player/order'
import { emptyLength, wholeLength } from './edits/length'
import type { Scene } from './scene'

// Returns a new scene, like the program's own blank scene, but in any size.
export const blank = (title: string, width = 1920, height = 1080): Scene => ({
  version: 1,
  job_id: '__blank__',
  title,
  aspect_ratio: ratioOf(width, height),
  width,
  height,
  fps: 60,
  total_frames: emptyLength({ fps: 60 }),
  background_color: '#F6F5F2',
  accent_color: '#E11D48',
  half_open: true,
  guides: {
    showGrid: false,
    gridCols: 12,
    showSafeZone: false,
    showRulers: false,
    snapToGrid: true,
    onionSkin: false,
  },
  screens: [],
  tracks: [],
})

export function ratioOf(width: number, height: number): string {
  const known = ([wide, high]: number[]) => Math.abs(width / height - wide! / high!) < 0.01
  const found = [
    [16, 9],
    [9, 16],
    [1, 1],
    [4, 5],
  ].find(known)
  return found ? found.join(':') : `${width}:${height}`
}

// Names are laid out whole, which takes seconds for a million letters.
const short = <Name>(name: Name) => (typeof name === 'string' ? (name.slice(0, 500) as Name) : name)

// Adds members that are missing in scenes from elsewhere, and shortens names, so that other code can rely on them.
function complete(scene: Scene): Scene {
  const whole = { ...blank('', scene.width, scene.height), ...scene }
  const tracks = scene.tracks.map(clip =>
    clip.params && clip.keyframes && typeof clip.muted === 'boolean' && clip.label === short(clip.label)
      ? clip
      : {
          ...clip,
          label: short(clip.label),
          params: clip.params ?? {},
          keyframes: clip.keyframes ?? [],
          muted: !!clip.muted,
        },
  )
  const title = short(whole.title)
  return wholeLength({ ...whole, title, half_open: scene.half_open, screens: scene.screens ?? [], tracks })
}
export const opened = (scene: Scene): Scene => halfOpen(complete(scene))

// Tools may use inclusive ends, even if the scene says otherwise. Clips with the same position as in the shown scene
// are right.
export function takenIn(given: Scene, shown: Scene): Scene {
  const scene = complete(given)
  const known = new Map(shown.tracks.map(clip => [clip.id, clip]))
  const starts = new Set(scene.tracks.map(clip => clip.start_frame))
  const tracks = scene.tracks.map(clip => {
    const is = known.get(clip.id)
    return (is?.start_frame === clip.start_frame && is.end_frame === clip.end_frame) ||
      !endIsIncluded(clip.end_frame, starts, scene.total_frames)
      ? clip
      : { ...clip, end_frame: clip.end_frame + 1 }
  })
  return { ...scene, tracks, half_open: true }
}
