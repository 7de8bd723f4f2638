// Makes copies of the open film with other aspect ratios and beginnings, and exports all of them.
import { exportAll, freeNames } from '../format/films'
import { makeOpenings, makeRatios, sizeOfRatio } from '../format/copies'
import { inForm } from '../format/measure'
import { hookOf, hookSeconds } from '../scene/edits/hook'
import type { Filling } from '../scene/edits/ratio'
import { reel } from '../scene/reel.svelte'
import { actionOf } from './actions'
import { change } from './change'

interface Args {
  action: string
  ratios?: string[]
  ratio?: string
  film?: Filling
  hooks?: { text?: string; media_id?: string }[]
  project_ids?: string[]
  folder?: string
  taken?: string[] // names that exist in that folder, added by the program
}

const goOn = 'manage_project 의 open 으로 사본을 열면 look 으로 볼 수 있어요'

async function ratios({ ratios = [], ratio, film }: Args) {
  const wanted = ratios.length ? ratios : ratio ? [ratio] : []
  if (!wanted.length) throw new Error('ratios 를 적어 주세요. 예: ["9:16", "1:1"]')
  return { original: reel.id, copies: await makeRatios(wanted, film), next: goOn }
}

async function resize({ ratio, ratios = [], film }: Args) {
  const wanted = ratio ?? ratios[0]
  if (!wanted) throw new Error('ratio 를 적어 주세요. 예: 9:16')
  const before = reel.scene
  const next = await inForm(before, sizeOfRatio(wanted), film)
  if (reel.scene !== before) throw new Error('그 사이에 영상이 바뀌었어요. 다시 불러 주세요')
  const { width, height } = next
  return { ...change(`${wanted} 로 바꾸기`, () => next), width, height }
}

function hookNow() {
  const { words, film } = hookOf(reel.scene, reel.moduleOf)
  return {
    seconds: hookSeconds,
    text: words?.text ?? null,
    ...(words && { track_id: words.clip.id }),
    media: film
      ? { media_id: film.params.media_id, name: reel.mediaOf(film)?.name ?? film.label, track_id: film.id }
      : null,
  }
}

async function hooks({ hooks = [] }: Args) {
  if (!hooks.length) throw new Error('hooks 를 적어 주세요. 예: [{"text": "다른 첫 문장"}]')
  const openings = hooks.map(({ text, media_id }) => {
    if (text === undefined && media_id === undefined) throw new Error('hooks 마다 text 나 media_id 를 적어 주세요')
    const media = reel.media.find(({ id }) => id === media_id)
    if (media_id !== undefined && !media) throw new Error(`없는 파일이에요: ${media_id}`)
    return { ...(text !== undefined && { text }), ...(media && { media }) }
  })
  return { original: reel.id, copies: await makeOpenings(openings), next: goOn }
}

async function films({ project_ids = [], folder = '', taken = [] }: Args) {
  if (!project_ids.length) throw new Error('project_ids 를 적어 주세요')
  if (!folder.startsWith('/')) throw new Error('folder 는 절대 경로여야 해요')
  const place = folder.replace(/\/+$/, '')
  const free = freeNames(place, taken)
  const path = (title: string) => `${place}/${free(title)}`
  return { jobs: await exportAll(project_ids, path), next: 'render_video 의 list 로 얼마나 되었는지 볼 수 있어요' }
}

const does: Record<string, (args: Args) => unknown> = { ratios, resize, hook_now: hookNow, hooks, export: films }

export function makeVersions(args: Args) {
  const run = actionOf(does, args.action)
  if (args.film && !['auto', 'cover', 'blur', 'fit'].includes(args.film))
    throw new Error(`모르는 film 이에요: ${args.film}`)
  if (args.action !== 'export' && (reel.failure || !reel.id)) throw new Error(reel.failure ?? '열린 프로젝트가 없어요')
  return run(args)
}
