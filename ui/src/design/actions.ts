// All actions of the design page, defined once for buttons, menus and shortcuts.
import { itemOf, type Action } from '../kit/action'
import { floating, type MenuEntry, type MenuItem } from '../kit/floating/floating.svelte'
import { quoted } from '../kit/korean'
import { leftFloats } from '../kit/floating/place'
import { offer } from '../kit/floating/offer.svelte'
import { router } from '../kit/router.svelte'
import { refusal } from '../native/errors'
import { bending } from './canvas/bending.svelte'
import { canBend } from './canvas/outline'
import { pen } from './canvas/pen.svelte'
import { moved } from './canvas/placing'
import { view } from './canvas/view.svelte'
import { writing } from './canvas/writing.svelte'
import { clock } from './clock.svelte'
import { copy, hasCopied, paste } from './copy'
import { desk } from './desk.svelte'
import { boxOnCanvas, stepBeside, union } from './document/boxes'
import type { Command } from './document/commands'
import { childrenOf, isMask, titleOf, type Node } from './document/schema'
import { nodeOf, nodesIn, parentOf, placesOf, positionIn, repeatedBy } from './document/tree'
import { choosePictures, putPictures } from './pictures'
import { free, tops } from './selection'
import { ui, type Tool } from './ui.svelte'

const some = () => desk.selection.length > 0

// Asks first if unsaved work would be lost.
export function afterSaving(next: () => void) {
  desk.typed()
  if (desk.dirty) ui.leaving = next
  else next()
}
export function openDesign(name: string) {
  if (name === desk.file) return router.go('/design')
  afterSaving(async () => {
    try {
      await desk.open(name)
      clock.seek(0)
      router.go('/design')
    } catch (failure) {
      floating.complain(`“${name}”: ${refusal(failure).message}`)
    }
  })
}
export const newDesign = () =>
  afterSaving(() => {
    desk.create()
    clock.seek(0)
    router.go('/design')
  })

// Saves to the design's file. If that fails, tells or asks the user and returns false.
export const saveFile = () =>
  desk.save().then(
    () => true,
    failure => {
      const { code, message } = refusal(failure)
      if (code === 'conflict' || code === 'missing') ui.dialog = 'conflict'
      else floating.complain(message)
      return false
    },
  )
async function save() {
  if (!desk.file) ui.dialog = 'save'
  else if (await saveFile()) floating.say('저장했습니다')
}

function remove() {
  const ids = free()
  if (!ids.length) return
  const [first] = desk.nodes
  const text = ids.length > 1 ? `${ids.length}개를 지웠습니다` : `${quoted(titleOf(first!))} 지웠습니다`
  const removed = ids.map(id => nodeOf(desk.history.design, id)!)
  const gone = new Set(removed.flatMap(node => [node, ...nodesIn(node)]).map(node => node.id))
  if (!desk.change('지우기', [{ op: 'remove', ids }])) return
  const empty = [...nodesIn(desk.design)].filter(node => repeatedBy(node).some(id => gone.has(id))).length
  offer(empty ? `${text}. 이를 되풀이하던 무늬 ${empty}개가 비었습니다` : text, () => desk.history.revision, desk.undo)
}
// Copies frames to the next free place on their right, and everything else to where it is. If the last copy was moved,
// the next one is moved by the same step.
function duplicate() {
  const { design } = desk.history
  const ids = tops()
  let [right, down] = desk.copyStep
  if (!right && !down && desk.nodes.every(node => node.kind === 'frame')) {
    const boxes = (ids: readonly string[]) => ids.map(id => boxOnCanvas(design, id))
    const siblings = childrenOf(parentOf(design, ids[0]!) ?? design).map(node => node.id)
    right = stepBeside(boxes(siblings), union(boxes(ids))!)
  }
  if (
    desk.add('복제', [{ op: 'duplicate', ids, by: [right, down].map(Math.round) as [number, number] }]) &&
    (right || down)
  )
    view.reveal(chosenBox()!)
}
const group = (kind: 'group' | 'frame') =>
  desk.add(kind === 'group' ? '그룹으로 묶기' : '프레임으로 묶기', [{ op: 'group', ids: tops(), kind }])
