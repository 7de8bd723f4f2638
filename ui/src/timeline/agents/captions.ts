// Creates captions from speech and cuts speech, using the functions of the transcript panel.
import { tools } from '../../kit/speech/tools.svelte'
import { captions } from '../captions/captions.svelte'
import { captionsOf, captionsWith } from '../captions/clips'
import {
  clearCaptions,
  divide,
  divisionOf,
  inLanguage,
  putCaptions,
  restyle,
  type CaptionLook,
} from '../captions/edits'
import { inTurn } from '../scene/clips'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import type { Edit } from '../scene/scene'
import { selection } from '../scene/selection.svelte'
import { said } from '../transcript/said.svelte'
import { speech } from '../transcript/speech.svelte'
import { closing } from '../scene/edits/closing'
import { joined, type Stretch } from '../scene/stretches'
import { cutOut } from '../transcript/cutting'
import { planned, type SpeechCut } from '../transcript/pauses'
import type { Word } from '../transcript/words'
import { actionOf } from './actions'
import { change, inThisFilm } from './change'

interface Args {
  action: string
  look?: CaptionLook
  chars?: number
  single?: boolean
  pause?: number
  keep?: number
  fillers?: boolean
  pauses?: boolean
  words?: (number | [first: number, last: number])[]
  from?: number
}

// ---- Speech

const noRecogniser =
  '음성 인식 프로그램이 빠져 있어요. 사용자에게 이 프로그램을 다시 설치해 달라고 하세요. 쉼은 그 없이도 fillers=false 로 찾아 잘라요'

// Recognises the speech of all clips that have no transcript yet, which may take minutes. If only pauses are needed,
// they are found without speech recognition too.
async function heard(needsWords = true): Promise<readonly Word[]> {
  if (!said.passages.length) throw new Error('말소리가 담긴 클립이 없어요. 영상이나 소리를 먼저 타임라인에 놓아 주세요')
  await tools.read()
  const hearsWords = needsWords || tools.ready
  const isHeard = hearsWords ? speech.hasWords : speech.of
  for (const media of said.sources) if (!isHeard(media)) await inThisFilm(speech.hear(media, hearsWords))
  if (!said.sources.some(isHeard)) {
    if (hearsWords && tools.whisper === false) throw new Error(noRecogniser)
    throw new Error(speech.fault || '아직 듣는 중이에요. 잠시 뒤에 다시 불러 주세요')
  }
  return said.words
}
const secondsOf = (frames: number) => Math.round((frames / reel.scene.fps) * 100) / 100

const page = 600
async function transcript({ from = 0 }: Args) {
  const words = await heard()
  const first = Math.max(0, Math.round(from))
  const next = first + page
  return {
    fps: reel.scene.fps,
    total: words.length,
    words: words.slice(first, next).map(({ is, text, from, to }, at) => ({
      n: first + at,
      ...(is === 'pause' ? { pause: secondsOf(to - from) } : { text }),
      ...(is === 'filler' && { filler: true }),
      start_frame: Math.round(from),
      end_frame: Math.round(to),
    })),
    ...(next < words.length && { next_from: next }),
    captions: captionsOf(reel.scene).length,
  }
}

// ---- Captions

function lookOf({ look = {} }: Args): CaptionLook {
  const known = captions.fields
  for (const [key, value] of Object.entries(look)) {
    const field = known.find(field => field.key === key)
    if (!field) throw new Error(`자막 모양에 없는 값이에요: ${key} (${known.map(({ key }) => key).join(' · ')})`)
    const { field_type: type, options, min = -Infinity, max = Infinity } = field
    const fits =
      type === 'number'
        ? typeof value === 'number' && value >= min && value <= max
        : type === 'color'
          ? /^#[\da-f]{6}$/i.test(`${value}`)
          : type === 'select'
            ? !!options?.includes(`${value}`)
            : typeof value === 'string'
    const way = type === 'number' ? `${min} ~ ${max}` : type === 'color' ? '#RRGGBB' : (options?.join(' · ') ?? '글')
    if (!fits) throw new Error(`look.${key} 은(는) ${way} 로 적어 주세요`)
  }
  return look
}
const divided = ({ chars, single }: Args, old = divisionOf(reel.scene)) => {
  if (chars !== undefined && !(chars >= 1)) throw new Error('chars 는 1 이상이어야 해요')
  return { chars: Math.round(chars ?? old.chars), single: single ?? old.single }
}
const otherLanes =
  '다른 줄의 자막은 그대로예요. 그 줄의 자막 하나를 control_viewport(selected_track_id) 로 고르고 다시 부르세요'
