// What a clip can draw: the modules that the program brings along, and the user's own.
import type { Module } from '../../frames/player/protocol'
import { call } from '../../native/native'

export interface TimelineModule extends Module {
  title: string
  description: string
  visual_trigger?: string
  tags?: string[]
  is_builtin: boolean
  updated_at?: number
}

// As models read of them: without their code.
export const described = ({ id, kind, title, visual_trigger, params_schema, default_params }: Described) => ({
  id,
  kind,
  title,
  visual_trigger,
  params_schema,
  default_params,
})
type Described = Pick<TimelineModule, 'id' | 'kind' | 'title' | 'visual_trigger' | 'params_schema' | 'default_params'>
export const builtinCatalog = async () => (await import('../../frames/modules')).modules.map(described)

// An own one takes the place of a built-in one with its id. Films are cut also while the own ones can't be read.
export async function listModules(): Promise<TimelineModule[]> {
  const [own, { modules }] = await Promise.all([
    call('foundry_list_modules').catch(() => []) as Promise<TimelineModule[]>,
    import('../../frames/modules'),
  ])
  const taken = new Set(own.map(({ id }) => id))
  const built = modules.filter(({ id }) => !taken.has(id))
  return [...own, ...built.map(module => ({ ...module, is_builtin: true }))]
}
