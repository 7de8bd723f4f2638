// Several projects as films in one folder, each in its own size.
import { fileStem } from '../../kit/exporting'
import { call } from '../../native/native'
import { toDraw } from '../export/drawing'
import { jobs, type Job } from '../export/jobs.svelte'
import { finishes } from '../export/settings'
import { soundOf } from '../export/sound'
import { opened } from '../scene/opening'
import { reel } from '../scene/reel.svelte'
import type { Clip, Scene } from '../scene/scene'

async function projectOf(id: string) {
  if (id === reel.id) return { scene: reel.scene, media: reel.media }
  const [scene, media] = await Promise.all([
    call('foundry_get_composition', { jobId: id }) as Promise<Scene | null>,
    call('editor_media_list', { projectId: id }),
  ])
  if (!scene) throw new Error(`없는 프로젝트예요: ${id}`)
  return { scene: opened(scene), media }
}

// A name that nothing in the folder has yet.
export function freeName(title: string, taken: Set<string>): string {
  const stem = fileStem(title) || '영상'
  for (let number = 1; ; number++) {
    const name = `${stem}${number > 1 ? ` (${number})` : ''}.mp4`
    if (taken.has(name.toLowerCase())) continue
    taken.add(name.toLowerCase())
    return name
  }
}

// `nameFor` answers where a film goes. All projects are read before the first one waits its turn.
export async function exportAll(ids: readonly string[], pathFor: (title: string) => Promise<string> | string) {
  const projects = await Promise.all(ids.map(projectOf))
  const started: Pick<Job, 'id' | 'path'>[] = []
  for (const { scene, media } of projects) {
    const byId = new Map(media.map(item => [item.id, item]))
    const range: [number, number] = [0, scene.total_frames]
    const { id, path } = await jobs.start({
      title: scene.title,
      output_path: await pathFor(scene.title),
      width: scene.width,
      height: scene.height,
      fps: scene.fps,
      from: range[0],
      to: range[1],
      codec: 'h264',
      quality: 90,
      audio: soundOf(scene, (clip: Clip) => byId.get(clip.params.media_id as string), range),
      scene: toDraw(scene, media),
      format: 'mp4',
      ...(finishes(scene.render_optics) && { optics: scene.render_optics }),
    })
    started.push({ id, path })
  }
  return started
}
