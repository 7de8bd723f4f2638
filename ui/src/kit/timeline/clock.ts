// Keys may count in a time of their own: that of a clip's source, or in seconds where the lanes count frames.
export interface Clock {
  start: number
  from: number
  speed: number
}
export const toKeyTime = (clock: Clock | null, time: number) =>
  clock ? clock.from + (time - clock.start) * clock.speed : time
// Of a source that stands still, all lies at the start.
export const fromKeyTime = (clock: Clock | null, time: number) =>
  clock ? clock.start + (clock.speed ? (time - clock.from) / clock.speed : 0) : time
