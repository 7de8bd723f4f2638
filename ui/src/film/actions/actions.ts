// Everything that users can do in the editor. Buttons, menus, shortcuts and agents share this list.
import { itemOf } from '../../kit/action'
import { floating, type MenuEntry, type MenuItem } from '../../kit/floating/floating.svelte'
import { router } from '../../kit/router.svelte'
import { editor, libraryFloats, type Tool } from '../ui.svelte'
import type { EditorAction } from './action'
import { carried } from './carrying.svelte'
import { components } from '../components.svelte'
import { copyLayers, moveOn } from './copies'
import { asCommand, type Command } from '../document/command'
import { film } from '../film.svelte'
import { keyTimes, membersOf } from '../edits/edits'
import { moveLayers, resizeLayer } from '../edits/timing'
import { removeLayers } from '../edits/parents'
import { here } from './here'
import { travel } from './history'
import { offerBack } from '../offer.svelte'
import { imports } from '../files/imports.svelte'
import { forgetUnsaved } from '../files/recent'
import { player } from '../playing/player.svelte'
import { groupLayers, ungroupLayer } from '../edits/groups'
import { keyActions, removeChosenKeys } from './keyactions'
import { toggleKeyed } from '../opened.svelte'
import { selection } from '../selection.svelte'
import { newId } from '../edits/ids'
import { closeBoard, makeBoard, openBoard } from './boards'
import { putAdjustment } from './putting'
import { replaceByFile } from './replacing'
import { addScenes } from './scenes'
import { sound } from '../playing/sound.svelte'
import { secondsOf, snap } from '../document/time'
import type { Layer } from '../document/document'

const some = () => selection.ids.length > 0
const free = () => selection.layers.filter(layer => !layer.locked)
const now = (layer: Layer) => snap(player.timeOf(layer), film.project.fps)

