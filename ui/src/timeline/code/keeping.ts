// Starting, saving and discarding drafts.
import { call } from '../../native/native'
import { floating } from '../../kit/floating/floating.svelte'
import { placeModuleHere } from '../library/place'
import { newId } from '../scene/clips'
import { setClips } from '../scene/edits/values'
import type { TimelineModule } from '../scene/modules'
import { reel } from '../scene/reel.svelte'
import { ui } from '../scene/ui.svelte'
import { Draft, drafts } from './drafts.svelte'
import { sameSources, sourcesOf, withSources, type PaneId, type Sources } from './panes'
import { moduleFrom, type Starter } from './starters'
import { tryOut } from './trial'

export function openCode(module: string) {
  ui.code = module
  ui.showLeft('code')
}

// ---- Starting

// Creates a module of the user's own, puts it on the film at the playhead and opens its code.
export async function begin(starter: Starter) {
  const titles = new Set(reel.modules.map(({ title }) => title))
  let title = '새 모듈'
  for (let number = 2; titles.has(title); number++) title = `새 모듈 ${number}`
  const module = { ...moduleFrom(starter), id: newId('my'), title }
  const { id } = (await call('foundry_save_module', { module })) as TimelineModule
  await reel.readModules()
  placeModuleHere(reel.modules.find(module => module.id === id)!)
  openCode(id)
}
// Clips that are named after the module get its new name.
export async function rename(module: TimelineModule, title: string) {
  await call('foundry_save_module', { module: { ...module, title } })
  await reel.readModules()
  const clips = reel.scene.tracks.filter(clip => clip.module_id === module.id && clip.label === module.title)
  if (clips.length)
    reel.change(
      '이름 바꾸기',
      setClips(
        clips.map(({ id }) => id),
        { label: title },
      ),
    )
}

// ---- Saving

// Built-in modules never change. Instead, the clip gets a copy.
function copyOf(module: TimelineModule): TimelineModule {
  const id = `${module.id}-custom`
  const taken = new Set(reel.modules.map(({ id }) => id))
  let free = id
  for (let number = 2; taken.has(free); number++) free = `${id}-${number}`
  return { ...module, id: free, title: `${module.title} (커스텀)` }
}

export async function save(draft: Draft, ai = false): Promise<TimelineModule> {
  const { module, clip, sources } = draft
  if (!module) throw new Error('모듈을 찾을 수 없습니다')
  const changed = withSources(module.is_builtin ? copyOf(module) : module, sources)
  const stored = (await call('foundry_save_module', { module: changed })) as TimelineModule
  await (ai ? reel.takeModules() : reel.readModules())
  if (module.is_builtin && clip) reel.change('내 버전으로 바꾸기', setClips([clip.id], { module_id: stored.id }), ai)
  drafts.drop(draft.id)
  if (draft.sources !== sources) drafts.write(stored, draft.sources, draft.track) // more was written meanwhile
  if (ui.code === draft.id) ui.code = stored.id
  return stored
}

// ---- Discarding

export function discard(draft: Draft) {
  drafts.drop(draft.id)
  floating.say('초안을 버렸습니다', { name: '되돌리기', run: () => drafts.put(draft) })
}
export function undoAi(draft: Draft) {
  if (!draft.ai) return false
  draft.sources = draft.ai.before
  draft.ai = null
  if (draft.module && sameSources(draft.sources, sourcesOf(draft.module))) drafts.drop(draft.id)
  else drafts.keep()
  void tryOut(draft).catch(() => {}) // its panel shows the error
  return true
}

// ---- Changes by AI

export function propose(module: TimelineModule, sources: Sources, summary: string, track: string | null = null) {
  const before = drafts.of(module.id)?.sources ?? sourcesOf(module)
  const draft = drafts.write(module, sources, track)
  if (draft) draft.ai = { before, summary }
  return draft
}

// Changes one pane at a time. The model also reads the other panes.
export async function fixByAi(draft: Draft, pane: PaneId, instruction: string): Promise<void> {
  const { module, sources } = draft
  if (!module) return
  const { fields: _, ...written } = sources
  const { text } = await call('agent_chat_tool', {
    name: 'ai_invoke_editor_agent',
    args: {
      ...{ task: 'edit_module_code', module_id: module.id, instruction, code: sources[pane] ?? '' },
      ...(module.format === 'html' ? { pane, sources: written, format: 'html' } : { language: 'javascript' }),
    },
  })
  const { code, summary, changed } = JSON.parse(text) as { code: string; summary: string; changed: boolean }
  if (drafts.of(module.id) !== draft || draft.sources !== sources)
    throw new Error('그동안 코드가 바뀌어서 AI가 고친 것을 넣지 않았습니다')
  if (!changed) throw new Error(summary || 'AI가 고칠 곳을 찾지 못했습니다')
  propose(module, { [pane]: code }, summary)
  await tryOut(draft)
}
