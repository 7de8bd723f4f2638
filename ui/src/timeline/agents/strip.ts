// Which frames an agent's picture shows, and how large each is in it.
export interface Look {
  mode: string
  shading: string
  frame: unknown
  frames: unknown
  frame_count: number
  max_size: number
}

const most = 8 // more are too small to tell anything

export function framesOf({ mode, frame, frames, frame_count }: Look, total: number, now: number): number[] {
  const within = (at: number) => Math.max(0, Math.min(total - 1, Math.floor(at)))
  const isNumber = (value: unknown): value is number => typeof value === 'number'
  const named = Array.isArray(frames) ? frames.filter(isNumber) : []
  // Who names several wants to see them, also without the mode.
  if (mode !== 'frames' && (isNumber(frame) || !named.length)) return [within(isNumber(frame) ? frame : now)]
  if (named.length) return named.slice(0, most).map(within)
  return Array.from({ length: frame_count }, (_, at) => within(((total - 1) * at) / (frame_count - 1)))
}

// The longer side of each of so many pictures in a row that is nowhere longer than `longest`.
export function stripSide({ width, height }: { width: number; height: number }, count: number, longest: number) {
  const scale = Math.min(1, longest / (count * width), longest / height)
  return Math.max(1, Math.floor(scale * Math.max(width, height)))
}
