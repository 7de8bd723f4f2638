// Builds a film from an analysed video. The program stores it under the id of the video before it answers.
import { call } from '../../native/native'
import { builtinCatalog } from '../scene/modules'
import { cutReels } from '../scene/projects'
import type { Scene } from '../scene/scene'

export interface Built {
  composition: Scene
  created_module_ids: string[]
  skipped_modules: { id: string; title: string; reason: string }[]
  reused_count: number
}
export async function buildFromVideo(jobId: string) {
  const args = { jobId, builtinCatalog: await builtinCatalog() }
  const built = (await call('foundry_generate_from_video', args)) as Built
  // The pictures on the first page are of the film before.
  const { [jobId]: _, ...others } = cutReels.value
  cutReels.value = others
  return built
}
