// Everything that a user can do in the timeline editor. Buttons, menus and shortcuts all come from this list.
import { itemOf, type Action } from '../../kit/action'
import type { MenuItem } from '../../kit/floating/floating.svelte'
import { quoted } from '../../kit/korean'
import { offer } from '../../kit/floating/offer.svelte'
import { leftFloats } from '../../kit/floating/place'
import { router } from '../../kit/router.svelte'
import { floating } from '../../kit/floating/floating.svelte'
import { refusal } from '../../native/errors'
import { jobs } from '../export/jobs.svelte'
import { formatDialog } from '../format/forms.svelte'
import { copyClips, paste } from './copy'
import { cropToRange } from './edits/crop'
import { meantAt, split, trim } from './edits/cut'
import { stack } from './edits/layers'
import { duplicate } from './edits/place'
import { closeGaps, remove as removeClips } from './edits/remove'
import { inSameSection } from './edits/sections'
import { freeze } from './edits/speed'
import { cutsOf, nearestCut, putTransition } from './edits/transitions'
import { link, lockClips, putMarker, setClips, setRange } from './edits/values'
import { keying } from './keying.svelte'
import { calledBy } from './called'
import { inTurn, isSound, leadOf, linkedWith, together } from './clips'
import { isFilm, lanesOf } from './lanes'
import { looseWith } from './locks'
import { bringIn, lengthOf } from './media'
import { here, playhead } from './playhead.svelte'
import { reel } from './reel.svelte'
import type { Clip, Edit } from './scene'
import { selection } from './selection.svelte'
import { sound } from './sound.svelte'
import { seen } from './span.svelte'
import { ui, type Tool } from './ui.svelte'

const some = () => selection.ids.length > 0
function nameOf(clips: readonly Clip[]) {
  const [count, last] = [together(clips).length, clips.at(-1)!]
  return count === 1 ? quoted(calledBy(last, reel.moduleOf(last))) : `${count}개를`
}
const isUnder = (clip: Clip) => clip.start_frame < playhead.frame && playhead.frame < clip.end_frame
const toSplit = () => meantAt(reel.scene, playhead.frame, selection.ids)

// A film's sound can be turned off without its picture.
const meantIds = () => (isSound(selection.clip!) ? selection.like(selection.clip!).map(({ id }) => id) : selection.ids)

function remove(ripple: boolean) {
  if (keying.some) return void keying.remove()
  const [clips, before] = [selection.clips, reel.scene]
  const chosen = new Set(linkedWith(selection.loosened(before), selection.ids))
  if (!reel.change('클립 지우기', selection.meant(removeClips(selection.ids, { ripple })))) return
  const others = before.tracks.filter(({ id }) => !chosen.has(id) && !reel.clips.has(id))
  const along = others.length ? `딸린 ${others.length}개와 함께 ` : ''
  const heard = others.flatMap(clip => (isSound(clip) && !clip.link_id ? clip.label : []))
  const named = heard.length ? ` (소리: ${heard.slice(0, 3).join(', ')})` : ''
  const gone = clips.filter(({ id }) => !reel.clips.has(id)) // locked ones are still there
  offer(`${nameOf(gone)} ${along}지웠습니다${named}`, () => reel.scene, reel.undo)
}
function double() {
  let made: string[] = []
  if (reel.change('복제', selection.meant(duplicate(selection.ids, ids => (made = ids))))) selection.placed(made)
}
// Behind its end, or before its start, nothing of the clip would be left.
const leaves = (edge: 'start' | 'end') => () => {
  const { clip } = selection
  return !!clip && (edge === 'start' ? playhead.frame < clip.end_frame : playhead.frame > clip.start_frame)
}
const trimHere = (edge: 'start' | 'end') => {
  const by = (clip: Clip) => (edge === 'start' ? playhead.frame - clip.start_frame : here() - clip.end_frame)
  const edit: Edit = scene => {
    const chosen = selection.clip!
    const under = together(looseWith(scene, selection.ids))
      .map(clips => clips.find(({ id }) => id === chosen.id) ?? leadOf(clips))
      .filter(isUnder)
    const clips = under.length ? under : [chosen]
    return inTurn(clips.map(clip => trim(clip.id, { edge, by: by(clip) }, lengthOf)))(scene)
  }
  reel.change('클립 다듬기', selection.meant(edit))
}
const save = () =>
  reel.saving.now(true).then(
    () => floating.say('버전으로 저장했습니다'),
    failure => floating.complain(refusal(failure).message),
  )
