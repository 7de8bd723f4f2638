// Answers agents that want to see the open editor, press its buttons, or draw in it with their own cursors.
import { enterTyped } from '../../kit/fields/typed'
import { floating } from '../../kit/floating/floating.svelte'
import { soon } from '../../kit/picture/canvas'
import { answered, call, on } from '../../native/native'
import { answer } from '../../native/requests'
import { refusal } from '../../native/errors'
import { checkNumbers, findButtons, press, type ButtonOptions } from './buttons'
import type { Change } from '../document/changes'
import type { Command } from '../document/command'
import { bringLetters } from '../files/letters'
import { film, tool, type Outcome } from '../film.svelte'
import { fontForText } from '../typed'
import { ownerOf } from '../keys/keying.svelte'
import { planned, type DrawingPlace, type Plan, type Planned } from './plan'
import { player } from '../playing/player.svelte'
import { selection } from '../selection.svelte'
import { editor, type TimelineView } from '../ui.svelte'

interface Request<Options> {
  options: Options
  expires: number
}
interface CursorRequest {
  plan: Plan
  source: { run?: string } | null
  expires: number
}
export interface Cursor {
  name: string
  x: number
  y: number
}

const sleep = (ms: number) => new Promise(done => setTimeout(done, ms))
const patience = 5000 // ms
// Refuses expired requests: the agent has already been told that they failed. Others wait until this page has the film
// that the agent knows, which it may have edited a moment ago.
const inTime =
  <Params extends { expires: number; revision?: number }, Reply>(run: (params: Params) => Reply) =>
  async (params: Params) => {
    const { expires, revision = 0 } = params
    for (const end = Date.now() + patience; film.revision < revision && Date.now() < end;) await sleep(10)
    if (Date.now() > expires) throw new Error('요청 시간이 지나 실행하지 않았습니다.')
    return run(params)
  }

// ---- Looking

// Waits until the picture shows the current frame and revision, and the page has been painted.
async function painted() {
  const isShown = () =>
    player.playing || !player.frames || (player.shown === player.frame && player.shownRevision >= film.revision)
  for (let left = 120; left > 0 && !isShown(); --left) await sleep(50)
  await new Promise<void>(done => void soon(() => soon(done)))
  await sleep(50)
}

async function screenshot({ options: { area = 'editor' } }: Request<{ area?: string }>) {
  const element = [...document.querySelectorAll<HTMLElement>('[data-area]')].find(each => each.dataset.area === area)
  if (!element) throw new Error('이 영역은 지금 화면에 없습니다.')
  await painted()
  const { x, y, width: whole, height } = element.getBoundingClientRect()
  // Conversations beside the film are private.
  const own = document.querySelector('[data-private]')?.getBoundingClientRect()
  const width = own && own.left > x ? Math.min(whole, own.left - x) : whole
  const jpeg = await call('stage_editor_snapshot', { rect: [Math.max(0, x), Math.max(0, y), width, height] })
  return { jpeg, area, width: Math.round(width), height: Math.round(height), revision: film.revision }
}

interface TimelineOptions {
  dx?: number
  dy?: number
  x?: number
  y?: number
  keys?: boolean
  seek?: boolean
  layer?: string
  scene?: string
  time?: number
  zoom?: number
}

