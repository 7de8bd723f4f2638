// The modules that clips can draw: those that come with the program, and the user's own.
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

// The description that models get, without the code.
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

// The user's module replaces a built-in one with the same id. If the user's modules can't be read, the built-in ones
// still work.
export async function listModules(): Promise<TimelineModule[]> {
  const [own, { modules }] = await Promise.all([
    call('foundry_list_modules').catch(() => []) as Promise<TimelineModule[]>,
    import('../../frames/modules'),
  ])
  const taken = new Set(own.map(({ id }) => id))
  const built = modules.filter(({ id }) => !taken.has(id))
  return [...own, ...built.map(module => ({ ...module, is_builtin: true }))]
}

// Agents search for built-in modules and use them, so the program needs their list.
let told: Promise<unknown> | null = null
export const tellModules = () =>
  (told ??= import('../../frames/modules').then(({ modules }) =>
    call('editor_mcp_register_builtins', { modules: modules.map(module => ({ ...module, is_builtin: true })) }),
  ))
