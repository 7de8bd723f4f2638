// Which parts may contain which others. Menus use this; the program still checks each edit.
const sources = ['shape_rect', 'shape_ellipse', 'shape_polygon', 'shape_star', 'shape_bezier']
export const operators = [
  'shape_trim',
  'shape_repeat',
  'shape_round',
  'shape_offset',
  'shape_offset_copies',
  'shape_merge',
  'shape_pucker',
  'shape_twist',
  'shape_zigzag',
  'shape_wiggle',
  'shape_wiggle_transform',
]
const paints = ['shape_fill', 'shape_stroke']
const brushes = ['shape_solid', 'shape_linear', 'shape_radial', 'shape_conic', 'shape_diamond']
const forces = [
  'sim_gravity',
  'sim_wind',
  'sim_drag',
  'sim_turbulence',
  'sim_attractor',
  'sim_vortex',
  'sim_plane',
  'sim_floor',
]
const emitters = ['sim_point', 'sim_line', 'sim_box', 'sim_sphere', 'sim_grid', 'sim_burst']
const looks = ['sim_dot', 'sim_circle', 'sim_streak']
const systems = ['sim_particles', 'sim_rain', 'sim_snow', 'sim_bubbles', 'sim_foam', 'sim_stars']

const clouds = [
  'cloud_sphere',
  'cloud_torus',
  'cloud_helix',
  'cloud_rose',
  'cloud_terrain',
  'cloud_surface',
  'cloud_scatter',
]

const holds: [parents: string[], children: string[], once?: boolean][] = [
  [['shape_group'], ['shape', 'shape_group']],
  [['shape'], [...sources, ...operators, ...paints]],
  [['shape_clip'], sources],
  [['shape_effects'], operators],
  [sources, ['shape_transform'], true],
  [paints, brushes, true],
  [paints, ['shape_transform'], true],
  [paints, ['shape_feather'], true],
  [['shape_stroke'], ['shape_dash'], true],
  [['shape_stroke'], ['shape_width'], true],
  [['shape_dash'], ['shape_dash_length']],
  [['shape_round'], ['shape_round_radius'], true],
  [systems, [...emitters, ...forces, ...looks]],
  [['sim_particles'], ['sim_stop'], true],
  [['cloud_3d'], clouds],
]
// `there` has the kinds that it already contains.
export const childKinds = (kind: string, there: string[] = []): string[] =>
  holds.flatMap(([parents, children, once]) =>
    parents.includes(kind) && !(once && children.some(child => there.includes(child))) ? children : [],
  )

// Some kinds of parts do nothing without parts of their own.
export const comesWith: Record<string, string[]> = {
  shape_dash: ['shape_dash_length', 'shape_dash_length'],
  shape: ['shape_rect', 'shape_fill'],
  shape_group: ['shape'],
}
