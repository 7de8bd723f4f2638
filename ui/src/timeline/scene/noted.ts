// Notes what the first page shows of the open project.
import { noteReel, type Reel } from '../../kit/reels'
import { stillsOf } from '../export/drawing'
import { lanesOf } from './lanes'
import { cutReels } from './projects'
import { reel } from './reel.svelte'
import type { Scene } from './scene'

const mostPictures = 12
let drawn: Scene | null = null // whose pictures are there

// Pictures are a nicety: no fault of theirs may hold anybody up, and they come when the first page is seen already.
export async function noteProject() {
  const { id, scene } = reel
  if (!id || reel.failure || !scene.tracks.length || scene === drawn) return
  const noted = cutReels.value[id]?.scenes
  if (reel.steps.length === 1 && noted?.every(({ picture }) => picture)) return
  // The lowest films tell the story; without any, the lowest pictures do. The middle of each stands for it.
  const lanes = lanesOf(scene).filter(({ kind }) => kind === 'picture')
  const all = (lanes.findLast(({ media }) => media) ?? lanes.at(-1))?.clips ?? []
  // Of many some, from all over the film.
  const each = Math.ceil(all.length / mostPictures)
  const clips = all.filter((_, index) => index % each === 0)
  const spans = clips.length ? clips : [{ start_frame: 0, end_frame: scene.total_frames }]
  // Each lasts until the next begins: together they are as long as the film.
  const from = (index: number) => (index ? (spans[index]?.start_frame ?? scene.total_frames) : 0)
  const note = (pictures: (string | null)[]) => {
    const scenes: Reel['scenes'] = spans.map((_, index) => ({
      length: Math.max(0, from(index + 1) - from(index)) / scene.fps,
      picture: pictures[index] ?? null,
    }))
    noteReel(cutReels, id, scenes)
  }
  note(noted?.length === spans.length ? noted.map(({ picture }) => picture) : [])
  const middles = spans.map(({ start_frame, end_frame }) => Math.floor((start_frame + end_frame) / 2))
  await stillsOf(scene, middles, 240).then(
    pictures => {
      drawn = scene
      note(pictures)
    },
    () => {},
  )
}