function ungroup() {
  const ids = desk.nodes.filter(node => childrenOf(node).length).map(node => node.id)
  const inside = ids.flatMap(id => childrenOf(desk.nodes.find(node => node.id === id)!).map(node => node.id))
  if (desk.change('풀기', [{ op: 'ungroup', ids }])) desk.select(inside)
}
// Moves nodes up or down among their siblings.
function order(by: 1 | -1, whole: boolean) {
  const { design } = desk.history
  const commands = tops().map((id): Command => {
    const parent = parentOf(design, id)
    const siblings = childrenOf(parent ?? design)
    const at = positionIn(siblings, id, placesOf(design))
    return {
      op: 'move',
      ids: [id],
      parent: parent?.id ?? null,
      index: whole ? (by > 0 ? siblings.length - 1 : 0) : Math.max(0, Math.min(siblings.length - 1, at + by)),
    }
  })
  desk.change(by > 0 ? '앞으로' : '뒤로', whole && by < 0 ? commands.reverse() : commands)
}
// Switches a member for all selected nodes to the opposite of the last one's value.
export function toggle(member: 'hidden' | 'locked', ids: readonly string[] = desk.selection) {
  const last = desk.nodes.find(node => node.id === ids.at(-1))
  const on = !last?.[member]
  desk.change({ hidden: on ? '숨기기' : '보이기', locked: on ? '잠그기' : '잠금 풀기' }[member], [
    { op: 'set', ids, props: { [member]: on || null } },
  ])
}
// `name` is null to keep the old name, or empty to remove it: then the node's title tells what it is.
export function rename(id: string, name: string | null) {
  ui.renaming = null
  if (name !== null) desk.change('이름 바꾸기', [{ op: 'set', ids: [id], props: { name: name || null } }])
}
const isChosenMask = () => desk.nodes.length > 0 && isMask(desk.nodes[0]!)
const showsPicture = (node: Node | null | undefined) =>
  !!node && node.kind !== 'group' && !!node.fills?.some(paint => paint.kind === 'image')
// Turns the selection into a mask. A single node masks the siblings above it; of several nodes, the lowest masks the
// others. A shape drawn on top of a picture is meant to mask that picture, so it is first moved beneath it, and so is a
// shape with nothing above it.
function mask() {
  if (isChosenMask())
    return void desk.change('마스크 풀기', [{ op: 'set', ids: desk.selection, props: { mask: null } }])
  const { design } = desk.history
  const chosen = tops()
  const parent = parentOf(design, chosen[0]!)
  const siblings = childrenOf(parent ?? design).map(node => node.id)
  const isOnTop = chosen.length === 1 && siblings.at(-1) === chosen[0]
  const ids = isOnTop ? siblings.slice(-2) : chosen
  if (isOnTop && ids.length < 2) return floating.say('마스크로 자를 다른 레이어가 없습니다')
  const [lowest, highest] = [ids[0]!, ids.at(-1)!]
  const sinks =
    isOnTop ||
    (parent === parentOf(design, highest) &&
      showsPicture(nodeOf(design, lowest)) &&
      !showsPicture(nodeOf(design, highest)))
  const cutter = sinks ? highest : lowest
  desk.add('마스크로 쓰기', [
    ...(sinks
      ? [{ op: 'move' as const, ids: [cutter], parent: parent?.id ?? null, index: siblings.indexOf(lowest) }]
      : []),
    { op: 'set', ids: [cutter], props: { mask: 'alpha' } },
    ...(ids.length > 1 ? [{ op: 'group' as const, ids: sinks ? [cutter, ...ids.slice(0, -1)] : ids }] : []),
  ])
}
// Frames directly on the canvas have nothing to mask.
const canMask = () =>
  isChosenMask() || (some() && desk.nodes.every(node => node.kind !== 'frame' || parentOf(desk.design, node.id)))