async function timeline({ options }: Request<TimelineOptions>) {
  checkNumbers({ dx: options.dx, dy: options.dy, x: options.x, y: options.y, time: options.time, zoom: options.zoom })
  if (options.zoom !== undefined && !(options.zoom >= 1 && options.zoom <= 64)) throw new Error('zoom은 1~64입니다.')
  const { dx = 0, dy = 0, keys, seek, layer, time } = options
  const scene =
    options.scene && options.scene !== 'project'
      ? film.project.scenes.find(({ id }) => id === options.scene)
      : undefined
  if (options.scene && options.scene !== 'project' && !scene)
    throw new Error('없는 장면입니다. stage_summary에서 ID를 확인하세요.')
  if (layer && !film.layer(layer)) throw new Error('없는 레이어입니다. stage_summary에서 ID를 확인하세요.')
  if (seek) player.seekTo(time ?? scene?.range.start ?? player.seconds)
  else if (scene && scene.id !== player.scene?.id)
    throw new Error('타임라인은 재생 헤드가 있는 장면을 보여 줍니다. seek=true로 옮기세요.')
  await sleep(50)
  const view = editor.timeline
  const shown = player.scene
  if (!view || !shown) throw new Error('아직 장면이 없습니다.')
  if (keys !== undefined)
    (layer ? [layer] : (film.board(shown)?.layers.map(({ id }) => id) ?? [])).forEach(id => view.open(id, keys))
  await sleep(50)

  const now = view.look()
  const whole = now.whole.to - now.whole.from
  const length = options.zoom ? whole / options.zoom : now.span.to - now.span.from
  const perPixel = length / now.width
  const middle =
    time === undefined ? (now.span.from + now.span.to) / 2 : time - shown.range.start + (shown.source_in ?? 0)
  const from = options.x === undefined ? middle - length / 2 : now.whole.from + options.x * perPixel
  const row = layer ? now.rows.findIndex(({ id }) => id === layer) * now.rowHeight - now.height / 2 : undefined
  view.show({ from: from + dx * perPixel, to: from + length + dx * perPixel }, (options.y ?? row ?? now.top) + dy)
  await sleep(50)
  return described(view.look())
}

function described({ span, whole, top, width, height, rows, rowHeight }: TimelineView) {
  const scene = player.scene!
  const project = (seconds: number) => Math.round((seconds + scene.range.start - (scene.source_in ?? 0)) * 1000) / 1000
  return {
    revision: film.revision,
    scene: scene.id,
    time: player.seconds,
    from: project(span.from),
    to: project(span.to),
    zoom: Math.round(((whole.to - whole.from) / (span.to - span.from)) * 100) / 100,
    x: Math.round(((span.from - whole.from) / (span.to - span.from)) * width),
    y: Math.round(top),
    height: rows.length * rowHeight,
    layers: rows.slice(Math.floor(top / rowHeight), Math.ceil((top + height) / rowHeight)),
  }
}

// ---- Drawing

// The revision in which each object last changed, to refuse plans that are older.
const changed = new Map<string, number>()
let changedBefore = 0 // the revision up to which changes have been forgotten
function noteChanges({ revision, changes }: { revision: number; changes: Change[] }) {
  for (const { target } of changes) if (target) (changed.delete(target), changed.set(target, revision))
  while (changed.size > 10000) {
    const [oldest, at] = changed.entries().next().value!
    changedBefore = at
    changed.delete(oldest)
  }
}

class AgentCursors {
  shown = $state.raw<Cursor[]>([])

  // Moves all cursors along their paths at the same time. Long plans don't take longer than short ones.
  async play(plan: Plan, steps: Planned[], isStopped: () => boolean) {
    const paths = plan.lanes.map((_, lane) => steps.filter(step => step.lane === lane).flatMap(step => step.path))
    const turns = Math.min(12, Math.max(...paths.map(path => path.length)))
    for (let turn = 0; turn < turns; ++turn) {
      this.shown = plan.lanes.flatMap(({ agent }, lane) => {
        const path = paths[lane]!
        const point = path[Math.round((turn / Math.max(1, turns - 1)) * (path.length - 1))]
        return point ? [{ name: `${agent}`.slice(0, 40), x: point[0], y: point[1] }] : []
      })
      await sleep(180)
      if (isStopped()) throw new Error('작업이 중지되어 그리지 않았습니다.')
    }
  }
}
export const cursors = new AgentCursors()

function checkPlan(plan: Plan) {
  const { lanes } = plan
  const sound =
    Array.isArray(lanes) &&
    lanes.length >= 1 &&
    lanes.length <= 4 &&
    lanes.every(lane => Array.isArray(lane?.steps) && lane.steps.length <= 64)
  if (!sound) throw new Error('lanes는 커서 1~4개이고 커서마다 steps는 64단계 이하입니다.')
  if (!lanes.every(({ steps }) => steps.every(step => typeof step?.tool === 'string' && typeof step.id === 'string')))
    throw new Error('단계마다 tool과 id가 필요합니다.')
  const targets = lanes.flatMap(({ steps }) => steps.flatMap(({ id, target }) => [id, target ?? id]))
  const late = targets.find(id => (changed.get(id) ?? 0) > plan.base_revision)
  if (late || plan.base_revision < changedBefore)
    throw new Error(`그 사이 대상이 바뀌었습니다: ${late ?? ''}. stage_summary로 다시 확인하세요.`)
}

