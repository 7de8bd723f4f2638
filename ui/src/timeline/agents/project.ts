// Manages projects: lists them, creates new ones, and reads and changes the settings of the open one.
import { router } from '../../kit/router.svelte'
import { call } from '../../native/native'
import { makeExample } from '../../templates/example'
import { forms, type Ratio } from '../../templates/form'
import { inTurn } from '../scene/clips'
import { setLength } from '../scene/edits/length'
import { setSize } from '../scene/edits/part'
import { setRate, setScene } from '../scene/edits/values'
import { agents } from '../scene/agents.svelte'
import { filmSide, maxRate, minRate } from '../scene/limits'
import { blank, opened, ratioOf } from '../scene/opening'
import { reel } from '../scene/reel.svelte'
import type { Edit, Guides, Scene } from '../scene/scene'
import { buildFromVideo } from '../words/video'
import { actionOf } from './actions'
import { change } from './change'

interface Args {
  action: string
  project_id?: string
  module_id?: string
  title?: string
  sample?: boolean
  width?: number
  height?: number
  fps?: number
  total_frames?: number
  background_color?: string
  accent_color?: string
  guides?: Partial<Guides>
  confirm_title?: string
}

async function list() {
  // The last film stays in memory when the user goes to another page.
  const open = router.query.has('project') ? reel.id : null
  return { open_project_id: open, projects: await call('editor_project_list') }
}

// ---- Opening

const patience = 20000 // ms

// Waits until the project is open, since the agent's next requests are about it.
export async function open(id: string) {
  router.go(`/editor?project=${encodeURIComponent(id)}`)
  for (const end = Date.now() + patience; reel.id !== id;) {
    if (Date.now() > end) throw new Error('프로젝트가 열리지 않았어요')
    await new Promise(done => setTimeout(done, 50))
  }
  if (reel.failure) throw new Error(reel.failure)
  await agents.push()
  const { title, width, height, fps, total_frames } = reel.scene
  return { project_id: id, title, width, height, fps, total_frames }
}
async function known(id: string | undefined) {
  const project = (await call('editor_project_list')).find(project => project.id === id)
  if (!project) throw new Error(`없는 프로젝트예요: ${id ?? ''}. action='list' 로 찾으세요`)
  return project
}

async function create(args: Args) {
  const wished = settings(args)
  if (!args.sample) return open(await call('editor_project_create', { spec: wished(blank('새 영상')) }))
  const ratio = ratioOf(args.width ?? 16, args.height ?? 9)
  const { id, scene } = await makeExample(args.title, Object.hasOwn(forms, ratio) ? (ratio as Ratio) : undefined)
  await call('editor_project_save', { id, spec: wished(scene), manual: false })
  return open(id)
}

// ---- Settings

function settings(args: Args): Edit {
  const { title, width, height, fps, total_frames, background_color, accent_color, guides } = args
  for (const value of [width, height, fps, total_frames])
    if (value !== undefined && !Number.isFinite(value)) throw new Error('크기 · fps · 길이는 숫자여야 해요')
  if (fps !== undefined && (fps < minRate || fps > maxRate))
    throw new Error(`fps 는 ${minRate} ~ ${maxRate} 이어야 해요`)
  const size: Edit = scene => {
    const [wide, high] = [filmSide(width ?? scene.width), filmSide(height ?? scene.height)]
    return setSize({ width: wide, height: high }, reel.mediaOf)(scene)
  }
  const plain = {
    ...(title !== undefined && { title }),
    ...(background_color !== undefined && { background_color }),
    ...(accent_color !== undefined && { accent_color }),
  }
  return inTurn([
    ...(Object.keys(plain).length ? [setScene(plain)] : []),
    ...(width !== undefined || height !== undefined ? [size] : []),
    ...(fps !== undefined ? [setRate(fps)] : []),
    ...(total_frames !== undefined ? [setLength(total_frames)] : []),
    ...(guides ? [(scene: Scene) => setScene({ guides: { ...scene.guides, ...guides } })(scene)] : []),
  ])
}
const onlySize =
  "화면 크기만 바뀌고 글과 그림은 그대로라 잘리거나 빌 수 있어요. 함께 다시 놓으려면 edit_history 로 되돌리고 make_versions(action='resize')를 쓰세요"
function set(args: Args) {
  const { width, height } = reel.scene
  const { changed } = change('프로젝트 설정', settings(args))
  const { tracks, screens: _, ...project } = reel.scene
  const isResized = tracks.length > 0 && (project.width !== width || project.height !== height)
  return { changed, project, ...(isResized && { hint: onlySize }) }
}

// ---- Saving and deleting

async function save() {
  if (reel.failure) throw new Error(reel.failure)
  await reel.saving.now(true)
  return { saved: true, versions: await call('editor_version_list', { id: reel.id! }) }
}
async function remove({ project_id, confirm_title }: Args) {
  const { id, title: stored } = await known(project_id)
  const title = id === reel.id ? reel.scene.title : stored
  if (confirm_title !== title)
    throw new Error(`사용자가 지우라고 했을 때만, confirm_title 에 제목을 그대로 적어 주세요: ${title}`)
  if (id === reel.id) {
    await reel.remove()
    router.go('/')
  } else await call('editor_project_delete', { id })
  return { deleted: id }
}
async function removeModule({ module_id }: Args) {
  const module = reel.modules.find(({ id }) => id === module_id)
  if (!module || module.is_builtin) throw new Error(`직접 만든 효과가 아니에요: ${module_id ?? ''}`)
  if (reel.scene.tracks.some(clip => clip.module_id === module.id))
    throw new Error(`쓰는 클립이 있어 지울 수 없어요: ${module.title}`)
  await call('foundry_delete_module', { id: module.id })
  await reel.readModules()
  return { deleted: module.id }
}

// Uses the analysed video that is open as a film, or the one that is named.
async function buildAfter({ project_id }: Args) {
  const id = project_id ?? reel.id!
  await reel.saving.now()
  const { composition, created_module_ids, skipped_modules, reused_count } = await buildFromVideo(id)
  await reel.readModules()
  if (id === reel.id) change('영상으로 씬 짜기', () => ({ ...opened(composition), job_id: id }))
  return { ...(await open(id)), created_module_ids, skipped_modules, reused_count }
}

const does: Record<string, (args: Args) => unknown> = {
  list,
  create,
  open: async ({ project_id }) => open((await known(project_id)).id),
  settings: set,
  save,
  build_from_video: buildAfter,
  delete: remove,
  delete_module: removeModule,
}
export function manageProject(args: Args) {
  const run = actionOf(does, args.action)
  if (/^(settings|save)$/.test(args.action) && args.project_id && args.project_id !== reel.id)
    throw new Error(`열려 있는 것은 ${reel.id} 예요. ${args.project_id} 을(를) action='open' 으로 먼저 여세요`)
  return run(args)
}
