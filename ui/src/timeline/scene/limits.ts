// The limits of a cut film. The program has the same ones, with their reasons, in app/composition/limits.h.
export const minSide = 16
export const maxSide = 8192
export const minRate = 1
export const maxRate = 240
export const maxFrames = 2_000_000

// The nearest side that a film can have: encoders only take even ones.
export const filmSide = (value: number): number => Math.max(minSide, Math.min(maxSide, 2 * Math.round(value / 2)))