const nudge = (x: number, y: number) => {
  if (!some()) return
  desk.join('옮기기', moved(desk.history.design, free(), [x, y], clock.time))
}
const align = (axis: 'x' | 'y', mode: 'min' | 'center' | 'max', name: string, icon: string): Action => ({
  name,
  icon,
  enabled: () => some() && (desk.selection.length > 1 || !!parentOf(desk.design, desk.selection[0]!)),
  run: () => alignTo(axis, mode, name),
})
// Aligns several nodes with each other, or a single one in its frame.
function alignTo(axis: 'x' | 'y', mode: 'min' | 'center' | 'max', name: string) {
  const ids = free()
  if (ids.length > 1) return void desk.change(name, [{ op: 'align', ids, axis, mode }])
  const parent = ids[0] && parentOf(desk.design, ids[0])
  if (!parent) return
  const [own, around] = [boxOnCanvas(desk.design, ids[0]!), boxOnCanvas(desk.design, parent.id)]
  const length = axis === 'x' ? 'w' : 'h'
  const to = {
    min: around[axis],
    center: around[axis] + (around[length] - own[length]) / 2,
    max: around[axis] + around[length] - own[length],
  }[mode]
  desk.change(name, moved(desk.history.design, ids, axis === 'x' ? [to - own.x, 0] : [0, to - own.y]))
}
const spread = (axis: 'x' | 'y', name: string, icon: string): Action => ({
  name,
  icon,
  enabled: () => desk.selection.length > 2,
  run: () => desk.change(name, [{ op: 'align', ids: free(), axis, mode: 'distribute' }]),
})
const tool = (tool: Tool, name: string, icon: string, keys?: string): Action => ({
  name,
  icon,
  keys,
  run: () => (ui.tool = tool),
  on: () => ui.tool === tool,
})
// Points of the path that is being drawn aren't steps of the design yet.
const redo = () => (pen.longer.length ? pen.again() : desk.redo())
const canRedo = () => pen.longer.length > 0 || desk.history.future.length > 0
const chosenBox = () => union(desk.selection.map(id => boxOnCanvas(desk.design, id)))

