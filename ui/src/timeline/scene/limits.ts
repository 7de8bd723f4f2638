// The limits of a cut film, whose reasons are in app/composition/limits.h.
import { limits } from '../../native/commands'

export const {
  min_film_side: minSide,
  max_film_side: maxSide,
  min_film_rate: minRate,
  max_film_rate: maxRate,
  max_film_frames: maxFrames,
  min_film_layer: minLayer,
  max_film_layer: maxLayer,
} = limits

// The nearest side that a film can have: encoders only take even ones.
export const filmSide = (value: number): number => Math.max(minSide, Math.min(maxSide, 2 * Math.round(value / 2)))
