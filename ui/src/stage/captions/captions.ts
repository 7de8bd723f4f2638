// Turns recognized words into captions, and captions into layers.
import type { SpeechWord } from '../../native/commands'
import type { Artboard, Fps, Layer, Media, Range } from '../../film/document/document'
import type { Command } from '../../film/document/command'
import { sourceOf } from '../../film/document/source'
import { rate, snap } from '../../film/document/time'

// ---- Captions

export interface Caption extends Range {
  text: string
}

// Japanese and Chinese have no spaces between words.
const close = /[\u3040-\u30ff\u3400-\u9fff]/
const join = (before: string, after: string) =>
  close.test(before.at(-1) ?? '') && close.test(after[0] ?? '') ? before + after : `${before} ${after}`
const longest = 7 // seconds

// A caption ends with its sentence, at a pause, or when it is full.
export function captionsOf(words: SpeechWord[], most: number): Caption[] {
  const captions: Caption[] = []
  for (const { text, start, end } of words) {
    const before = captions.at(-1)
    const fits =
      before &&
      start - before.end < 0.4 &&
      end - before.start <= longest &&
      !/[.?!。？！…]["'”’]?$/.test(before.text) &&
      [...join(before.text, text)].length <= most
    if (fits) [before.text, before.end] = [join(before.text, text), end]
    else captions.push({ text, start, end })
  }
  // Extends captions so that they can be read, and up to the next one if it follows soon.
  return captions.map((caption, index) => {
    const next = captions[index + 1]?.start ?? Infinity
    const end = next - caption.end < 0.7 ? next : Math.min(next, Math.max(caption.end, caption.start + 0.8))
    return { ...caption, end }
  })
}

// ---- Layers

export const speaks = (layer: Layer, media: Media[]) =>
  layer.kind.type === 'media' &&
  ['video', 'audio'].includes(media.find(item => item.id === layer.kind.media)?.kind ?? '')

// Returns the range of its file that a layer plays.
export function playedRange(layer: Layer, length: number): Range {
  const { from, speed } = sourceOf(layer)
  const to = from + (layer.range.end - layer.range.start) * speed
  return { start: Math.max(0, Math.min(from, to)), end: Math.min(length, Math.max(from, to)) }
}

// Returns when a moment of its file is heard, in the time of the layer's artboard.
export function heardAt(layer: Layer, source: number): number {
  const { from, speed } = sourceOf(layer)
  return Math.min(layer.range.end, Math.max(layer.range.start, layer.range.start + (source - from) / speed))
}

const most = 500 // captions in one step: each takes two commands

// Returns the commands for each undo step. All captions are in a group, so that they can be moved together.
export function captionSteps(
  captions: Caption[],
  layer: Layer,
  board: Artboard,
  fps: Fps,
  newId: (start: string) => string,
): Command[][] {
  const timeOf = (source: number) => snap(heardAt(layer, source), fps)
  const size = Math.round(board.height * 0.05)
  const width = Math.round(board.width * 0.84)
  const group = newId('captions')
  const placed = captions.flatMap(({ text, start, end }): Command[] => {
    const range = { start: timeOf(start), end: timeOf(end) }
    if (!text.trim() || range.end - range.start < 0.5 / rate(fps)) return []
    const id = newId('caption')
    return [
      {
        op: 'add_layer',
        id,
        artboard: board.id,
        parent: group,
        name: text.trim().slice(0, 40),
        kind: { type: 'text' },
        range,
        props: {
          text: { text: text.trim() },
          'font.size': size,
          'font.weight': 600,
          'fill.color': '#ffffffff',
          'text.box': { text: 'auto_height' },
          'text.width': width,
          'text.align': { text: 'center' },
          'position.x': Math.round((board.width - width) / 2),
          'position.y': Math.round(board.height * 0.85),
        },
      },
      {
        op: 'add_part',
        layer: id,
        list: 'effects',
        kind: 'drop_shadow',
        props: { distance: Math.round(size * 0.04), softness: Math.round(size * 0.2), opacity: 0.9 },
      },
    ]
  })
  const steps = Array.from({ length: Math.ceil(placed.length / 2 / most) }, (_, index) =>
    placed.slice(index * most * 2, (index + 1) * most * 2),
  )
  steps[0]?.unshift({
    op: 'add_layer',
    id: group,
    artboard: board.id,
    name: '자막',
    kind: { type: 'group' },
    range: layer.range,
  })
  return steps
}
