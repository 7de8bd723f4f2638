// Notes what the first page shows of the open project.
import { sourceTime } from '../../frames/player/source'
import { fillings } from './fillings.svelte'
import { lanesOf } from './lanes'
import { cutReels } from './projects'
import { reel } from './reel.svelte'
import type { Clip } from './scene'

function pictureOf(clip: Clip): string | null {
  const media = reel.mediaOf(clip)
  const seconds = (clip.end_frame - clip.start_frame) / reel.scene.fps
  const tile = media && fillings.tile(media, sourceTime(clip, seconds / 2, 0))
  if (!tile) return null
  const canvas = document.createElement('canvas')
  ;[canvas.width, canvas.height] = [tile.width, tile.height]
  canvas.getContext('2d')!.drawImage(tile, 0, 0)
  return canvas.toDataURL('image/jpeg', 0.72)
}

// Pictures are a nicety: no fault of theirs may hold anybody up.
export function noteProject() {
  const { id, scene } = reel
  if (!id || reel.failure || !scene.tracks.length) return
  try {
    const films = lanesOf(scene).findLast(({ media }) => media)?.clips ?? []
    const shown = films.slice(0, 12).map(clip => ({
      length: (clip.end_frame - clip.start_frame) / scene.fps,
      picture: pictureOf(clip),
    }))
    const scenes = shown.length ? shown : [{ length: scene.total_frames / scene.fps, picture: null }]
    // The forty newest: pictures take room.
    const all = Object.entries({ ...cutReels.value, [id]: { scenes, time: Date.now() } })
      .sort((a, b) => b[1].time - a[1].time)
      .slice(0, 40)
    cutReels.value = Object.fromEntries(all)
  } catch {
    // The list does without.
  }
}
