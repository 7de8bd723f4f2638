// The scene of the timeline editor, as it is stored, sent to the program and drawn. It is plain data that never changes: an
// edit makes a new scene, which shares the clips that it didn't touch. The program keeps members that it doesn't know.
//
// Places in the scene are whole frames, and an end is the first frame behind. Places within a source are seconds: they
// stay when the scene's frame rate changes.

export interface Scene {
  version: number
  job_id: string // whose scene it is: a project's, an analysed video's, or "__blank__"
  title: string
  aspect_ratio: string
  width: number
  height: number
  fps: number
  total_frames: number
  background_color: string
  accent_color: string
  half_open?: boolean // from loading on always true: ends as told above
  guides: Guides
  screens: Screen[] // none: they follow from the clips
  tracks: Clip[] // of clips on one layer the later one lies above
  updated_at?: number // ms
  // The page's own
  markers?: Marker[]
  range?: [from: number, to: number] | null
  lane_names?: Record<string, string> // by "V1", "A2", "C1"
  render_optics?: Partial<Optics>
  brand_id?: string
  font_family?: string
  source_audio_linked?: boolean
  captions?: { chars: number; single: boolean } // how what is said was divided into captions
  corrections?: Record<string, string> // of what was heard, by the ids of the transcript's words
}

export interface Guides {
  showGrid: boolean
  gridCols: number
  showSafeZone: boolean
  showRulers: boolean
  snapToGrid: boolean
  onionSkin: boolean
}

// A section of the storyboard.
export interface Screen {
  id: string
  name: string
  role: string
  start_frame: number
  end_frame: number
  layout_preset: 'hero-center' | 'dual-split' | 'top-device-bottom-bento' | '3d-showcase' | 'countdown-cta' | 'custom'
  transition_out: 'match-cut-flip' | 'whip-pan' | 'cross-zoom' | 'iris-wipe' | 'hard-cut'
  notes: string
  accent: string
}

export type ClipKind =
  'ui-component' | 'anim-plugin' | 'three-3d' | 'vfx-shader' | 'transition' | 'camera' | 'media' | 'audio'

export interface Clip {
  id: string
  label: string
  module_id: string // of "media" and "audio" clips their kind
  kind: ClipKind
  layer: number
  start_frame: number
  end_frame: number
  muted: boolean
  locked?: boolean
  force_wireframe: boolean
  gizmo_bounds: Bounds | null
  transform: Partial<Transform> | null
  keyframes: Key[]
  params: Params
  screen_id?: string | null
  // The page's own
  solo?: boolean
  link_id?: string // clips that have the same move together
  look?: Partial<Look>
  transition_in?: Transition // over the cut before it
  fade_in?: number // frames
  fade_out?: number
  source_offset?: number // seconds into its source, or its module's time, where it begins
  source_span?: number // seconds of the source that it plays; of a module its whole time, also when the clip was cut
  clip_markers?: Marker[]
  sound?: SoundNote
}

// What is known of a sound that was laid, or listened to.
export interface SoundNote {
  role: 'sfx' | 'bgm' | 'voice'
  laid?: boolean // by the editor itself: laying that kind anew takes its place
  key?: string // in the sound library
  trigger?: string // the effect that it goes with
  cue?: string // the clip of that effect
  said?: [from: number, to: number][] // seconds of its source in which somebody speaks; none: all of it
  duck?: Duck // this music gives way to speech
  tail?: number // frames of the film behind all but this music
}
export interface Duck {
  level: number // what is left of it, 0 to 1
  attack: number // seconds
  release: number
}

// Per cent of the picture.
export interface Bounds {
  xPct: number
  yPct: number
  wPct: number
  hPct: number
}

export interface Transform {
  x: number // pixels from the picture's middle
  y: number
  widthPct: number
  heightPct: number
  scaleX: number
  scaleY: number
  rotation: number // degrees
  opacity: number
  anchorX: number // of its box, 0 to 1
  anchorY: number
  blendMode: 'normal' | 'multiply' | 'screen' | 'overlay' | 'plus-lighter'
}

export type Bezier = [x1: number, y1: number, x2: number, y2: number]
export interface Key {
  frame: number // of the scene, not of the clip
  prop: 'x' | 'y' | 'scale' | 'scaleX' | 'scaleY' | 'rotation' | 'opacity' | 'volume'
  value: number
  bezier?: Bezier // up to the next key
}

// The values of its module, by the keys of the module's fields. Those that begin with `el_` lie over one inner element.
export interface Params {
  [key: string]: unknown
  __mivexStudio?: Motion // its own curves
  __mivexMotion?: Motion // those of its module
  __mivexSolo?: string // the inner element that the editor shows alone
  __mivexBlock?: { source: string }
}

// What media clips keep there, so that agents see it.
export interface MediaParams extends Params {
  media_id: string
  speed?: number // 0.25 to 4
  ramp?: [place: number, speed: number][] // places from 0 to 1 of what it plays; it takes the place of `speed`
  reverse?: boolean
  freeze?: number // seconds into its source: this picture alone
  volume?: number // 1: as it is
  fit?: 'contain' | 'cover'
}

export interface Motion {
  version: 1
  span?: number
  curves: Curve[]
}
export interface Curve {
  id: string // the key of its value
  group: string
  kind: string // "param" for a module's values
  dataType: string | null
  points: CurvePoint[]
}
export interface CurvePoint {
  time: number // seconds from the clip's start
  ease: 'hold' | 'linear' | 'smooth' // up to the next point
  value: number // also of colours, as a number
  data?: string | boolean // of what isn't a number
}

export interface Look {
  brightness: number
  contrast: number
  saturate: number
  hue: number
  blur: number
  radius: number
  cropL: number
  cropT: number
  cropR: number
  cropB: number
}

export interface Transition {
  kind: 'dissolve' | 'dip-black' | 'dip-white' | 'push' | 'slide' | 'wipe' | 'iris' | 'zoom-in' | 'zoom-out' | 'blur'
  frames: number // half of them before the cut
  dir?: 'left' | 'right' | 'up' | 'down' | 'open' | 'close'
}

export interface Marker {
  frame: number
  label: string
  color: string
}

// How the program finishes each picture.
export interface Optics {
  shutter_samples: number
  shutter_angle: number
  bloom: number
  bloom_threshold: number
  bloom_radius: number
  lens_distortion: number
  chromatic_aberration: number
  grain: number
  dither: boolean
}

// Pure: it may run again on a newer scene.
export type Edit = (scene: Scene) => Scene
