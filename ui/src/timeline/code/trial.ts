// A draft is run at five frames of its clip before anybody keeps it. What fails tells its line.
import { stillsOf } from '../export/drawing'
import { checkModule } from '../agents/check'
import { newClip } from '../scene/edits/media'
import type { TimelineModule } from '../scene/modules'
import { reel } from '../scene/reel.svelte'
import type { Clip, ClipKind, Scene } from '../scene/scene'
import type { Draft } from './drafts.svelte'
import { withSources, type Sources } from './panes'
import { timingWarnings } from './timing'

// Most of what moves does so at the start.
const places = [0, 0.11, 0.23, 0.53, 1]
const usualLength = 240 // of a module that no clip shows
const spotsOf = (length: number) => [...new Set(places.map(place => Math.round(place * (length - 1))))]

const lengthOf = (clip?: Clip) => (clip ? clip.end_frame - clip.start_frame : usualLength)
export const framesOf = ({ clip }: Draft) => spotsOf(lengthOf(clip))

// Who writes on meanwhile has the newest text run behind this one. All who ask wait for that.
export const tryOut = (draft: Draft): Promise<void> =>
  (draft.running ??= run(draft).finally(() => (draft.running = null)))

async function run(draft: Draft) {
  do await runOnce(draft, draft.sources)
  while (!draft.tried)
}
async function runOnce(draft: Draft, sources: Sources) {
  const { clip, module } = draft
  if (!module) throw new Error('모듈을 찾을 수 없습니다')
  const {
    problems,
    warnings = [],
    checked_frames,
  } = await checkModule({
    ...{ module_id: draft.id, track_id: clip?.id ?? null, frames: framesOf(draft) },
    ...(module.format === 'html' ? { sources } : { code_js: sources.js ?? '' }),
    params_schema: withSources(module, sources).params_schema,
  })
  draft.trial = { sources, problems, warnings: [...warnings, ...timingWarnings(sources.js)], checked_frames }
  if (!problems.length) draft.good = sources
}

// ---- Pictures

// On the film, as it will be. A module that no clip shows has a film of its own.
export async function picturesOf({ clip, module, sources }: Draft, frames: readonly number[]): Promise<string[]> {
  if (!module || !frames.length) return []
  const modules = reel.modules.map(known => (known === module ? withSources(module, sources) : known))
  const begin = clip?.start_frame ?? 0
  const scene = clip ? reel.scene : alone(module)
  const seen = frames.map(frame => begin + frame)
  return stillsOf(scene, seen, 220, null, modules)
}
function alone({ id, kind, title }: TimelineModule): Scene {
  const clip = newClip(kind as ClipKind, id, title, 0, usualLength)
  return { ...reel.scene, total_frames: usualLength, tracks: [clip] }
}