// Changes the captions and returns them, since an agent would ask for them next.
const changed = (label: string, edit: Edit) => {
  const {
    tracks: _,
    new_track_ids: __,
    removed_track_ids: ___,
    ...rest
  } = change(label, inLanguage(selection.clip, edit))
  const all = captionsWith(selection.clip, reel.scene)
  const rows = all.slice(0, 200).map(({ id, start_frame, end_frame, params }) => ({
    ...{ id, start_frame, end_frame, text: params.text },
  }))
  return {
    ...{ ...rest, count: all.length, look: captions.look, ...divisionOf(reel.scene), captions: rows },
    ...(all.length < captionsOf(reel.scene).length && { hint: otherLanes }),
  }
}
async function make(args: Args) {
  const [look, division] = [lookOf(args), divided(args, captions.division)]
  const words = await heard()
  if (!words.some(({ is }) => is === 'word')) throw new Error('들리는 말이 없어요')
  const usual = captions.usual
  return changed('자막 넣기', inTurn([putCaptions(words, division, usual), ...(args.look ? [restyle(look)] : [])]))
}
function style(args: Args) {
  const [look, division] = [lookOf(args), divided(args)]
  if (!captionsOf(reel.scene).length) throw new Error('놓인 자막이 없어요. 먼저 action=make 로 만들어 주세요')
  const anew = args.chars !== undefined || args.single !== undefined
  return changed('자막 모양 바꾸기', inTurn([restyle(look), ...(anew ? [divide(division)] : [])]))
}

// ---- Cutting speech

const tidied = ({ pause = 0.6, keep = 0.2, fillers = false, pauses = true }: Args): SpeechCut[] =>
  planned(said.passages, { pauses, fillers, longest: pause, keep, spared: new Set() }, reel.scene.fps)
const rowOf = ({ at: [from, to], words }: SpeechCut) => ({
  start_frame: from,
  end_frame: to,
  seconds: secondsOf(to - from),
  what: words.map(({ text }) => text || '쉼').join(' '),
})
const savedBy = (stretches: Stretch[]) => secondsOf(joined(stretches).reduce((sum, [from, to]) => sum + to - from, 0))

function cut(label: string, stretches: Stretch[]) {
  const at = closing(joined(stretches))(playhead.frame)
  const { changed, total_frames } = change(label, cutOut(said.voices, stretches))
  if (changed) playhead.seek(at)
  return {
    changed,
    total_frames,
    cuts: changed ? stretches.length : 0,
    seconds_saved: changed ? savedBy(stretches) : 0,
    ...(!changed && stretches.length && { hint: '잠긴 클립은 자르지 않아요' }),
  }
}
async function findCuts(args: Args) {
  await heard(!!args.fillers)
  const cuts = tidied(args)
  return { cuts: cuts.map(rowOf), seconds_saved: savedBy(cuts.map(({ at }) => at)) }
}
async function tidy(args: Args) {
  await heard(!!args.fillers)
  return cut(
    '쉼과 군말 잘라 내기',
    tidied(args).map(({ at }) => at),
  )
}
async function cutWords({ words: wanted }: Args) {
  const words = await heard()
  if (!wanted?.length) throw new Error('words 에 transcript 번호를 적어 주세요. 예: [3, [10, 14]]')
  const stretches = wanted.map((item): Stretch => {
    const [first, last] = Array.isArray(item) ? item : [item, item]
    if (!words[first] || !words[last] || first > last) throw new Error(`없는 낱말 번호예요: ${JSON.stringify(item)}`)
    return [Math.round(words[first].from), Math.round(words[last].to)]
  })
  return {
    ...cut('말 잘라 내기', stretches),
    hint: '남은 낱말의 번호가 바뀌었어요. 더 자르려면 transcript 를 다시 보세요',
  }
}

const actions: Record<string, (args: Args) => unknown> = {
  transcript,
  make,
  style,
  clear: () => changed('자막 지우기', clearCaptions),
  find_cuts: findCuts,
  tidy,
  cut_words: cutWords,
}
export function manageCaptions(args: Args) {
  if (reel.failure) throw new Error(reel.failure)
  const run = actionOf(actions, args.action)
  return run(args)
}
