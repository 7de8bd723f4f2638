// Keys can have their own time: that of a clip's source, or seconds while the lanes count frames.
export interface Clock {
  start: number
  from: number
  speed: number
}
export const toKeyTime = (clock: Clock | null, time: number) =>
  clock ? clock.from + (time - clock.start) * clock.speed : time
// All keys of a still source are at the start.
export const fromKeyTime = (clock: Clock | null, time: number) =>
  clock ? clock.start + (clock.speed ? (time - clock.from) / clock.speed : 0) : time
