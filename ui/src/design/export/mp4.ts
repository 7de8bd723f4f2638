// Exports a frame's motion as a film: the page draws each picture, and the program encodes them.
import { bytesOf } from '../../kit/exports/picture'
import { call } from '../../native/native'
import { boxOf } from '../document/boxes'
import { valueOf, type Design, type Node } from '../document/schema'
import { parentOf, wayTo } from '../document/tree'
import { base64 } from '../picture/images'
import { alone, Camera, pictureBox, white } from './encode'

const at_once = 10 // pictures per message
const max_message = 24 * 1024 * 1024 // characters per message; the program accepts 64 MB

export interface Constraint {
  type: 'SCALE' | 'WIDTH' | 'HEIGHT'
  value: number
}
export interface Film {
  path: string // from the save dialog
  fps?: number
  quality?: keyof typeof qualities
  constraint?: Constraint
  progress?: (share: number) => void
  signal?: AbortSignal
}
const qualities = { low: 0.6, medium: 0.8, high: 0.94 }

export const exportScale = (w: number, h: number, { type, value }: Constraint) =>
  type === 'SCALE' ? value : value / (type === 'WIDTH' ? w : h)

// Films can't be smaller or have a lower frame rate; the program would stretch them.
const [least_side, least_fps] = [320, 12]
// Films need even sides.
export function filmSize(w: number, h: number, constraint: Constraint = { type: 'SCALE', value: 1 }) {
  const scale = Math.max(exportScale(w, h, constraint), least_side / Math.min(w, h))
  const even = (side: number) => Math.max(2, Math.round((side * scale) / 2) * 2)
  return { scale, width: even(w), height: even(h) }
}

// Returns the box that a frame's film shows. Only frames within others show an outline around them, since films need the
// size that was drawn for them.
export const filmBox = (design: Design, node: Node) => (parentOf(design, node.id) ? pictureBox : boxOf)(node)

// Returns how many ms a frame's film lasts. Everything in a top frame moves on its time.
export function lengthOf(design: Design, id: string): number {
  const [top] = wayTo(design, id)
  return top?.kind === 'frame' ? valueOf(top, 'duration') : 4000
}

export async function exportFilm(
  design: Design,
  id: string,
  { path, quality = 'high', constraint, progress, signal, ...film }: Film,
): Promise<string> {
  const fps = Math.round(film.fps ?? 30) // as in the file, or the film's speed would be wrong
  const { only: all, node } = alone(design, id)
  // A frame within another one stays where it is, or it would move out of view.
  const only = parentOf(design, id) ? { ...all, nodes: [{ ...node, motion: undefined }] } : all
  const { x, y, w, h } = filmBox(design, node)
  const { scale, width, height } = filmSize(w, h, constraint)
  const count = Math.max(1, Math.round((lengthOf(design, id) / 1000) * fps))
  const times = Math.ceil(least_fps / fps) // how often each picture is repeated
  const session = await call('foundry_mp4_begin', {
    outputPath: path,
    fps: fps * times,
    width,
    height,
    audioJobId: null,
  })
  const camera = new Camera(true)
  let sent: Promise<unknown> = Promise.resolve() // the next pictures are drawn in the meantime
  try {
    let frames: string[] = []
    for (let i = 0; i < count; i++) {
      signal?.throwIfAborted()
      const canvas = await camera.take(only, [x, y, x + width / scale, y + height / scale], {
        scale,
        time: (i * 1000) / fps,
        background: white,
        source: design,
      })
      const picture = `data:image/jpeg;base64,${base64(new Uint8Array(await bytesOf(canvas, 'jpeg', qualities[quality])))}`
      for (let time = 0; time < times; time++) frames.push(picture)
      if (
        frames.length >= at_once ||
        i === count - 1 ||
        frames.reduce((sum, frame) => sum + frame.length, 0) > max_message
      ) {
        await sent
        sent = call('foundry_mp4_push_frames', { sessionId: session, framesBase64: frames })
        sent.catch(() => {})
        frames = []
      }
      progress?.((i + 1) / count)
    }
    await sent
    return await call('foundry_mp4_finish', { sessionId: session })
  } catch (error) {
    await call('foundry_mp4_abort', { sessionId: session }).catch(() => {})
    throw error
  } finally {
    camera.close()
  }
}
