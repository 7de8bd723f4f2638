// Exports several projects into one folder, each in its own size.
import { fileNameOf } from '../../film/edits/place'
import { filmStem } from '../../kit/exports/exporting'
import { call } from '../../native/native'
import { leftOut } from '../export/drawing'
import { isActive, jobs, type Job } from '../export/jobs.svelte'
import { finishes } from '../export/settings'
import { specOf } from '../export/spec'
import { opened } from '../scene/opening'
import { reel } from '../scene/reel.svelte'
import type { Scene } from '../scene/scene'

async function projectOf(id: string) {
  if (id === reel.id) return { scene: reel.scene, media: reel.media }
  const [scene, media] = await Promise.all([
    call('foundry_get_composition', { jobId: id }) as Promise<Scene | null>,
    call('editor_media_list', { projectId: id }),
  ])
  if (!scene) throw new Error(`없는 프로젝트예요: ${id}`)
  return { scene: opened(scene), media }
}

// Finds names that neither a file in the folder nor a waiting export has.
export function freeNames(folder: string, there: readonly string[]) {
  const waiting = jobs.list
    .filter(job => isActive(job) && job.path.startsWith(`${folder}/`))
    .map(job => fileNameOf(job.path))
  const taken = new Set([...there, ...waiting].map(name => name.toLowerCase()))
  return (title: string): string => {
    const stem = filmStem(title)
    for (let number = 1; ; number++) {
      const name = `${stem}${number > 1 ? ` (${number})` : ''}.mp4`
      if (taken.has(name.toLowerCase())) continue
      taken.add(name.toLowerCase())
      return name
    }
  }
}

// The program's folder for exports can only be asked about one name at a time.
export async function intoExports() {
  const ask = async (name: string) => {
    const found = await call<{ folder: string; suggestion: string | null; unavailable: boolean } | null>(
      'stage_output',
      { action: 'info', name },
    )
    if (!found || found.unavailable) throw new Error('저장 폴더를 찾을 수 없습니다. 내보내기에서 다시 골라 주세요')
    return found
  }
  const { folder } = await ask('영상.mp4')
  const free = freeNames(folder, [])
  return async (title: string) => {
    let name = free(title)
    while ((await ask(name)).suggestion) name = free(title)
    return `${folder}/${name}`
  }
}

// `pathFor` returns the path for a film. All projects are read before the first export begins.
export async function exportAll(ids: readonly string[], pathFor: (title: string) => Promise<string> | string) {
  const projects = await Promise.all(ids.map(projectOf))
  const started: (Pick<Job, 'id' | 'path'> & { left_out_modules?: string[] })[] = []
  for (const { scene, media } of projects) {
    const spec = specOf(
      scene,
      {
        path: await pathFor(scene.title),
        format: 'h264',
        quality: 90,
        optics: finishes(scene.render_optics) ? scene.render_optics : null,
      },
      media,
    )
    const { id, path } = await jobs.start(spec)
    const off = leftOut(scene)
    started.push({ id, path, ...(off.length && { left_out_modules: off }) })
  }
  return started
}