// Moves the playhead to the next cut, end or marker.
function toEdge(by: 1 | -1) {
  const places = [
    0,
    reel.scene.total_frames - 1,
    ...(reel.scene.markers ?? []).map(({ frame }) => frame),
    ...reel.scene.tracks.flatMap(clip => [clip.start_frame, clip.end_frame]),
  ].sort((a, b) => a - b)
  const next = by > 0 ? places.find(at => at > playhead.frame) : places.findLast(at => at < playhead.frame)
  if (next !== undefined) playhead.seek(next)
}
// Selects the clip beside the selected one, in its lane or in the lane above or below. Without a selection it starts at
// the playhead, which follows so that the selected clip is visible.
function choose(across: number, down: number) {
  const lanes = lanesOf(reel.scene)
  const { clip } = selection
  const at = lanes.findIndex(({ clips }) => clips.some(({ id }) => id === clip?.id))
  const way = ({ start_frame, end_frame }: Clip) =>
    Math.max(start_frame - playhead.frame, playhead.frame - end_frame + 1, 0)
  const nearest = (clips: readonly Clip[]) => [...clips].sort((a, b) => way(a) - way(b))[0]
  const next = !clip
    ? (nearest(reel.scene.tracks.filter(isFilm)) ?? nearest(reel.scene.tracks))
    : down
      ? nearest(lanes[at + down]?.clips ?? [])
      : lanes[at]!.clips[lanes[at]!.clips.findIndex(({ id }) => id === clip.id) + across]
  if (!next) return
  selection.only(next.id)
  if (way(next)) playhead.seek(next.start_frame)
}
// Returns the clips of the selected clip's section. The selected clip comes last, so that the inspector keeps showing
// it.
function sectionClips(): Clip[] {
  const { clip } = selection
  const clips = clip ? inSameSection(reel.scene, clip) : []
  return clips.length ? [...clips.filter(({ id }) => id !== clip!.id), clip!] : []
}
const hasClips = () => reel.scene.tracks.length > 0

// Returns the cut nearest to the playhead, which gets the transition.
const cutHere = () =>
  nearestCut(
    lanesOf(reel.scene).flatMap(({ clips }) => cutsOf(clips)),
    playhead.frame,
  )
const markRange = (edge: 0 | 1) => {
  const { range, total_frames } = reel.scene
  const next: [number, number] = range ? [...range] : [0, total_frames]
  next[edge] = playhead.frame + edge
  if (next[1] - next[0] <= 1) next[1 - edge] = edge ? 0 : total_frames
  // A single frame, as at the very start, can't be played.
  const isAll = next[1] - next[0] <= 1 || next[1] - next[0] === total_frames
  reel.change('재생 구간', setRange(isAll ? null : next))
}
// Pressing J or L again plays faster.
const shuttle = (by: 1 | -1) => {
  const { speed, playing } = playhead
  playhead.play(playing && Math.sign(speed) === by ? Math.max(-8, Math.min(8, speed * 2)) : by)
}

const tool = (tool: Tool, name: string, icon: string, keys: string, more?: string): Action => ({
  name,
  icon,
  keys,
  ...(more && { more }),
  run: () => (ui.tool = tool),
  on: () => ui.tool === tool,
})

