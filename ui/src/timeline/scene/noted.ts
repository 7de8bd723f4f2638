// Stores what the first page shows of cut films.
import type { EditorProjectInfo } from '../../native/commands'
import { call } from '../../native/native'
import { momentsOf, noteReel, stripOf, type ReelScene } from '../../kit/reels'
import { stillsOf } from '../export/drawing'
import { lanesOf } from './lanes'
import { listModules } from './modules'
import { opened } from './opening'
import { cutReels } from './projects'
import { reel } from './reel.svelte'
import type { Scene } from './scene'

const mostSpans = 12
let drawn: Scene | null = null // the scene whose pictures have been made

// Films also change while no page shows them, for example by agents.
const isNewer = (id: string, time: number) =>
  call('editor_project_list', { videos: true }).then(
    projects => projects.some(project => project.id === id && project.updated_at > time),
    () => false,
  )

// The pictures aren't essential, so errors are ignored and nobody waits for them. They may appear when the first page
// is open already.
export async function noteProject() {
  const { id, scene } = reel
  if (!id || reel.failure || !scene.tracks.length || scene === drawn) return
  const { scenes: noted, time = 0 } = cutReels.value[id] ?? {}
  const isWhole = noted?.every(({ picture, moments }) => picture && moments)
  if (reel.steps.length === 1 && isWhole && !(await isNewer(id, time))) return
  if (await note(id, scene, frames => stillsOf(scene, frames, 240))) drawn = scene
}

// Agents make and change films that no page shows, and copies aren't opened at once either. `goesOn` tells whether
// somebody still looks at the list.
export async function noteOthers(projects: readonly EditorProjectInfo[], goesOn: () => boolean) {
  const modules = await listModules()
  for (const { id } of projects) {
    if (!goesOn()) return
    const stored = (await call('foundry_get_composition', { jobId: id }).catch(() => null)) as Scene | null
    const scene = stored?.tracks?.length ? opened(stored) : null
    const media = scene ? await call('editor_media_list', { projectId: id }).catch(() => []) : []
    if (scene) await note(id, scene, frames => stillsOf(scene, frames, 240, null, modules, media))
  }
}

async function note(id: string, scene: Scene, stills: (frames: number[]) => Promise<string[]>): Promise<boolean> {
  const noted = cutReels.value[id]?.scenes
  // Uses the lowest lane with films, or the lowest one with pictures if there are none.
  const lanes = lanesOf(scene).filter(({ kind }) => kind === 'picture')
  const all = (lanes.findLast(({ media }) => media) ?? lanes.at(-1))?.clips ?? []
  // Long films are represented by a few clips. Each stands for the time until the next one, so that together they cover
  // the whole film.
  const each = Math.ceil(all.length / mostSpans)
  const starts = [0, ...all.filter((_, index) => index && index % each === 0).map(({ start_frame }) => start_frame)]
  const lengths = starts.map((start, index) => Math.max(0, (starts[index + 1] ?? scene.total_frames) - start))
  const keep = (strips: ReelScene[]) =>
    noteReel(
      cutReels,
      id,
      lengths.map((length, index) => ({ picture: null, ...strips[index], length: length / scene.fps })),
    )
  keep(noted?.length === lengths.length ? noted : [])
  const shape = scene.width / scene.height
  const moments = momentsOf(lengths, shape)
  const frames = moments.flatMap((parts, index) =>
    parts.map(part => Math.floor(starts[index]! + part * lengths[index]!)),
  )
  const pictures = await stills(frames).catch(() => null)
  if (pictures) keep(await Promise.all(moments.map(parts => stripOf(pictures.splice(0, parts.length), 0, shape))))
  return !!pictures
}