export const actions = {
  home: { name: '처음 화면', icon: 'house', run: () => router.go('/') },
  gallery: { name: '디자인 모두 보기', icon: 'frame', run: () => router.go('/design/gallery') },
  layers: {
    name: '레이어 보이기',
    icon: 'panel-left',
    keys: 'Ctrl+1',
    run: () => (leftFloats(ui.agent.value) ? (ui.layersOver = !ui.layersOver) : (ui.layers.value = !ui.layers.value)),
  },
  agent: { name: '에이전트', icon: 'bot', run: () => (ui.agent.value = !ui.agent.value), on: () => ui.agent.value },
  new: { name: '새 디자인', icon: 'file', run: newDesign },
  save: { name: '저장', icon: 'save', keys: 'Ctrl+S', run: save },
  save_as: { name: '다른 이름으로 저장', icon: 'copy', keys: 'Ctrl+Shift+S', run: () => (ui.dialog = 'save') },
  export: {
    name: '내보내기',
    icon: 'download',
    keys: 'Ctrl+Shift+E',
    run: () => (ui.dialog = 'export'),
    enabled: () => childrenOf(desk.design).length > 0,
  },
  send: {
    name: '영상으로 보내기',
    icon: 'clapperboard',
    run: () => (ui.dialog = 'send'),
    enabled: () => childrenOf(desk.design).length > 0,
  },
  undo: {
    name: '되돌리기',
    icon: 'undo-2',
    keys: 'Ctrl+Z',
    run: () => (pen.path ? pen.back() : desk.undo()),
    enabled: () => !!pen.path || desk.history.past.length > 0,
  },
  redo: {
    name: '다시 하기',
    icon: 'redo-2',
    keys: 'Ctrl+Shift+Z',
    run: redo,
    enabled: canRedo,
  },
  redo_too: { name: '다시 하기', keys: 'Ctrl+Y', run: redo, enabled: canRedo },

  select: tool('select', '고르기', 'mouse-pointer-2', 'V'),
  hand: tool('hand', '화면 옮기기', 'hand', 'H'),
  frame: tool('frame', '프레임', 'frame', 'F'),
  rectangle: tool('rectangle', '사각형', 'square', 'R'),
  ellipse: tool('ellipse', '타원', 'circle', 'E'),
  line: tool('line', '선', 'minus', 'L'),
  arrow: tool('arrow', '화살표', 'move-up-right', 'Shift+L'),
  polygon: tool('polygon', '다각형', 'hexagon'),
  star: tool('star', '별', 'star'),
  pen: tool('pen', '펜', 'pen-tool', 'P'),
  text: tool('text', '글자', 'type', 'T'),
  picture: { name: '그림 넣기', icon: 'image', keys: 'Ctrl+I', run: async () => putPictures(await choosePictures()) },

  write: {
    name: '글 고치기',
    keys: 'Enter',
    run: () => writing.open(free()[0]!),
    enabled: () => desk.nodes.length === 1 && desk.nodes[0]!.kind === 'text' && free().length === 1,
  },
  bend: {
    name: '점 고치기',
    icon: 'pen-tool',
    keys: 'Enter',
    run: () => {
      ui.tool = 'select'
      bending.open(free()[0]!)
    },
    enabled: () => desk.nodes.length === 1 && canBend(desk.nodes[0]) && free().length === 1 && !bending.node,
  },
  copy: { name: '복사', icon: 'copy', keys: 'Ctrl+C', run: copy, enabled: some },
  cut: {
    name: '잘라내기',
    keys: 'Ctrl+X',
    enabled: some,
    run: () => {
      copy()
      desk.change('잘라내기', [{ op: 'remove', ids: free() }])
    },
  },
  paste: { name: '붙이기', run: () => paste(), enabled: hasCopied },
  duplicate: { name: '복제', icon: 'copy', keys: 'Ctrl+D', run: duplicate, enabled: some },
  group: { name: '묶기', icon: 'group', keys: 'Ctrl+G', run: () => group('group'), enabled: some },
  enframe: { name: '프레임으로 묶기', icon: 'frame', keys: 'Ctrl+Alt+G', run: () => group('frame'), enabled: some },
  ungroup: {
    name: '풀기',
    keys: 'Ctrl+Shift+G',
    run: ungroup,
    enabled: () => desk.nodes.some(node => childrenOf(node).length > 0),
  },
  mask: { name: '마스크로 쓰기', icon: 'circle-dashed', keys: 'Ctrl+M', run: mask, enabled: canMask, on: isChosenMask },
  to_front: { name: '맨 앞으로', icon: 'arrow-up-to-line', keys: 'Shift+]', run: () => order(1, true), enabled: some },
  forward: { name: '앞으로', keys: ']', run: () => order(1, false), enabled: some },
  backward: { name: '뒤로', keys: '[', run: () => order(-1, false), enabled: some },
  to_back: { name: '맨 뒤로', icon: 'arrow-down-to-line', keys: 'Shift+[', run: () => order(-1, true), enabled: some },
  hidden: { name: '숨기기', icon: 'eye-off', keys: 'Ctrl+Shift+H', run: () => toggle('hidden'), enabled: some },
  locked: { name: '잠그기', icon: 'lock', keys: 'Ctrl+L', run: () => toggle('locked'), enabled: some },
  rename: {
    name: '이름 바꾸기',
    icon: 'pencil',
    keys: 'F2',
    run: () => (ui.renaming = desk.selection.at(-1) ?? null),
    enabled: some,
  },
  remove: { name: '지우기', icon: 'trash-2', keys: 'Delete', run: remove, enabled: some },
  remove_back: { name: '지우기', keys: 'Backspace', run: remove, enabled: some },
  all: {
    name: '모두 고르기',
    keys: 'Ctrl+A',
    run: () =>
      desk.select(
        childrenOf((desk.selection[0] && parentOf(desk.design, desk.selection[0])) || desk.design)
          .filter(node => !node.locked && !node.hidden)
          .map(node => node.id),
      ),
  },
  left: { name: '왼쪽으로', keys: '←', run: () => nudge(-1, 0) },
  right: { name: '오른쪽으로', keys: '→', run: () => nudge(1, 0) },
  up: { name: '위로', keys: '↑', run: () => nudge(0, -1) },
  down: { name: '아래로', keys: '↓', run: () => nudge(0, 1) },
  left_10: { name: '왼쪽으로 10', keys: 'Shift+←', run: () => nudge(-10, 0) },
  right_10: { name: '오른쪽으로 10', keys: 'Shift+→', run: () => nudge(10, 0) },
  up_10: { name: '위로 10', keys: 'Shift+↑', run: () => nudge(0, -10) },
  down_10: { name: '아래로 10', keys: 'Shift+↓', run: () => nudge(0, 10) },

  align_left: align('x', 'min', '왼쪽 맞춤', 'align-start-vertical'),
  align_center: align('x', 'center', '가운데 맞춤', 'align-center-vertical'),
  align_right: align('x', 'max', '오른쪽 맞춤', 'align-end-vertical'),
  align_top: align('y', 'min', '위 맞춤', 'align-start-horizontal'),
  align_middle: align('y', 'center', '중간 맞춤', 'align-center-horizontal'),
  align_bottom: align('y', 'max', '아래 맞춤', 'align-end-horizontal'),
  spread_x: spread('x', '가로 같은 간격', 'align-horizontal-distribute-center'),
  spread_y: spread('y', '세로 같은 간격', 'align-vertical-distribute-center'),

  fit: { name: '모두 보기', keys: 'Shift+1', run: () => view.fitAll(desk.design) },
  fit_chosen: { name: '고른 것 보기', keys: 'Shift+2', run: () => view.fit(chosenBox(), 8), enabled: some },
  actual: { name: '실제 크기', keys: 'Ctrl+0', run: () => view.zoomTo(1) },
  zoom_in: { name: '크게', keys: '+', run: () => view.zoomBy(1.5, chosenBox()) },
  zoom_out: { name: '작게', keys: '−', run: () => view.zoomBy(1 / 1.5, chosenBox()) },
  zoom_in_too: { name: '크게', keys: 'Ctrl++', run: () => view.zoomBy(1.5, chosenBox()) },
  zoom_out_too: { name: '작게', keys: 'Ctrl+−', run: () => view.zoomBy(1 / 1.5, chosenBox()) },
  grid: { name: '격자', icon: 'grid-3x3', run: () => (ui.grid.value = !ui.grid.value), on: () => ui.grid.value },
  snapping: {
    name: '달라붙기',
    icon: 'magnet',
    run: () => (ui.snapping.value = !ui.snapping.value),
    on: () => ui.snapping.value,
  },
  measuring: {
    name: '간격 재기',
    icon: 'move-horizontal',
    run: () => (ui.measuring.value = !ui.measuring.value),
    on: () => ui.measuring.value,
  },
  rulers: {
    name: '눈금자',
    icon: 'ruler',
    keys: 'Shift+R',
    run: () => (ui.rulers.value = !ui.rulers.value),
    on: () => ui.rulers.value,
  },

  motion: { name: '움직임', icon: 'diamond', keys: 'Shift+M', run: turnMotion, on: () => ui.motion },
  play: { name: '재생', icon: 'play', keys: 'Space', run: clock.toggle, enabled: () => ui.motion && !!clock.frame },
  start: { name: '처음', icon: 'skip-back', keys: 'Home', run: () => clock.seek(0), enabled: () => ui.motion },
  loop: { name: '반복', icon: 'repeat', run: () => (clock.loop = !clock.loop), on: () => clock.loop },
  clear: {
    name: '고르기 풀기',
    keys: 'Esc',
    run: () => {
      if (ui.layersOver) ui.layersOver = false
      else if (ui.tool !== 'select') ui.tool = 'select'
      else up()
    },
  },
} satisfies Record<string, Action>