export const actions = {
  home: { name: '처음 화면', icon: 'house', run: () => router.go('/') },
  library: {
    name: '왼쪽 자리 보이기',
    icon: 'panel-left',
    keys: 'Ctrl+1',
    run: () => (leftFloats(ui.agent.value) ? (ui.over = !ui.over) : (ui.library.value = !ui.library.value)),
  },
  agent: { name: '에이전트', icon: 'bot', run: () => (ui.agent.value = !ui.agent.value), on: () => ui.agent.value },
  versions: {
    name: '버전',
    icon: 'history',
    run: () => (ui.left === 'versions' ? ui.showLeft('all') : ui.showLeft('versions')),
    on: () => ui.left === 'versions',
  },
  import: { name: '가져오기', icon: 'plus', keys: 'Ctrl+I', run: () => void bringIn() },
  save: { name: '버전으로 저장', icon: 'bookmark', keys: 'Ctrl+S', run: () => void save() },
  export: { name: '내보내기', keys: 'Ctrl+M', run: jobs.show, enabled: () => reel.scene.tracks.length > 0 },
  forms: {
    name: '다른 비율 · 다른 시작',
    icon: 'copy',
    run: formatDialog.show,
    enabled: () => !!reel.id && reel.scene.tracks.length > 0,
  },
  undo: { name: '되돌리기', icon: 'undo-2', keys: 'Ctrl+Z', run: reel.undo, enabled: () => reel.undoLabel !== null },
  redo: {
    name: '다시 하기',
    icon: 'redo-2',
    keys: 'Ctrl+Shift+Z',
    run: reel.redo,
    enabled: () => reel.redoLabel !== null,
  },
  undo_ai: {
    name: 'AI 작업 되돌리기',
    icon: 'bot',
    run: () => void reel.undoAi(),
    enabled: () => reel.steps.some(({ ai }, at) => ai && at <= reel.at),
  },

  select: tool(
    'select',
    '고르기',
    'mouse-pointer-2',
    'V',
    'Alt와 끌면 복사합니다. 끝을 Shift와 끌면 뒤따르는 클립도 함께 갑니다',
  ),
  blade: tool('split', '자르기', 'scissors', 'B'),
  roll: tool('roll', '경계 옮기기', 'unfold-horizontal', 'N'),
  slip: tool('slip', '안쪽 밀기', 'move-horizontal', 'Y'),
  rate: tool('rate', '빠르기', 'gauge', 'R'),
  snapping: {
    name: '붙이기',
    icon: 'magnet',
    keys: 'S',
    more: 'Ctrl과 끌면 붙지 않습니다',
    run: () => (ui.snapping.value = !ui.snapping.value),
    on: () => ui.snapping.value,
  },
  linked: {
    name: '영상과 소리 함께 고르기',
    icon: 'link',
    run: () => (ui.linked.value = !ui.linked.value),
    on: () => ui.linked.value,
  },
  curves: { name: '곡선', icon: 'spline', keys: 'Shift+F3', run: () => (ui.curves = !ui.curves), on: () => ui.curves },
  nearer: { name: '늘리기', icon: 'plus', keys: '+', more: 'Ctrl과 휠로도 됩니다', run: () => seen.zoom(1.5) },
  farther: { name: '줄이기', icon: 'minus', keys: '−', run: () => seen.zoom(1 / 1.5) },
  whole: { name: '전체 보기', keys: 'Shift+1', run: seen.fit },

  play: { name: '재생', icon: 'play', keys: 'Space', run: playhead.toggle },
  rewind: { name: '뒤로 재생', keys: 'J', run: () => shuttle(-1) },
  stop: { name: '멈추기', keys: 'K', run: playhead.pause },
  shuttle: { name: '빠르게 재생', keys: 'L', run: () => shuttle(1) },
  start: { name: '처음으로', icon: 'skip-back', keys: 'Home', run: () => playhead.seek(playhead.range[0]) },
  end: { name: '끝으로', icon: 'skip-forward', keys: 'End', run: () => playhead.seek(playhead.range[1] - 1) },
  back: { name: '1프레임 뒤로', icon: 'step-back', keys: '←', run: () => playhead.step(-1) },
  forward: { name: '1프레임 앞으로', icon: 'step-forward', keys: '→', run: () => playhead.step(1) },
  back10: { name: '10프레임 뒤로', keys: 'Shift+←', run: () => playhead.step(-10) },
  forward10: { name: '10프레임 앞으로', keys: 'Shift+→', run: () => playhead.step(10) },
  previous: { name: '앞 컷으로', keys: '↑', run: () => toEdge(-1) },
  next: { name: '다음 컷으로', keys: '↓', run: () => toEdge(1) },
  loop: {
    name: '되풀이',
    icon: 'repeat',
    run: () => {
      playhead.loop = !playhead.loop
      if (playhead.playing) playhead.play(playhead.speed)
    },
    on: () => playhead.loop,
  },
  muted: {
    name: '소리 끄기',
    icon: 'volume-2',
    run: () => {
      sound.muted.value = !sound.muted.value
      sound.loudness()
    },
  },
  range_in: { name: '재생 구간 시작', keys: 'I', run: () => markRange(0) },
  range_out: { name: '재생 구간 끝', keys: 'O', run: () => markRange(1) },
  range_clear: {
    name: '재생 구간 풀기',
    run: () => reel.change('재생 구간 풀기', setRange(null)),
    enabled: () => !!reel.scene.range,
  },
  crop: {
    name: '이 구간만 남기기',
    run: () => {
      if (reel.change('구간만 남기기', cropToRange)) playhead.seek(0)
    },
    enabled: () => !!reel.scene.range,
  },
  marker: {
    name: '마커 넣기',
    icon: 'bookmark',
    keys: 'M',
    run: () => reel.change('마커 넣기', putMarker({ frame: playhead.frame, label: '마커', color: '#E4B383' })),
  },

  split: {
    name: '지금 자르기',
    icon: 'scissors',
    keys: 'Ctrl+Shift+D',
    run: () => reel.change('자르기', selection.meant(split(toSplit(), playhead.frame))),
    enabled: () => toSplit().length > 0,
  },
  trim_start: { name: '앞을 지금까지 다듬기', keys: 'Alt+[', run: () => trimHere('start'), enabled: leaves('start') },
  trim_end: { name: '뒤를 지금까지 다듬기', keys: 'Alt+]', run: () => trimHere('end'), enabled: leaves('end') },
  remove: { name: '지우기', icon: 'trash-2', keys: 'Delete', run: () => remove(false), enabled: some },
  ripple: {
    name: '지우고 당기기',
    icon: 'fold-vertical',
    keys: 'Shift+Delete',
    run: () => remove(true),
    enabled: some,
  },
  close_gaps: { name: '빈틈 모두 메우기', run: () => reel.change('빈틈 메우기', closeGaps()) },
  duplicate: { name: '복제', icon: 'copy', keys: 'Ctrl+D', run: double, enabled: some },
  copy: { name: '복사', keys: 'Ctrl+C', run: () => copyClips(), enabled: some },
  cut: {
    name: '잘라내기',
    keys: 'Ctrl+X',
    run: () => {
      copyClips()
      reel.change('잘라내기', selection.meant(removeClips(selection.ids)))
    },
    enabled: some,
  },
  paste: { name: '붙여넣기', keys: 'Ctrl+V', run: () => void paste() },
  all: { name: '모두 고르기', keys: 'Ctrl+A', run: () => selection.all(reel.scene.tracks.map(({ id }) => id)) },
  section: {
    name: '이 화면의 클립 모두 고르기',
    run: () => selection.all(sectionClips().map(({ id }) => id)),
    enabled: () => sectionClips().length > 1,
  },
  clip_before: { name: '앞 클립 고르기', keys: 'Alt+←', run: () => choose(-1, 0), enabled: hasClips },
  clip_behind: { name: '뒤 클립 고르기', keys: 'Alt+→', run: () => choose(1, 0), enabled: hasClips },
  clip_above: { name: '위 줄에서 고르기', keys: 'Alt+↑', run: () => choose(0, -1), enabled: hasClips },
  clip_below: { name: '아래 줄에서 고르기', keys: 'Alt+↓', run: () => choose(0, 1), enabled: hasClips },
  values: {
    name: '고른 클립의 값으로',
    keys: 'Enter',
    run: () => document.querySelector<HTMLElement>('[data-area=inspector] .scroll :is(input, textarea)')?.focus(),
    enabled: some,
  },
  link: {
    name: '묶기',
    icon: 'link',
    keys: 'Ctrl+G',
    run: () => reel.change('묶기', link(selection.ids, true)),
    enabled: () => selection.ids.length > 1,
  },
  unlink: {
    name: '묶음 풀기',
    keys: 'Ctrl+Shift+G',
    run: () => reel.change('묶음 풀기', link(selection.ids, false)),
    enabled: () => selection.clips.some(clip => clip.link_id),
  },
  mute: {
    name: '끄기',
    icon: 'eye-off',
    run: () => {
      const muted = !selection.clip!.muted
      reel.change(muted ? '끄기' : '켜기', setClips(meantIds(), { muted }))
    },
    on: () => !!selection.clip?.muted,
    enabled: some,
  },
  solo: {
    name: '이것만 보기',
    run: () => reel.change('이것만 보기', setClips(meantIds(), { solo: !selection.clip!.solo })),
    on: () => !!selection.clip?.solo,
    enabled: some,
  },
  lock: {
    name: '잠그기',
    icon: 'lock',
    run: () => {
      const locked = !selection.clip!.locked
      reel.change(locked ? '잠그기' : '잠금 풀기', lockClips(selection.ids, locked))
    },
    on: () => !!selection.clip?.locked,
    enabled: some,
  },
  raise: { name: '위 줄로', run: () => reel.change('위 줄로', stack(selection.ids, 1)), enabled: some },
  lower: { name: '아래 줄로', run: () => reel.change('아래 줄로', stack(selection.ids, -1)), enabled: some },
  freeze: {
    name: '정지 화면 넣기',
    run: () => reel.change('정지 화면', freeze(selection.clip!.id, playhead.frame)),
    enabled: () => selection.clip?.kind === 'media' && isUnder(selection.clip),
  },
  transition: {
    name: '컷 전환 넣기',
    icon: 'blend',
    keys: 'Ctrl+T',
    run: () => reel.change('컷 전환', putTransition([cutHere()!.right.id], {})),
    enabled: () => !!cutHere(),
  },
  clear: { name: '고르기 풀기', keys: 'Esc', run: selection.clear },
} satisfies Record<string, Action>

