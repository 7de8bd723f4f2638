// The scene of the timeline editor as it is stored, sent to the program and drawn. It is plain data that is never
// modified: an edit makes a new scene, which shares all unchanged clips. The program preserves members that it doesn't
// know.
//
// Positions in the scene are whole frames, and an end is the first frame that is no longer included. Positions within a
// source are in seconds, so that they don't depend on the frame rate.

export interface Scene {
  version: number
  job_id: string // the owner: a project, an analysed video, or "__blank__"
  title: string
  aspect_ratio: string
  width: number
  height: number
  fps: number
  total_frames: number
  background_color: string
  accent_color: string
  half_open?: boolean // always true once a scene is open: ends aren't included
  guides: Guides
  screens: Screen[] // if there are none, they are derived from the clips
  tracks: Clip[] // within a layer, later clips are on top
  updated_at?: number // ms
  // Known only to the page:
  markers?: Marker[]
  range?: [from: number, to: number] | null
  lane_names?: Record<string, string> // by "V1", "A2", "C1"
  render_optics?: Partial<Optics>
  brand_id?: string
  second_color?: string // of its brand
  made_from?: Origin
  font_family?: string
  source_audio_linked?: boolean
  captions?: { chars: number; single: boolean } // how speech was last divided into captions
  corrections?: Record<string, string> // corrected words, by the ids of the transcript's words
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
  module_id: string // the kind of clip for "media" and "audio"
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
  // Known only to the page:
  solo?: boolean
  link_id?: string // clips with the same id move together
  look?: Partial<Look>
  transition_in?: Transition // from the clip before it
  fade_in?: number // frames
  fade_out?: number
  source_offset?: number // seconds into the source, or into a module's animation, at which the clip begins
  source_span?: number // seconds of the source that are played, or of a module's whole animation
  clip_markers?: Marker[]
  sound?: SoundNote
  origin?: { doc: string; node: string } // the part of a design that it shows
}

// Describes a sound that the editor added, or whose speech is known.
export interface SoundNote {
  role: 'sfx' | 'bgm' | 'voice'
  laid?: boolean // added by the editor, which replaces it when that kind of sound is added again
  key?: string // its key in the sound library
  trigger?: string // the effect that it accompanies
  cue?: string // the clip with that effect
  said?: [from: number, to: number][] // seconds of its source with speech. Without this, all of it counts as speech
  duck?: Duck // lowers this music during speech
  tail?: number // frames at the end of the film with only this music
}
export interface Duck {
  level: number // the remaining volume, from 0 to 1
  attack: number // seconds
  release: number
}

// In per cent of the picture.
export interface Bounds {
  xPct: number
  yPct: number
  wPct: number
  hPct: number
}

export interface Transform {
  x: number // pixels from the centre of the picture
  y: number
  widthPct: number
  heightPct: number
  scaleX: number
  scaleY: number
  rotation: number // degrees
  opacity: number
  anchorX: number // relative to its box, from 0 to 1
  anchorY: number
  blendMode: 'normal' | 'multiply' | 'screen' | 'overlay' | 'plus-lighter'
}

export type Bezier = [x1: number, y1: number, x2: number, y2: number]
export interface Key {
  frame: number // in the scene, not in the clip
  prop: 'x' | 'y' | 'scale' | 'scaleX' | 'scaleY' | 'rotation' | 'opacity' | 'volume'
  value: number // for the volume: a part of the clip's own one
  bezier?: Bezier // the curve to the next key
}

// The values of the clip's module, by the keys of its fields. Keys that begin with `el_` belong to a single inner
// element.
export interface Params {
  [key: string]: unknown
  __mivexStudio?: Motion // the clip's own curves
  __mivexMotion?: Motion // the module's curves
  __mivexSolo?: string // the only inner element that the editor shows
  __mivexBlock?: { source: string }
}

// The values of media clips. They are kept here so that agents see them.
export interface MediaParams extends Params {
  media_id: string
  speed?: number // 0.25 to 4
  ramp?: [place: number, speed: number][] // positions from 0 to 1 in the played part. Replaces `speed`
  reverse?: boolean
  freeze?: number // seconds into the source of the only picture that is shown
  volume?: number // 1 is the original volume
  fit?: 'contain' | 'cover'
  whole?: boolean // with "cover": its box doesn't cut it off, so that moving it shows another part
  paper?: string // the colour behind transparent parts
}

export interface Motion {
  version: 1
  span?: number
  curves: KeyCurve[]
}
export interface KeyCurve {
  id: string // the key of the animated value
  group: string
  kind: string // "param" for the values of a module
  dataType: string | null
  points: CurvePoint[]
}
export interface CurvePoint {
  time: number // in seconds since the start of the clip
  ease: 'hold' | 'linear' | 'smooth' // the way to the next point
  value: number // colours are numbers too
  data?: string | boolean // for values that aren't numbers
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
  frames: number // half of them are before the cut
  dir?: 'left' | 'right' | 'up' | 'down' | 'open' | 'close'
}

export interface Marker {
  frame: number
  label: string
  color: string
}

// The template of a film, and what it was given. With them, the film can be laid out anew for another format.
export interface Origin {
  template: string
  ratio: string
  said: Record<string, string | string[]>
  kit: object // colours and fonts
  ids: string[] // the clips, in the order in which the template makes them
  stamp: string
}

// The effects that the program adds to each rendered picture.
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

export const titleOf = ({ title }: { title: string }) => title || '이름 없는 영상'

// Must not depend on anything else, since it may be applied again to a newer scene.
export type Edit = (scene: Scene) => Scene
