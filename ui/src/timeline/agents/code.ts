// The code window for agents: they read a module, write a draft, and save or discard it.
import { actionOf } from './actions'
import { difference } from './change'
import { drafts, type Draft } from '../code/drafts.svelte'
import { discard, openCode, propose, save, undoAi } from '../code/keeping'
import { panesOf, sourcesOf, type PaneId, type Sources } from '../code/panes'
import { tryOut } from '../code/trial'
import type { TimelineModule } from '../scene/modules'
import { reel } from '../scene/reel.svelte'
import { selection } from '../scene/selection.svelte'
import { ui } from '../scene/ui.svelte'

interface Args {
  action: string
  module_id?: string
  track_id?: string
  code_js?: string
  sources?: Sources
  summary?: string
  open?: boolean
  force?: boolean
}

function moduleOf({ module_id, track_id }: Args): TimelineModule {
  const clip = reel.scene.tracks.find(({ id }) => id === track_id)
  if (track_id && !clip) throw new Error(`클립을 찾지 못했어요: ${track_id}`)
  const id = module_id || clip?.module_id || (ui.left === 'code' && ui.code) || selection.clip?.module_id
  const module = reel.modules.find(module => module.id === id)
  if (module) return module
  throw new Error(id ? `없는 모듈이에요: ${id}. list_modules 로 찾으세요` : 'module_id 나 track_id 를 적어 주세요')
}
function draftOf(args: Args): Draft {
  const module = moduleOf(args)
  const draft = drafts.of(module.id)
  if (!draft) throw new Error(`초안이 없어요: ${module.id}. action='draft' 로 먼저 넣으세요`)
  return draft
}

const isOpen = ({ id }: TimelineModule) => ui.left === 'code' && ui.code === id

// ---- Reading

const codeOf = (module: TimelineModule, { fields: _, ...sources }: Sources) =>
  module.format === 'html' ? { sources } : { code_js: sources.js }
const found = ({ trial }: Draft) => ({
  ok: !trial?.problems.length,
  problems: trial?.problems ?? [],
  ...(trial?.warnings.length && { warnings: trial.warnings }),
  checked_frames: trial?.checked_frames ?? [],
})

async function read(args: Args) {
  const module = moduleOf(args)
  const draft = drafts.of(module.id)
  if (draft && !draft.tried) await tryOut(draft)
  const { id, title, kind, is_builtin, format = 'js', params_schema, default_params } = module
  return {
    ...{ module_id: id, title, kind, is_builtin, format },
    ...codeOf(module, sourcesOf(module)),
    draft: draft ? { ...codeOf(module, draft.sources), ...found(draft) } : null,
    ...{ params_schema, default_params, open: isOpen(module) },
  }
}

// ---- Writing

function given(module: TimelineModule, { code_js, sources = {} }: Args): Sources {
  const all: Record<string, unknown> = { ...sources, ...(code_js !== undefined && { js: code_js }) }
  const known = panesOf(module)
  const names = Object.keys(all).filter(name => all[name] !== undefined && all[name] !== null)
  const strange = names.filter(name => !known.includes(name as PaneId) || typeof all[name] !== 'string')
  if (strange.length || !names.length)
    throw new Error(
      module.format === 'html'
        ? 'sources 에 고친 칸의 글을 적어 주세요: { html?, css?, js? }'
        : 'code_js 에 고친 코드 전체를 적어 주세요',
    )
  return Object.fromEntries(names.map(name => [name, all[name]]))
}

async function write(args: Args) {
  const module = moduleOf(args)
  const draft = propose(module, given(module, args), args.summary ?? '', args.track_id ?? null)
  if (!draft) return { ok: true, module_id: module.id, changed: false, hint: '저장된 코드와 같아요' }
  if (args.open !== false) openCode(module.id)
  await tryOut(draft)
  const told = found(draft)
  const shown = told.ok && isOpen(module)
  const next = !told.ok
    ? "틀린 곳을 고쳐 action='draft' 로 다시 보내세요. 미리보기는 그 전 그림 그대로예요"
    : shown
      ? "look 으로 보고, 좋으면 action='save' 로 저장하세요"
      : "코드 창이 닫혀 있어 미리보기에는 안 보여요. action='open' 으로 여세요"
  return { module_id: module.id, changed: true, ...told, shown, hint: next }
}

async function keep(args: Args) {
  const draft = draftOf(args)
  draft.track = args.track_id ?? draft.track
  if (!draft.tried) await tryOut(draft)
  const problems = draft.trial!.problems
  const text = problems
    .map(({ pane, line, message }) => `${pane}${line ? ` ${line}번째 줄` : ''}: ${message}`)
    .join(' / ')
  if (problems.some(({ loop }) => loop))
    throw new Error(`끝나지 않는 되풀이가 있어서 저장하지 않았어요 (저장하면 그 모듈을 그릴 때 앱이 멈춰요). ${text}`)
  if (problems.length && !args.force)
    throw new Error(
      `코드에 틀린 곳이 있어서 저장하지 않았어요. ${text} — 고쳐서 다시 부르세요 (검사가 잘못 짚었다면 force=true)`,
    )
  const before = reel.scene
  const copied = draft.module!.is_builtin
  const { id, title } = await save(draft, true)
  return {
    saved: true,
    module_id: id,
    title,
    ...(copied && { copied_from: draft.id }),
    ...difference(before, reel.scene),
  }
}

function drop(args: Args) {
  const draft = draftOf(args)
  discard(draft)
  return { discarded: true, module_id: draft.id }
}
async function back(args: Args) {
  const draft = draftOf(args)
  if (!undoAi(draft)) throw new Error('되돌릴 AI 작업이 없어요')
  await draft.running
  return { module_id: draft.id, ...codeOf(draft.module!, draft.sources), ...found(draft) }
}
function show(args: Args) {
  const module = moduleOf(args)
  openCode(module.id)
  return { open: true, module_id: module.id }
}
function close() {
  if (ui.left === 'code') Object.assign(ui, { left: 'all', over: false })
  return { open: false }
}

const does: Record<string, (args: Args) => unknown> = {
  read,
  draft: write,
  save: keep,
  discard: drop,
  undo_ai: back,
  open: show,
  close,
}
export function editModuleCode(args: Args) {
  const run = actionOf(does, args.action)
  return run(args)
}