export type ActionId = keyof typeof actions
export const action = (id: ActionId): Action => actions[id]
export function act(id: ActionId) {
  const { enabled, run } = action(id)
  if (enabled?.() ?? true) run()
}
export const menuItem = (id: ActionId, more: Partial<MenuItem> = {}): MenuItem =>
  itemOf(action(id), () => act(id), { ...(action(id).on && { checked: action(id).on!() }), ...more })

const menuOf = (ids: readonly (ActionId | null)[]) => ids.map(id => (id ? menuItem(id) : ('line' as const)))

export const clipMenu = () => [
  ...menuOf(['split', 'trim_start', 'trim_end', null]),
  ...menuOf(['duplicate', 'cut', 'copy', 'paste', null]),
  ...menuOf([
    'section',
    'link',
    'unlink',
    'freeze',
    null,
    'raise',
    'lower',
    null,
    'mute',
    'solo',
    'lock',
    null,
    'ripple',
  ]),
  menuItem('remove', { danger: true }),
]
// The menu for empty places in the lanes.
export const laneMenu = () => [
  ...menuOf(['close_gaps', 'transition', 'paste', null]),
  ...menuOf(['all', 'clip_before', 'clip_behind', 'clip_above', 'clip_below', 'values', 'clear']),
]
export const playMenu = () => [
  ...menuOf(['shuttle', 'rewind', 'stop', null]),
  ...menuOf(['back10', 'forward10', 'previous', 'next', 'end', null, 'marker', 'whole']),
]
