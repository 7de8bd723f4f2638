// The tools with which agents work on the open design. They see and change it in the same way as its page.
import { Refusal, refusal } from '../../native/errors'
import type { Command, Operations } from '../document/commands'
import { drawCommands, type Drag } from '../document/drawing'
import type { Changes } from '../document/edit'
import { assetsIn, reverse, type History } from '../document/history'
import { hints, isRecord, Reader } from '../document/read'
import {
  childrenOf,
  eases,
  presets,
  titleOf,
  tracks,
  valueOf,
  type Key,
  type Node,
  type Table,
} from '../document/schema'
import { nodeOf, nodesIn, parentOf, wayTo } from '../document/tree'
import { help, records, row, rows } from './reply'
import { takes } from './takes'

export interface Sending {
  nodeIds: string[]
  target?: { sceneId?: string; artboardId?: string; newScene?: { name?: string; duration?: number } }
  imageNodeIds?: string[]
  choices?: Record<string, 'stage' | 'design'>
  dryRun?: boolean
}
export interface VideoSettings {
  id: string
  fps: number
  quality: 'low' | 'medium' | 'high'
  constraint: { type: 'SCALE' | 'WIDTH' | 'HEIGHT'; value: number }
}
// The parts of the open design that tools use.
export interface Desk {
  readonly name: string
  readonly dirty: boolean
  readonly selection: readonly string[]
  readonly history: History
  readonly missingFonts: readonly string[]
  edit(commands: readonly Command[]): void // makes one step; throws like `edit`
  undo(): void
  redo(): void
  exportVideo(settings: VideoSettings): void // fills in the export dialog without saving anything
  send(sending: Sending): Promise<object>
}
type Run = (desk: Desk, args: any) => object | Promise<object>

const found = (desk: Desk, id: string): Node => {
  const node = nodeOf(desk.history.design, id)
  if (!node) throw new Refusal('not_found', `${id}: 없는 노드입니다`, hints.list)
  return node
}
// Returns the outermost frame, whose time applies to the node.
function stageOf(desk: Desk, id: string) {
  found(desk, id)
  const top = wayTo(desk.history.design, id)[0]!
  if (top.kind !== 'frame') throw new Refusal('parent', `${id}: 맨 위 프레임 안의 노드가 아닙니다`, hints.list)
  return top
}

// Describes what a tool did, based on the step that it added.
function changing(run: (desk: Desk, args: any) => void): Run {
  return (desk, args) => {
    const before = desk.history
    run(desk, args)
    const { revision, past, future } = desk.history
    const isUndo = past.length < before.past.length
    const step = revision === before.revision ? undefined : isUndo ? future.at(-1) : past.at(-1)
    const { created, changed, removed }: Changes = !step
      ? { created: [], changed: [], removed: [] }
      : isUndo
        ? reverse(step)
        : step
    return { label: step?.label ?? '', ...fewer({ created, changed, removed }) }
  }
}
const most_ids = 300
const fewer = (answer: object) =>
  Object.fromEntries(
    Object.entries(answer).map(([name, list]) => [
      name,
      Array.isArray(list) && list.length > most_ids
        ? [...list.slice(0, most_ids), { more: list.length - most_ids }]
        : list,
    ]),
  )

interface Motion {
  id: string
  edit:
    | { type: 'preset'; style: string; start?: number; duration?: number; props?: object }
    | { type: 'track'; field: string; keys: Key[] }
}
function animate(desk: Desk, { id, edit }: Motion) {
  stageOf(desk, id)
  const ms = (time: number) => Math.round(time * 1e6) / 1e3
  const motion =
    edit.type === 'track'
      ? {
          tracks: {
            [edit.field]: edit.keys.map(key => ({ ...key, time: ms(key.time) })).sort((a, b) => a.time - b.time),
          },
        }
      : {
          presets: [
            ...(found(desk, id).motion?.presets ?? []),
            {
              style: edit.style,
              start: ms(edit.start ?? 0),
              duration: ms(edit.duration ?? 0.5),
              props: edit.props ?? {},
            },
          ],
        }
  desk.edit([{ op: 'set', ids: [id], props: { motion } as Operations['set']['props'] }])
}

function draw(desk: Desk, { steps }: { steps: (Omit<Drag, 'from' | 'to'> & { points: Drag['from'][] })[] }) {
  desk.edit(
    drawCommands(
      desk.history.design,
      steps.map(({ points, ...drag }) => ({ ...drag, from: points[0]!, to: points[1]! })),
    ),
  )
}

// Only people put new pictures into a design. Shapes with others would be empty.
function checkPictures({ history }: Desk, commands: unknown) {
  const wanted = new Set<unknown>()
  const look = (value: unknown) => {
    if (isRecord(value) && value.kind === 'image' && 'asset' in value) wanted.add(value.asset)
    else if (value && typeof value === 'object') Object.values(value).forEach(look)
  }
  look(commands)
  if (!wanted.size) return
  const there = assetsIn(history)
  const strange = [...wanted].find(asset => !there.has(String(asset)))
  if (strange === undefined) return
  throw new Refusal(
    'not_found',
    `${strange}: 디자인에 없는 그림입니다`,
    'pictures에 있는 그림만 쓸 수 있습니다. 새 그림은 사용자가 넣습니다. 넣어 달라고 하세요.',
    {
      pictures: [...there].slice(0, most_ids).map(([asset, node]) => ({ asset, node: node.id, title: titleOf(node) })),
    },
  )
}

