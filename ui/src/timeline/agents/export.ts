// Exports the open film as a file, for `export_project`.
import { floating } from '../../kit/floating/floating.svelte'
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import { leftOut } from '../export/drawing'
import { htmlOf } from '../export/html'
import { isActive, jobs, type Job } from '../export/jobs.svelte'
import { finishes } from '../export/settings'
import { specOf } from '../export/spec'
import { reel } from '../scene/reel.svelte'
import type { Scene } from '../scene/scene'

interface Asked {
  output_path: string
}

export const jobRow = ({ id, title, path, state, done, total, eta_sec, error, note }: Job) => ({
  ...{ job_id: id, title, path, state, done, total },
  ...(state === 'running' && { eta_sec: Math.round(eta_sec) }),
  ...(error && { error }),
  ...(note && { note }),
})

export function film() {
  if (reel.failure) throw new Error(reel.failure)
  const { scene } = reel
  if (!scene.tracks.length) throw new Error('영상이 비어 있어요. 먼저 클립을 놓으세요')
  return scene
}

// Tells agents which modules an export leaves out.
export function lacking(scene: Scene) {
  const left_out_modules = leftOut(scene)
  if (!left_out_modules.length) return {}
  const why = '이 모듈들은 그리다가 편집기가 멈춰서 꺼 두었고, 내보낸 것에도 없어요. 코드를 고치면 다시 그려요'
  return { left_out_modules, left_out_note: why }
}

// Many agents give up after a minute. The export goes on then, but they wouldn't learn of it.
const patience = 40000 // in ms
const pause = (ms: number) => new Promise<undefined>(done => setTimeout(done, ms))

export async function writeHtml(path: string, scene = film()) {
  const writing = htmlOf(scene).then(async contents => {
    await call('save_text', { path, contents })
    return { bytes: new Blob([contents]).size }
  })
  const hint = '아직 쓰고 있어요. 다 쓰면 이 자리에 파일이 생겨요'
  const written = await Promise.race([writing, pause(patience)])
  if (!written) writing.catch(failure => floating.complain(refusal(failure).message))
  return { ok: true, path, ...(written ?? { hint }), ...lacking(scene) }
}
export const exportHtml = ({ output_path }: Asked) => writeHtml(output_path)

export async function exportFilm({ output_path: path }: Asked) {
  const scene = film()
  const optics = finishes(scene.render_optics) ? scene.render_optics : null
  let job = await jobs.start(specOf(scene, { path, format: 'h264', quality: 90, optics }))
  for (const end = Date.now() + patience; isActive(job) && Date.now() < end;) {
    await pause(300)
    const now = (await call('editor_render_list')).find(({ id }) => id === job.id)
    if (!now) break // somebody has cleared the list
    job = now
  }
  if (job.state === 'error') throw new Error(job.error)
  return {
    ok: job.state === 'done' || isActive(job),
    ...jobRow(job),
    ...lacking(scene),
    ...(isActive(job) && { hint: "아직 만들고 있어요. render_video(action='list') 로 보세요" }),
  }
}
