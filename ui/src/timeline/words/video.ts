// Builds a film from an analysed video. The program stores it under the id of the video before it answers.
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
