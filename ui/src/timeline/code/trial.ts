// Runs a draft at five frames of its clip before it can be saved. Errors are shown with their line.
import { stillsOf } from '../export/drawing'
import { checkModule } from '../agents/check'
import { newClip } from '../scene/edits/media'
import type { TimelineModule } from '../scene/modules'
import { reel } from '../scene/reel.svelte'
import type { Clip, ClipKind, Scene } from '../scene/scene'
import { drafts, type Draft } from './drafts.svelte'
import { withSources, type Sources } from './panes'
import { timingWarnings } from './timing'

// Most animations happen at the beginning.
const places = [0, 0.11, 0.23, 0.53, 1]
const usualLength = 240 // frames, for a module that no clip uses
const spotsOf = (length: number) => [...new Set(places.map(place => Math.round(place * (length - 1))))]

const lengthOf = (clip?: Clip) => (clip ? clip.end_frame - clip.start_frame : usualLength)
export const trialFrames = ({ clip }: Draft) => spotsOf(lengthOf(clip))

// If somebody goes on writing during the run, the newest code is run after it. All callers wait for that.
export function tryOut(draft: Draft): Promise<void> {
  if (draft.running) return draft.running
  const done = () => {
    draft.running = null
    drafts.keep()
  }
  draft.running = run(draft).finally(done)
  drafts.keep() // also that it runs, in case that ends the page
  return draft.running
}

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
    ...{ module_id: draft.id, track_id: clip?.id ?? null, frames: trialFrames(draft) },
    ...(module.format === 'html' ? { sources } : { code_js: sources.js ?? '' }),
    params_schema: withSources(module, sources).params_schema,
  })
  draft.trial = { sources, problems, warnings: [...warnings, ...timingWarnings(sources.js)], checked_frames }
  if (!problems.length) draft.good = sources
}

// ---- Pictures

// Draws the draft within the film. A module that no clip uses gets an empty film.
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