// Adds a scene if the film has none, and a font if the plan has the first text.
async function prepare(plan: Plan): Promise<{ commands: Command[]; place: DrawingPlace }> {
  const commands: Command[] = []
  const scene = player.scene
  const board = plan.artboard ?? scene?.artboard ?? 'board-agent'
  if (!film.project.scenes.length)
    commands.push({ op: 'add_scene', name: '장면 1', at: 0, duration: 5, placement: 'push', new_artboard_id: board })
  const writes = plan.lanes.some(({ steps }) => steps.some(({ tool }) => tool === 'text'))
  if (writes) commands.push(...(await fontForText()))
  const shown = film.project.scenes.find(({ artboard }) => artboard === board)
  const start = shown?.source_in ?? 0
  const range = { start, end: start + (shown ? shown.range.end - shown.range.start : 5) }
  return {
    commands,
    place: { board, range, time: scene?.artboard === board ? player.boardTime : start, find: ownerOf },
  }
}

// Agents may send any value, so the panels only see it once the program has taken it.
const sent = (label: string, commands: Command[]) =>
  film.turn(
    async revision =>
      tool<Outcome>('stage_cursor_batch', { label, ...(await bringLetters(film.project.fonts, revision, commands)) }),
    false,
  )

async function draw({ plan, source }: CursorRequest) {
  checkPlan(plan)
  const { commands, place } = await prepare(plan)
  const steps = planned(plan, place)
  const names = plan.lanes
    .map(({ agent }) => agent)
    .join(', ')
    .slice(0, 80)
  const starts = steps.map(
    (_, at) => commands.length + steps.slice(0, at).reduce((sum, step) => sum + step.commands.length, 0),
  )
  // Draws nothing if the agent's conversation ends or is stopped.
  let isStopped = false
  const off = on('agent-chat://event', ({ run_id, kind }) => {
    isStopped ||= kind === 'done' && run_id === source?.run
  })
  try {
    await cursors.play(plan, steps, () => isStopped)
    const all = [...commands, ...steps.flatMap(step => step.commands)]
    const revision = all.length ? (await sent(`${names}: 함께 그리기`, all)).revision : film.revision
    selection.all(
      steps
        .filter(({ id }) => film.layer(id))
        .slice(-1)
        .map(({ id }) => id),
    )
    return { applied: steps.length, revision }
  } catch (failure) {
    const { code, message, detail } = refusal(failure)
    const { index, at } = (detail ?? {}) as { index?: number; at?: string }
    const fault = index ?? Number(/^commands\[(\d+)\]/.exec(at ?? '')?.[1] ?? -1)
    const step = steps[starts.findLastIndex(start => start <= fault)]
    return {
      applied: 0,
      revision: film.revision,
      failed: { code, message, ...(step && { lane: step.lane + 1, step: step.step + 1, id: step.id }) },
    }
  } finally {
    off()
    cursors.shown = []
  }
}

// ---- Going to another film

// An agent is about to open one. It may have layers with the same ids, so what the user has typed must arrive before.
async function enter() {
  await answered(enterTyped)
  await film.arrived
}
function leave() {
  floating.leaveDialogs()
  selection.clear()
}

// Answers agents while the editor is open. Returns a function that ends this.
export function answerAgents(): () => void {
  const offs = [
    on('stage://changed', noteChanges),
    answer('stage_screenshot', inTime(screenshot)),
    answer('stage_timeline', inTime(timeline)),
    answer(
      'stage_ui',
      inTime(({ options }: Request<ButtonOptions>) =>
        options.button === undefined ? findButtons(options) : press(options),
      ),
    ),
    answer('stage_cursor', inTime(draw)),
    answer('enter_typed', enter),
    answer('leave_film', leave),
  ]
  return () => offs.forEach(off => off())
}