// Asks first if unsaved work would be lost.
export async function afterSaving(next: () => void) {
  await film.arrived
  if (film.revision < 0) await film.read() // the user may be faster than the program's start
  if (film.dirty) editor.leaving = next
  else next()
}
// Opens another film. Unsaved changes of this one are lost.
export async function openFilm(file: string) {
  await film.open(file, true)
  selection.clear()
  player.rewind()
}
// Begins with a scene, because nothing can be drawn without one.
export async function newFilm(width = 1920, height = 1080) {
  await film.create(true)
  forgetUnsaved()
  selection.clear()
  player.rewind()
  await film.edit('새 영상', [
    ...(width === 1920 ? [] : [asCommand({ op: 'set_project', width, height })]),
    { op: 'add_scene', name: '장면 1', at: 0, duration: 5, placement: 'push' },
  ])
}
export async function save() {
  if (!film.file) return void (editor.dialog = 'save')
  await film.save().then(
    () => floating.say('저장했습니다'),
    failure => floating.complain(failure.message),
  )
}
async function remove() {
  if (removeChosenKeys()) return
  const layers = free()
  if (!layers.length) return
  const board = film.layers.get(layers[0]!.id)!.board.layers
  const { commands, gone, stay } = removeLayers(board, layers, here)
  const name = `“${layers[0]!.name}”`
  const text =
    layers.length > 1
      ? `레이어 ${gone.length}개를 지웠습니다`
      : gone.length > 1
        ? `${name} 그룹과 안에 있던 레이어 ${gone.length - 1}개를 지웠습니다`
        : `${name} 레이어를 지웠습니다`
  const rest = stay.length ? `. 딸려 있던 레이어 ${stay.length}개는 제자리에 남습니다` : ''
  if (await film.change('레이어 지우기', commands)) offerBack(text + rest)
}
function duplicate() {
  const { ids, commands } = copyLayers(selection.layers)
  selection.expect([...ids.values()], film.change('레이어 복제', [...commands, ...moveOn(selection.layers, ids)]))
}
// What is in groups follows them, so values that are set for all layers must not reach it twice.
function selectAll() {
  const layers = film.board(player.scene)?.layers ?? []
  const inside = new Set(membersOf(layers, layers))
  selection.all(layers.filter(layer => !inside.has(layer)).map(layer => layer.id))
}
// Splits the selected layers at the playhead, and selects the halves that are visible then.
function split() {
  const halves = free().filter(layer => layer.range.start < now(layer) && now(layer) < layer.range.end)
  const { ids, commands } = copyLayers(halves, layer => ({ split_at: now(layer) }))
  if (ids.size) selection.expect([...ids.values()], film.change('레이어 나누기', commands))
}
async function group() {
  const layers = free()
  const board = layers[0] && film.layers.get(layers[0].id)?.board
  if (!board) return
  const id = newId('group')
  await selection.expect(
    [id],
    film.change('그룹으로 묶기', groupLayers(board, layers, id, carried.viewer?.middle(layers) ?? null, here)),
  )
}
async function ungroup() {
  const groups = free().filter(
    layer => layer.kind.type === 'group' && !(layer.parent && selection.set.has(layer.parent)),
  )
  const frame = secondsOf(1, film.project.fps)
  const commands = groups.map(layer => ungroupLayer(film.layers.get(layer.id)!.board, layer, frame))
  if (commands.includes(null))
    return void floating.complain('안의 레이어가 그룹의 움직임을 이어받을 수 없습니다. 그룹의 키를 지운 다음 푸세요.')
  const inside = groups.flatMap(group =>
    film.layers
      .get(group.id)!
      .board.layers.filter(layer => layer.parent === group.id)
      .map(({ id }) => id),
  )
  if (
    await film.change(
      '그룹 풀기',
      commands.flatMap(list => list!),
    )
  )
    selection.all(inside)
}
// Adds a scene with its own artboard after the one under the playhead.
async function addScene() {
  const at = player.seenScene?.range.end ?? 0
  const name = `장면 ${film.project.scenes.length + 1}`
  const made = await addScenes('장면 더하기', [{ op: 'add_scene', name, at, duration: 5, placement: 'push' }], 5)
  if (!made) return
  selection.clear()
  player.seekTo(at)
}
const each = (label: string, change: (layer: Layer) => Command[]) => {
  const commands = free().flatMap(change)
  if (commands.length) film.change(label, commands)
}
// Moves each selected layer in time. Those in a selected group go with it.
function moveTo(by: (layer: Layer) => number) {
  const all = film.layers.get(selection.layer?.id ?? '')?.board.layers ?? []
  const inside = membersOf(all, free())
  each('레이어 옮기기', layer => (inside.includes(layer) ? [] : moveLayers(all, [layer], by(layer))))
}
// Switches a layer's visibility or lock. If the layer is selected, this applies to the whole selection.
export function toggle(layer: Layer | undefined, member: 'visible' | 'locked') {
  if (!layer) return
  const value = !layer[member]
  const label = { visible: value ? '보이기' : '숨기기', locked: value ? '잠그기' : '잠금 풀기' }[member]
  const ids = selection.set.has(layer.id) ? selection.ids : [layer.id]
  film.change(
    label,
    ids.map(layer =>
      member === 'locked' ? { op: 'set_locked', layer, locked: value } : { op: 'set_layer', layer, visible: value },
    ),
  )
}
const toKey = (by: 1 | -1) =>
  player.toNext(
    selection.layers.flatMap(keyTimes),
    selection.layer ? player.timeOf(selection.layer) : player.boardTime,
    by,
  )
