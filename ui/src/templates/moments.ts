// Finds the moments that represent a template's film.
import type { Scene } from '../timeline/scene/scene'
import { partsOf } from './build'
import type { Template } from './form'
import { readValues } from './values'

const settled = 0.72 // fraction of a scene after which everything has arrived and nothing has left

// If the scene is left out, uses the first one.
export function bestOf({ screens }: Scene, name: string): number {
  const { start_frame: from, end_frame: to } = screens.find(screen => screen.name === name) ?? screens[0]!
  return Math.round(from + (to - from) * settled)
}
export function secondsOf(template: Template, said = readValues(template)): number {
  const last = partsOf(template, said).at(-1)!
  return Math.round((last.at + last.seconds) * 10) / 10
}