// Opens or closes the timeline, and keeps the frame visible in the space that remains.
function turnMotion() {
  ui.motion = !ui.motion
  clock.playing = false
  const { frame } = clock
  if (ui.motion && frame)
    setTimeout(() => {
      const [box, seen] = [boxOnCanvas(desk.design, frame.id), view.box]
      if (box.y < seen.y || box.y + box.h > seen.y + seen.h) view.fit(box, view.now.zoom)
    }, 50)
}

// Selects the surrounding group or frame, one level at a time.
function up() {
  const parent = desk.selection.length ? parentOf(desk.design, desk.selection.at(-1)!) : undefined
  desk.select(parent && parent.kind !== 'frame' ? [parent.id] : [])
}

export type ActionId = keyof typeof actions
export const action = (id: ActionId): Action => actions[id]
export const act = (id: ActionId) => {
  if (action(id).enabled?.() ?? true) action(id).run()
}
export const menuItem = (id: ActionId, more?: Partial<MenuItem>) => itemOf(action(id), () => act(id), more)

export const nodeMenu = (): MenuEntry[] => {
  const node = desk.nodes.at(-1)
  return [
    menuItem('copy', { icon: undefined }),
    menuItem('cut'),
    menuItem('paste', { keys: 'Ctrl+V' }),
    menuItem('duplicate'),
    ...(action('bend').enabled!() ? [menuItem('bend')] : []),
    'line',
    menuItem('group'),
    menuItem('enframe'),
    ...(node && childrenOf(node).length ? [menuItem('ungroup')] : []),
    menuItem('mask', isChosenMask() ? { name: '마스크 풀기' } : {}),
    'line',
    menuItem('to_front'),
    menuItem('to_back'),
    'line',
    menuItem('send'),
    menuItem('export', { name: '그림으로 내보내기' }),
    'line',
    menuItem('hidden', node?.hidden ? { name: '보이기', icon: 'eye' } : {}),
    menuItem('locked', node?.locked ? { name: '잠금 풀기', icon: 'lock-open' } : {}),
    'line',
    menuItem('remove', { danger: true }),
  ]
}