const align = (axis: 'x' | 'y', mode: Command<'align_layers'>['mode'], name: string, icon: string): EditorAction => ({
  name,
  icon,
  area: 'viewer',
  enabled: () => free().length > (mode === 'distribute' ? 2 : 0),
  run: () => {
    const layers = free()
    if (layers.length === 1 || layers.every(layer => carried.viewer?.box(layer)))
      carried.viewer?.align(name, axis, mode)
    else film.change(name, [{ op: 'align_layers', layers: layers.map(layer => layer.id), axis, mode }]) // not in view
  },
})
// Arrow keys move the selection, or go through time if the timeline was clicked last.
const inTime = () => !!document.activeElement?.closest('[data-area=timeline]')
const nudge = (name: string, keys: string, by: [number, number]): EditorAction => ({
  name,
  keys,
  area: 'viewer',
  enabled: () => free().length > 0 && !player.playing && !inTime(),
  run: () => carried.viewer?.nudge(by),
})
const tool = (tool: Tool, name: string, icon: string, keys?: string): EditorAction => ({
  name,
  icon,
  keys,
  area: 'viewer',
  run: () => (editor.tool = tool),
  on: () => editor.tool === tool,
})

export const actions = {
  ...keyActions,
  home: { name: '처음 화면', area: 'editor', icon: 'house', run: () => router.go('/') },
  library: {
    name: '자료 보이기',
    area: 'editor',
    icon: 'panel-left',
    keys: 'Ctrl+1',
    run: () =>
      libraryFloats() ? (editor.libraryOver = !editor.libraryOver) : (editor.library.value = !editor.library.value),
  },
  agent: {
    name: '에이전트',
    area: 'editor',
    icon: 'bot',
    run: () => (editor.agent.value = !editor.agent.value),
    on: () => editor.agent.value,
  },
  captions: { name: '자막 만들기', area: 'library', icon: 'captions', run: () => (editor.dialog = 'captions') },
  component: { name: 'HTML 구성요소 만들기', area: 'library', icon: 'code', run: () => components.open() },
  import: {
    name: '가져오기',
    area: 'library',
    icon: 'plus',
    keys: 'Ctrl+I',
    run: () => {
      editor.shown.value = 'media'
      imports.choose()
    },
  },
  new: {
    name: '새 영상',
    area: 'editor',
    icon: 'file',
    run: () => afterSaving(() => newFilm().catch(failure => floating.complain(failure.message))),
  },
  open: { name: '열기', area: 'editor', icon: 'folder-open', keys: 'Ctrl+O', run: () => (editor.dialog = 'open') },
  save: { name: '저장', area: 'editor', icon: 'save', keys: 'Ctrl+S', run: save },
  save_as: { name: '다른 이름으로 저장', area: 'editor', keys: 'Ctrl+Shift+S', run: () => (editor.dialog = 'save') },
  export: { name: '내보내기', area: 'editor', keys: 'Ctrl+M', run: () => (editor.dialog = 'export') },
  undo: {
    name: '되돌리기',
    area: 'editor',
    icon: 'undo-2',
    keys: 'Ctrl+Z',
    run: () => travel('stage_undo'),
    enabled: () => film.undo !== null,
  },
  redo: {
    name: '다시 하기',
    area: 'editor',
    icon: 'redo-2',
    keys: 'Ctrl+Shift+Z',
    run: () => travel('stage_redo'),
    enabled: () => film.redo !== null,
  },
  redo_too: {
    name: '다시 하기',
    area: 'editor',
    keys: 'Ctrl+Y',
    run: () => travel('stage_redo'),
    enabled: () => film.redo !== null,
  },

  select: tool('select', '고르기', 'mouse-pointer-2', 'V'),
  hand: tool('hand', '화면 옮기기', 'hand', 'H'),
  rect: tool('rect', '사각형', 'square', 'R'),
  ellipse: tool('ellipse', '타원', 'circle', 'E'),
  line: tool('line', '선', 'minus', 'Shift+L'),
  arrow: tool('arrow', '화살표', 'move-up-right', 'Shift+A'),
  polygon: tool('polygon', '다각형', 'hexagon'),
  star: tool('star', '별', 'star'),
  pen: tool('pen', '펜', 'pen-tool', 'P'),
  pencil: tool('pencil', '연필', 'pencil', 'Shift+P'),
  mask: tool('mask', '마스크', 'circle-dashed', 'M'),
  text: tool('text', '글', 'type', 'T'),
  anchor: tool('anchor', '기준점 옮기기', 'move', 'Y'),
  align_left: align('x', 'min', '왼쪽으로 맞추기', 'align-start-vertical'),
  align_center: align('x', 'center', '가로 가운데로 맞추기', 'align-center-vertical'),
  align_right: align('x', 'max', '오른쪽으로 맞추기', 'align-end-vertical'),
  align_top: align('y', 'min', '위로 맞추기', 'align-start-horizontal'),
  align_middle: align('y', 'center', '세로 가운데로 맞추기', 'align-center-horizontal'),
  align_bottom: align('y', 'max', '아래로 맞추기', 'align-end-horizontal'),
  spread_x: align('x', 'distribute', '가로로 고르게 놓기', 'align-horizontal-distribute-center'),
  spread_y: align('y', 'distribute', '세로로 고르게 놓기', 'align-vertical-distribute-center'),
  nudge_left: nudge('왼쪽으로', '←', [-1, 0]),
  nudge_right: nudge('오른쪽으로', '→', [1, 0]),
  nudge_up: nudge('위로', '↑', [0, -1]),
  nudge_down: nudge('아래로', '↓', [0, 1]),
  nudge_left_10: nudge('왼쪽으로 10', 'Shift+←', [-10, 0]),
  nudge_right_10: nudge('오른쪽으로 10', 'Shift+→', [10, 0]),
  nudge_up_10: nudge('위로 10', 'Shift+↑', [0, -10]),
  nudge_down_10: nudge('아래로 10', 'Shift+↓', [0, 10]),
  grid: {
    name: '안내선',
    area: 'viewer',
    icon: 'grid-3x3',
    run: () => (editor.grid.value = !editor.grid.value),
    on: () => editor.grid.value,
  },
  fit: {
    name: '화면에 맞추기',
    area: 'viewer',
    keys: 'Shift+1',
    run: () => {
      editor.zoom = null
      editor.pan = [0, 0]
    },
  },
  snapping: {
    name: '달라붙기',
    area: 'viewer',
    icon: 'magnet',
    run: () => (editor.snapping.value = !editor.snapping.value),
    on: () => editor.snapping.value,
  },
  handles: {
    name: '외곽선과 손잡이',
    area: 'viewer',
    icon: 'layers',
    run: () => (editor.handles.value = !editor.handles.value),
    on: () => editor.handles.value,
  },
  scope: {
    name: '색 분포',
    area: 'viewer',
    icon: 'chart-no-axes-column',
    run: () => (editor.scope.value = !editor.scope.value),
    on: () => editor.scope.value,
  },

  play: {
    name: '재생',
    area: 'viewer',
    icon: 'play',
    keys: 'Space',
    run: player.toggle,
    enabled: () => player.frames > 0,
  },
  start: {
    name: '처음',
    area: 'viewer',
    icon: 'skip-back',
    keys: 'Home',
    run: () => player.seek(player.bounds?.[0] ?? 0),
  },
  end: {
    name: '끝',
    area: 'viewer',
    icon: 'skip-forward',
    keys: 'End',
    run: () => player.seek((player.bounds?.[1] ?? player.frames) - 1),
  },
  back: { name: '한 프레임 뒤로', area: 'viewer', icon: 'step-back', keys: '←', run: () => player.step(-1) },
  forward: { name: '한 프레임 앞으로', area: 'viewer', icon: 'step-forward', keys: '→', run: () => player.step(1) },
  back_10: { name: '10프레임 뒤로', area: 'viewer', keys: 'Shift+←', run: () => player.step(-10) },
  forward_10: { name: '10프레임 앞으로', area: 'viewer', keys: 'Shift+→', run: () => player.step(10) },
  play_back: { name: '거꾸로 재생', area: 'viewer', keys: 'J', run: player.playBack, enabled: () => player.frames > 0 },
  stop: { name: '멈추기', area: 'viewer', keys: 'K', run: () => player.pause() },
  play_on: { name: '앞으로 재생', area: 'viewer', keys: 'L', run: () => player.playing || player.play() },
  loop: {
    name: '반복',
    area: 'viewer',
    icon: 'repeat',
    run: () => (player.loop = !player.loop),
    on: () => player.loop,
  },
  muted: { name: '소리', area: 'viewer', icon: 'volume-2', run: () => (sound.muted.value = !sound.muted.value) },
  range_start: { name: '재생 구간 시작', area: 'timeline', keys: 'I', run: () => player.mark(player.frame, null) },
  range_end: { name: '재생 구간 끝', area: 'timeline', keys: 'O', run: () => player.mark(null, player.frame + 1) },
  range_clear: {
    name: '재생 구간 풀기',
    area: 'timeline',
    run: () => (player.bounds = null),
    enabled: () => player.bounds !== null,
  },

  keyed: {
    name: '키 있는 속성 보이기',
    area: 'timeline',
    keys: 'U',
    run: () => toggleKeyed(selection.layers, film.board(player.scene)?.layers ?? []),
  },
  group: { name: '그룹으로 묶기', area: 'timeline', icon: 'folder', keys: 'Ctrl+G', run: group, enabled: some },
  ungroup: {
    name: '그룹 풀기',
    area: 'timeline',
    keys: 'Ctrl+Shift+G',
    run: ungroup,
    enabled: () => selection.layers.some(layer => layer.kind.type === 'group'),
  },
  board: {
    name: '그림판으로 만들기',
    area: 'timeline',
    icon: 'component',
    run: () => makeBoard(free()),
    enabled: some,
  },
  adjustment: { name: '조정 레이어 더하기', area: 'timeline', icon: 'blend', run: () => putAdjustment() },
  add_scene: { name: '장면 더하기', area: 'timeline', icon: 'plus', run: addScene },
  all: {
    name: '모두 고르기',
    area: 'timeline',
    keys: 'Ctrl+A',
    run: selectAll,
  },
  duplicate: { name: '복제', area: 'timeline', icon: 'copy', keys: 'Ctrl+D', run: duplicate, enabled: some },
  split: {
    name: '여기서 나누기',
    area: 'timeline',
    icon: 'scissors',
    keys: 'Ctrl+Shift+D',
    enabled: some,
    run: split,
  },
  rename: {
    name: '이름 바꾸기',
    area: 'timeline',
    icon: 'pencil',
    keys: 'F2',
    run: () => (editor.renaming = selection.layer?.id ?? null),
    enabled: some,
  },
  visible: {
    name: '보이기',
    area: 'inspector',
    icon: 'eye',
    run: () => toggle(selection.layer, 'visible'),
    enabled: some,
  },
  locked: {
    name: '잠그기',
    area: 'inspector',
    icon: 'lock',
    run: () => toggle(selection.layer, 'locked'),
    enabled: some,
  },
  remove: { name: '지우기', area: 'timeline', icon: 'trash-2', keys: 'Delete', run: remove, enabled: some },
  move_start: {
    name: '시작을 여기로',
    area: 'timeline',
    keys: '[',
    enabled: some,
    run: () => moveTo(layer => now(layer) - layer.range.start),
  },
  move_end: {
    name: '끝을 여기로',
    area: 'timeline',
    keys: ']',
    enabled: some,
    run: () => moveTo(layer => now(layer) - layer.range.end),
  },
  trim_start: {
    name: '시작을 여기서 자르기',
    area: 'timeline',
    keys: 'Alt+[',
    enabled: some,
    run: () =>
      each('레이어 자르기', layer =>
        now(layer) < layer.range.end ? resizeLayer(film.project, layer, { ...layer.range, start: now(layer) }) : [],
      ),
  },
  trim_end: {
    name: '끝을 여기서 자르기',
    area: 'timeline',
    keys: 'Alt+]',
    enabled: some,
    run: () =>
      each('레이어 자르기', layer =>
        now(layer) > layer.range.start ? resizeLayer(film.project, layer, { ...layer.range, end: now(layer) }) : [],
      ),
  },
  key_back: { name: '앞 키로', area: 'timeline', keys: ',', run: () => toKey(-1), enabled: some },
  key_forward: { name: '다음 키로', area: 'timeline', keys: '.', run: () => toKey(1), enabled: some },
  zoom_in: { name: '시간 넓히기', area: 'timeline', keys: '+', run: () => editor.timeline?.zoom(1.5) },
  zoom_out: { name: '시간 좁히기', area: 'timeline', keys: '−', run: () => editor.timeline?.zoom(1 / 1.5) },
  clear: {
    name: '고르기 풀기',
    area: 'editor',
    keys: 'Esc',
    run: () => {
      if (editor.libraryOver) editor.libraryOver = false
      else if (editor.tool !== 'select') editor.tool = 'select'
      else if (selection.ids.length) selection.clear()
      else if (player.isInside) closeBoard()
    },
  },
} satisfies Record<string, EditorAction>

