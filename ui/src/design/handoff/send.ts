// Sends nodes to the open film. It can first show what would change, and then does it in one step.
import { complete, endOf, type Artboard, type Project, type Range, type Stored } from '../../film/document/document'
import { asCommand, type Command } from '../../film/document/command'
import { limits } from '../../native/commands'
import { refusal, Refusal } from '../../native/errors'
import { call, upload } from '../../native/native'
import { parcel } from '../../native/parcel'
import { hints } from '../document/read'
import { titleOf, valueOf, type Design } from '../document/schema'
import { nodeOf } from '../document/tree'
import type { Sending } from '../tools/tools'
import { convert, type Reason } from './convert'
import { gather, type File } from './gather'
import { lossesIn, type Lost } from './losses'
import { homesIn, merge, type Merged } from './merge'

export interface Sent extends Omit<Merged, 'commands'> {
  sent: boolean
  scene: { id: string; name: string }
  pictures: { node: string; title: string; reason: Reason }[]
  lost: Lost[]
}
const max_tries = 3 // in case others edit the film at the same time

const readFilm = async () => {
  const { revision, document } = await call<{ revision: number; document: Stored }>('stage_document', {
    name: 'stage_read',
    args: {},
  })
  return { revision, film: complete(document) }
}

// The place in the film

interface Place {
  scene: { id: string; name: string }
  board: Artboard
  range: Range
  commands: Command[]
}
const freeId = (start: string, taken: readonly { id: string }[]) => {
  for (let number = 1; ; number++) if (!taken.some(({ id }) => id === `${start}-${number}`)) return `${start}-${number}`
}
// Chooses the requested scene, or else the one that already has the design, or the first. A film without scenes gets
// one.
function placeIn(film: Project, design: Design, { target = {}, nodeIds }: Sending): Place {
  const first = nodeOf(design, nodeIds[0]!)!
  const isHome = (board?: Artboard) => !!board && homesIn(board, design.id).size > 0
  const boardOf = (id: string) => film.artboards.find(board => board.id === id)
  if (target.newScene || !film.scenes.length) {
    const { name = titleOf(first), duration = first.kind === 'frame' ? valueOf(first, 'duration') / 1000 : 4 } =
      target.newScene ?? {}
    const [id, board] = [freeId('design-scene', film.scenes), freeId('design-board', film.artboards)]
    const range = { start: 0, end: duration }
    // Designs blend colours in screen values. An empty film can be switched to do the same; any other film would change
    // its look.
    const isEmpty = film.artboards.every(board => !board.layers.length)
    return {
      scene: { id, name },
      board: { id: board, name, width: film.width, height: film.height, layers: [] },
      range,
      commands: [
        ...(isEmpty ? [asCommand({ op: 'set_project', working_space: 'gamma' })] : []),
        { op: 'add_scene', id, name, at: endOf(film), duration, placement: 'strict', new_artboard_id: board },
      ],
    }
  }
  const scene =
    target.sceneId || target.artboardId
      ? film.scenes.find(scene => (target.sceneId ? scene.id === target.sceneId : scene.artboard === target.artboardId))
      : (film.scenes.find(scene => isHome(boardOf(scene.artboard))) ?? film.scenes[0])
  const board = scene && boardOf(scene.artboard)
  if (!board) throw new Refusal('not_found', '영상에 없는 장면입니다', 'stage_summary에서 장면과 그림판을 확인하세요.')
  const from = scene.source_in ?? 0
  return { scene, board, range: { start: from, end: from + scene.range.end - scene.range.start }, commands: [] }
}

// Includes only files that the program doesn't have yet.
const packed = (manifest: object, files: readonly File[]) =>
  parcel(
    {
      ...manifest,
      files: files.map(file => ('bytes' in file ? { path: file.path, size: file.bytes.byteLength } : file)),
    },
    files.flatMap(file => ('bytes' in file ? [new Uint8Array(file.bytes)] : [])),
  )

async function sendOnce(design: Design, sending: Sending): Promise<Sent> {
  const { nodeIds, imageNodeIds = [], choices, dryRun = true } = sending
  const { revision, film } = await readFilm()
  const { scene, board, range, commands: before } = placeIn(film, design, sending)
  const gathered = await gather(design, film, revision, nodeIds, imageNodeIds)
  const wanted = convert({ design, fps: film.fps, board, homes: homesIn(board, design.id), ...gathered }, nodeIds)
  const { commands, ...merged } = merge(film, board, range, design.id, wanted, choices)
  const all = [...before, ...gathered.commands, ...commands]
  if (all.length > limits.import_commands)
    throw new Refusal('limit', '한 번에 보내기에는 너무 많습니다. 프레임을 나누어 보내세요.', hints.list)
  if (!dryRun && all.length)
    await upload(
      'design_stage_send',
      packed(
        { baseRevision: revision, label: `디자인 보내기: ${titleOf(nodeOf(design, nodeIds[0]!)!)}`, commands: all },
        gathered.files,
      ),
    )
  return {
    sent: !dryRun,
    scene: { id: scene.id, name: scene.name },
    ...merged,
    pictures: [...gathered.reasons].map(([node, reason]) => ({ node, title: titleOf(nodeOf(design, node)!), reason })),
    lost: lossesIn(design, nodeIds, new Set(gathered.reasons.keys()), {
      working_space: before.some(command => command.working_space === 'gamma') ? 'gamma' : film.working_space,
    }),
  }
}

export async function sendToFilm(design: Design, sending: Sending): Promise<Sent> {
  for (let left = max_tries; ;) {
    try {
      return await sendOnce(design, sending)
    } catch (failure) {
      if (!refusal(failure).stale || !--left) throw failure
    }
  }
}
