// Initial values for emitters and forces of particles. The defaults of most lie in the corner of the layer or change
// nothing.
import type { Props } from '../document/document'

export function particleStart(kind: string, width: number, height: number): Props {
  const middle = { 'position.x': width / 2, 'position.y': height / 2 }
  const pull = { 'center.x': width / 2, 'center.y': height / 2, strength: 200 }
  const all: Record<string, Props> = {
    sim_stop: { size: 10 },
    sim_point: { ...middle, spread: 180, rate: 60 },
    sim_line: { 'position.y': height / 2, 'end.x': width, direction: 90 },
    sim_box: middle,
    sim_sphere: middle,
    sim_grid: middle,
    sim_gravity: { 'gravity.y': 200 },
    sim_wind: { 'wind.x': 200 },
    sim_drag: { drag: 1 },
    sim_turbulence: { strength: 100 },
    sim_attractor: pull,
    sim_vortex: pull,
    sim_plane: { 'position.x': width / 2, 'position.y': height },
    sim_floor: { floor: height },
  }
  return all[kind] ?? {}
}