export type ActionId = keyof typeof actions
export const action = (id: ActionId): EditorAction => actions[id]

const can = (id: ActionId) => action(id).enabled?.() ?? true
// If an action isn't possible yet, an edit that is on its way may change that: waits for it, and keeps later actions in
// order.
let waiting = 0
let turn = Promise.resolve()
export function act(id: ActionId) {
  if (!waiting && (can(id) || !film.busy)) return void (can(id) && action(id).run())
  waiting++
  turn = turn
    .then(async () => {
      await Promise.race([film.arrived, new Promise(done => setTimeout(done, 1000))])
      waiting--
      if (can(id)) action(id).run()
    })
    .catch(reportError) // otherwise later actions would wait forever
}
export const menuItem = (id: ActionId, more?: Partial<MenuItem>) => itemOf(action(id), () => act(id), more)

const isHeard = (layer: Layer) =>
  film.project.media?.some(({ id, kind }) => id === layer.kind.media && kind !== 'image')
const inTurn = (group: string, ids: ActionId[]): MenuEntry[] => ids.map(id => menuItem(id, { group, icon: undefined }))
// Everything about time that has no button of its own.
export const timeMenu = (): MenuEntry[] => [
  ...inTurn('재생', [
    'play_back',
    'stop',
    'play_on',
    'back_10',
    'forward_10',
    'range_start',
    'range_end',
    'range_clear',
  ]),
  ...inTurn('고른 레이어', ['move_start', 'move_end', 'trim_start', 'trim_end']),
  ...inTurn('키', ['key_back', 'key_forward', 'keyed']),
  ...inTurn('타임라인', ['adjustment', 'zoom_in', 'zoom_out']),
]
export const layerMenu = (layer: Layer): MenuEntry[] => [
  ...(layer.kind.type === 'artboard'
    ? [{ name: '그림판 열기', icon: 'component', run: () => openBoard(layer) }, 'line' as const]
    : []),
  ...(layer.kind.type === 'media' && !layer.locked
    ? [{ name: '다른 파일로 바꾸기', icon: 'folder-open', run: () => replaceByFile([layer]) }, 'line' as const]
    : []),
  menuItem('copy'),
  menuItem('cut'),
  menuItem('paste'),
  menuItem('duplicate'),
  'line',
  menuItem('split'),
  menuItem('rename'),
  menuItem('group'),
  menuItem('board'),
  ...(layer.kind.type === 'group' ? [menuItem('ungroup')] : []),
  ...(isHeard(layer)
    ? [
        {
          name: '이 소리만 듣기',
          icon: 'volume-2',
          checked: sound.alone?.id === layer.id,
          run: () => sound.listen(sound.alone?.id === layer.id ? null : layer.id),
        },
        menuItem('captions'),
      ]
    : []),
  'line',
  menuItem('visible', { name: layer.visible ? '숨기기' : '보이기', icon: layer.visible ? 'eye-off' : 'eye' }),
  menuItem('locked', { name: layer.locked ? '잠금 풀기' : '잠그기' }),
  'line',
  menuItem('remove', { danger: true }),
]
