// Tries out a module's code before it is stored. Nothing that is stored or visible changes.
import type { Field, Module } from '../../frames/player/protocol'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import { beside } from './beside'

interface Asked {
  module_id?: string | null
  track_id?: string | null
  code_js?: string | null
  sources?: Partial<Record<'html' | 'css' | 'js', string | null>> | null
  format?: 'html' | 'js' | null
  params_schema?: Field[] | null
  params?: Record<string, unknown> | null
  frames?: number[] | null
}

function moduleOf({ code_js, sources, format, params_schema }: Asked, id: string, known?: Module): Module {
  const usual = code_js && !sources ? 'js' : (known?.format ?? (known || !sources?.html ? 'js' : 'html'))
  const base = {
    id,
    kind: known?.kind ?? 'anim-plugin',
    params_schema: params_schema ?? known?.params_schema ?? [],
    default_params: known?.default_params ?? {},
  }
  if ((format ?? usual) === 'js') return { ...base, code_js: code_js ?? sources?.js ?? known?.code_js ?? '' }
  const pane = (name: 'html' | 'css' | 'js') => sources?.[name] ?? known?.[name] ?? ''
  return { ...base, format: 'html', code_js: '', html: pane('html'), css: pane('css'), js: pane('js') }
}

export async function checkModule(asked: Asked) {
  const { scene } = reel
  const clip = scene.tracks.find(({ id }) => id === asked.track_id)
  if (asked.track_id && !clip) throw new Error(`클립을 찾지 못했어요: ${asked.track_id}`)
  const id = asked.module_id || clip?.module_id || 'trial'
  const known = reel.modules.find(module => module.id === id)
  if (!known && !asked.code_js && !asked.sources)
    throw new Error(asked.module_id ? `없는 모듈이에요: ${id}` : '검사할 code_js, sources 나 module_id 를 적어 주세요')

  const module = moduleOf(asked, id, known)
  const usual = Object.fromEntries(module.params_schema.map(field => [field.key, field.default_value]))
  const params = { ...usual, ...module.default_params, ...clip?.params, ...asked.params }
  const { problems, warnings, checked_frames } = await beside({ ...scene, tracks: [] }, frame =>
    frame.check({
      module,
      params,
      ...(asked.frames?.length && { frames: asked.frames }),
      ...(clip && {
        length: clip.end_frame - clip.start_frame,
        at: Math.max(0, Math.floor(playhead.frame) - clip.start_frame),
      }),
    }),
  )
  const ok = !problems.length
  return {
    ok,
    format: module.format ?? 'js',
    problems,
    ...(warnings.length && { warnings }),
    checked_frames,
    ...(ok && { note: '그려 본 프레임에서는 틀린 곳이 없어요. 어떻게 보이는지는 look 으로 확인하세요' }),
  }
}
