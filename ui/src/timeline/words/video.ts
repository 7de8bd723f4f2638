// A film after an analysed video: it has the same id, and is stored when it is told.
import { call } from '../../native/native'
import { builtinCatalog } from '../scene/modules'
import type { Scene } from '../scene/scene'

export interface Built {
  composition: Scene
  created_module_ids: string[]
  skipped_modules: { id: string; title: string; reason: string }[]
  reused_count: number
}
export const buildFromVideo = async (jobId: string) =>
  (await call('foundry_generate_from_video', { jobId, builtinCatalog: await builtinCatalog() })) as Built
