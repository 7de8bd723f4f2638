// Chooses the frames for an agent's picture, and their size in it.
export interface StripLook {
  mode: string
  shading: string
  frame: unknown
  frames: unknown
  frame_count: number
  max_size: number
}

const most = 8 // more would be too small to show anything

export function stripFrames({ mode, frame, frames, frame_count }: StripLook, total: number, now: number): number[] {
  const within = (at: number) => Math.max(0, Math.min(total - 1, Math.floor(at)))
  const isNumber = (value: unknown): value is number => typeof value === 'number'
  const named = Array.isArray(frames) ? frames.filter(isNumber) : []
  // If several frames are named, all are shown, even without the mode.
  if (mode !== 'frames' && (isNumber(frame) || !named.length)) return [within(isNumber(frame) ? frame : now)]
  if (named.length) return named.slice(0, most).map(within)
  return Array.from({ length: frame_count }, (_, at) => within(((total - 1) * at) / (frame_count - 1)))
}

// Returns the number of columns and the longer side of each frame, so that frames are as large as possible in a picture
// that doesn't exceed `longest`.
export function gridOf({ width, height }: { width: number; height: number }, count: number, longest: number) {
  const scale = (columns: number) =>
    Math.min(1, longest / (columns * width), longest / (Math.ceil(count / columns) * height))
  const columns = Array.from({ length: count }, (_, index) => index + 1).reduce((best, next) =>
    scale(next) > scale(best) ? next : best,
  )
  return { columns, side: Math.max(1, Math.floor(scale(columns) * Math.max(width, height))) }
}
