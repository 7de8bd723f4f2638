// Finds the texts for a voice: those in the film, one after another with pauses between them.
import { isCaption } from '../scene/clips'
import type { TimelineModule } from '../scene/modules'
import type { Clip, Scene } from '../scene/scene'

export interface Line {
  text: string
  at: number // the first frame at which it may be read
}

// Words on screens and tickets should be seen, not heard.
const unread = new Set([
  'code-window',
  'phone',
  'field',
  'button',
  'plans',
  'price-table',
  'seats',
  'calendar',
  'ticket',
])

// For other modules, the first text that has words is read, unless several belong to one sentence.
const sentences: Record<string, string[]> = { counter: ['value', 'unit', 'words'], wheel: ['words', 'rest'] }

function textOf(clip: Clip, module: TimelineModule | undefined): string {
  const textOf = (key: string) =>
    `${clip.params[key] ?? module?.default_params[key] ?? ''}`.replaceAll('*', '').replace(/\s+/g, ' ').trim()
  const whole = sentences[clip.module_id]
  // "4,180" and "명이" are one word.
  if (whole)
    return whole
      .map(textOf)
      .filter(Boolean)
      .join(' ')
      .replace(/(\d) (?=\p{L})/gu, '$1')
  const fields = module?.params_schema.filter(({ field_type: type }) => type === 'string' || type === 'textarea') ?? []
  return fields.map(({ key }) => textOf(key)).find(text => /\p{L}{2}/u.test(text)) ?? ''
}

export function scriptLines({ tracks, fps }: Scene, moduleOf: (clip: Clip) => TimelineModule | undefined): Line[] {
  const lines = tracks
    .filter(clip => !clip.muted && !['audio', 'media', 'camera'].includes(clip.kind))
    .filter(clip => !isCaption(clip) && !unread.has(clip.module_id))
    .map(clip => ({ text: textOf(clip, moduleOf(clip)), at: clip.start_frame + Math.round(0.2 * fps) }))
    .filter(({ text }) => text)
    .sort((a, b) => a.at - b.at)
  // A title can come back with each scene, and a table repeats what was shown before.
  return lines.filter(({ text }, at) => lines.findIndex(line => line.text === text) === at)
}

// Returns when each line is read. It never starts before the previous one has ended, but may start up to `early` frames
// sooner to avoid exceeding the film's end. Pauses shrink to the `least` where lines fall behind their texts. All times are
// in frames.
export function starts(
  lines: readonly { at: number; frames: number }[],
  { gap, least = gap, end, early }: { gap: number; least?: number; end: number; early: number },
): number[] {
  const latest: number[] = []
  for (let at = lines.length - 1, most = end; at >= 0; at--) {
    latest[at] = most - lines[at]!.frames
    most = latest[at]! - gap
  }
  let free = -least
  return lines.map(({ at, frames }, index) => {
    const wanted = Math.max(at - early, Math.min(at, latest[index]!))
    const start = Math.max(wanted, free + Math.max(least, Math.min(gap, wanted - free)))
    free = start + frames
    return start
  })
}