// Each has an entry in the program's catalogue, which says what it takes.
export const tools: Record<string, Run> = {
  design_summary: ({ name, dirty, selection, history: { design }, missingFonts }) => ({
    name,
    dirty,
    selection: selection.slice(0, most_ids),
    missing_fonts: missingFonts,
    frames: childrenOf(design)
      .filter(node => node.kind === 'frame')
      .slice(0, most_ids)
      .map(node => ({ ...row(node, null), duration: valueOf(node, 'duration') })),
  }),
  design_list: ({ history: { design } }) => ({ nodes: rows(design) }),
  design_find({ history: { design } }, { name, limit }) {
    const wanted = name.toLowerCase()
    const nodes = [...nodesIn(design)].filter(
      node =>
        titleOf(node).toLowerCase().includes(wanted) ||
        node.id.includes(wanted) ||
        (node.kind === 'text' && node.text?.toLowerCase().includes(wanted)),
    )
    return {
      count: nodes.length,
      nodes: nodes.slice(0, limit).map(node => row(node, parentOf(design, node.id)?.id ?? null)),
    }
  },
  design_read: ({ selection, history: { design } }) => ({
    nodes: records(selection.length ? selection.flatMap(id => nodeOf(design, id) ?? []) : childrenOf(design)),
  }),
  design_get: (desk, { id }) => ({
    parent: (found(desk, id), parentOf(desk.history.design, id)?.id ?? null),
    node: records([found(desk, id)])[0],
  }),
  design_help: help,
  design_get_motion_context(desk, { id }) {
    const frame = stageOf(desk, id)
    return {
      frame: frame.id,
      duration: valueOf(frame, 'duration'),
      motion: found(desk, id).motion ?? {},
      fields: Object.keys(tracks),
      styles: Object.keys(presets),
      eases,
    }
  },
  design_batch: changing((desk, { commands }) => {
    checkPictures(desk, commands)
    desk.edit(commands)
  }),
  design_undo: changing(desk => desk.undo()),
  design_redo: changing(desk => desk.redo()),
  design_motion: changing(animate),
  design_cursor: changing(draw),
  design_export_video(desk, { base_revision: _, ...settings }) {
    if (stageOf(desk, settings.id).id !== settings.id)
      throw new Refusal('parent', `${settings.id}: 맨 위 프레임이 아닙니다`, hints.list)
    desk.exportVideo(settings)
    return { status: 'awaiting_confirmation' }
  },
  async design_to_editor(desk, given: Sending) {
    const sending = { imageNodeIds: [], choices: {}, dryRun: true, target: {}, ...given }
    ;[...sending.nodeIds, ...sending.imageNodeIds].forEach(id => found(desk, id))
    for (const [key, choice] of Object.entries(sending.choices))
      if (choice !== 'stage' && choice !== 'design')
        throw new Refusal('value', `choices.${key}: stage 또는 design입니다`, hints.help)
    return fewer(await desk.send(sending))
  },
}

function checkRevision({ history }: Desk, { base_revision: given }: { base_revision?: number }) {
  const { revision } = history
  if (given === undefined || given === revision) return
  throw new Refusal(
    'stale_revision',
    `디자인이 변경되었습니다. 받은 revision은 ${given}, 지금은 ${revision}입니다`,
    'design_summary로 최신 revision을 읽고 다시 계획하세요.',
    { expected: given, actual: revision },
  )
}

// Fills in the defaults of missing members.
function takeArgs(table: Table, args: unknown) {
  const reader = new Reader('command')
  const given = reader.value({ is: 'record', of: table }, args) as Record<string, unknown>
  const defaults = Object.entries(table).flatMap(([name, row]) =>
    row.default === undefined ? [] : [[name, row.default]],
  )
  return { ...Object.fromEntries(defaults), ...given }
}

// Failures are returned as JSON text: {error: {code, message, …}, hint}.
export function failureText(failure: unknown): string {
  const { code, message, hint, detail } = refusal(failure)
  return JSON.stringify({ error: { code, message, ...(isRecord(detail) && detail) }, hint })
}

export async function runTool(
  desk: Desk,
  { name, args, expires = Infinity }: { name: string; args: unknown; expires?: number },
): Promise<object> {
  try {
    // By then the agent has already had an answer, and mustn't be surprised by later changes.
    if (Date.now() > expires) throw new Refusal('expired', '요청 시간이 지나 실행하지 않았습니다.', '다시 요청하세요.')
    const [run, table] = [tools[name], takes.get(name)]
    if (!run || !table) throw new Refusal('unknown', `${name}: 없는 도구입니다`, hints.help)
    const taken = takeArgs(table, args)
    checkRevision(desk, taken)
    const answer = await run(desk, taken)
    return { revision: desk.history.revision, ...answer }
  } catch (failure) {
    throw new Error(failureText(failure))
  }
}
