// Sends nodes to the open film. It can first show what would change, and then does it in one step.
import { complete, type Stored } from '../../film/document/document'
import { limits } from '../../native/commands'
import { refusal, Refusal } from '../../native/errors'
import { call, upload } from '../../native/native'
import { parcel } from '../../native/parcel'
import { hints } from '../document/read'
import { titleOf, type Design } from '../document/schema'
import { nodeOf } from '../document/tree'
import type { Sending } from '../tools/tools'
import { convert, type Reason } from './convert'
import { gather, type File } from './gather'
import { lossesIn, type Lost } from './losses'
import { layersFrom, merge, type Merged } from './merge'
import { addScenes, placesIn, shapedFor } from './places'

export interface Sent extends Omit<Merged, 'commands'> {
  sent: boolean
  scenes: { id: string; name: string; isNew: boolean }[]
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
  const { revision, film: found } = await readFilm()
  const film = shapedFor(found, design, nodeIds)
  const places = placesIn(film, design, sending)
  const before = addScenes(film, places)
  const gathered = await gather(design, film, revision, nodeIds, imageNodeIds)
  const wanted = places.map(({ board, range, nodes }) => {
    const around = { design, fps: film.fps, board, known: layersFrom(board, design.id), ...gathered }
    return { board, range, wanted: convert(around, nodes) }
  })
  const { commands, ...merged } = merge(film, design.id, wanted, choices)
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
    sent: !dryRun && (all.length > 0 || !merged.conflicts.length), // not if somebody has to choose first
    scenes: places.map(({ id, name, at }) => ({ id, name, isNew: at !== undefined })),
    ...merged,
    change: [...gathered.change, ...merged.change],
    pictures: [...gathered.reasons].map(([node, reason]) => ({ node, title: titleOf(nodeOf(design, node)!), reason })),
    lost: places.flatMap(({ nodes, range }) =>
      lossesIn(design, nodes, new Set(gathered.reasons.keys()), {
        working_space: before.some(command => command.working_space === 'gamma') ? 'gamma' : film.working_space,
        length: range.end - range.start,
      }),
    ),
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
