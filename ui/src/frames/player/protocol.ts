// What the page asks of the frame that plays a timeline's scene. Each question is an object with one member, its name.
//
// Modules are strangers' code, and may have changed the frame: an answer is only what it says here if the page has looked.
// Its texts are shown as texts, never as markup. Places are pixels of the scene's own size, from the top left.
import type { Clip, Scene } from '../../timeline/scene/scene'

export interface Questions {
  mount: [Mount, Problem[]] // a scene in the place of the one before
  change: [Change, Problem[]]
  draw: [Draw, Problem[]] // answered once the picture stands; what lies around it may then be captured
  ready: [Start, void] // moves the films to where playing begins. Doesn't wait for earlier questions
  pick: [Pick, Spot[]] // what lies under a point, the topmost first
  boxes: [Spot[], (Box | null)[]] // where they were drawn last; null: nowhere
  elements: [Elements, ElementPage | ElementDetail | Field[]] // by `query`, by `id`, by `keys`
  check: [Check, Checked] // a trial run beside the scene, which stays as it is
}
export type QuestionName = keyof Questions
export type Asked = { [Name in QuestionName]: { [_ in Name]: Questions[Name][0] } }[QuestionName]
export type AnswerOf<Name extends QuestionName> = Questions[Name][1]

// ---- The scene

export interface Mount {
  scene: Scene
  modules: Module[] // those of its clips. A clip whose module isn't among them stays empty: so a page leaves one off
  media: Record<string, Media>
  fonts: string // a style sheet with its font faces, as data
  shading: Shading
  question: string // what scripts call to be told when they take too long
  patience: number // ms that one clip's scripts may take for one question
}
export type Shading = 'render' | 'blueprint' | 'wireframe'

// Only what differs. Clips stand for themselves whole; those that `order` no longer names are gone.
export interface Change {
  scene?: Partial<Omit<Scene, 'tracks'>>
  clips?: Clip[]
  order?: string[]
  modules?: Module[] // mounted anew wherever they are used
  media?: Record<string, Media>
  fonts?: string
  shading?: Shading
}

export interface Draw {
  frame: number // also between two
  speed: number // at which the scene is playing; 0: this picture alone, exact, with all that it waits for
  size?: number // pixels of the display for one of the scene; 1 unless told. Films and space are drawn no finer
  only?: string[] // clips: all others are left out
  loop?: Range // that is played again and again
  exact?: boolean // waits for films and pictures however long they take; otherwise the previous picture may be shown
}
export type Range = [from: number, to: number]
export interface Start {
  frame: number
  loop?: Range
  plays?: boolean // now, so that nobody waits for exact pictures any longer
}

// `code_js`, and the script of a template, come with the question in every loop and function.
export interface Module {
  id: string
  kind: string
  format?: 'html' // else it is `code_js` alone
  code_js: string
  html?: string
  css?: string
  js?: string
  params_schema: Field[]
  default_params: Record<string, unknown>
}

export interface Media {
  url: string // on the media server, where its exact pictures are too
  play_url: string // what a film plays from, without its sound; none: it plays by exact pictures
  name: string // of its file
  kind: 'video' | 'image' | 'audio'
  missing: boolean
  ratio?: number // width by height
  solid?: boolean // nothing shines through it
}

export interface Field {
  key: string
  label: string
  field_type: 'string' | 'textarea' | 'number' | 'color' | 'boolean' | 'select' | 'font' | 'image'
  default_value?: number | boolean | string
  min?: number
  max?: number
  step?: number
  options?: string[]
  unit?: string // shown behind a number
  section?: string // under which the editor shows it
  description?: string
}

// ---- What is wrong with a module

export interface Problem extends Warning {
  clip?: string // none: in a trial run
  phase: 'syntax' | 'mount' | 'params' | 'seek' | 'camera'
  frame?: number
  loop?: true // it never ended
}
export interface Warning {
  pane: 'html' | 'css' | 'js'
  line: number | null // from 1
  message: string
}

export interface Check {
  module: Module
  params: Record<string, unknown>
  frames?: number[] // else some that show its beginning, middle and end
  length?: number // of its clip, in frames
  at?: number // where somebody looks at it: tried too, unless `frames` are told
}
export interface Checked {
  problems: Problem[]
  warnings: Warning[]
  checked_frames: number[]
}

// ---- What is where

export interface Pick {
  x: number
  y: number
}
export interface Spot {
  clip: string
  element?: string // within it: d0, d1_2, … or g0, g0_1, … in space
}
// Corners, clockwise from the top left of what isn't turned: a camera may tilt them.
export type Point = [x: number, y: number]
export type Box = [Point, Point, Point, Point]

// ---- The elements within a clip

export interface Elements {
  clip: string
  id?: string | null
  query?: string | null
  offset?: number | null
  keys?: string[] // `el_` values: each one's field, where there is such an element
}
export interface ElementRow {
  id: string
  label: string
  tag: string
  kind: string
  depth: number
}
export interface ElementPage {
  at: number // the frame at which they were looked at
  rows: ElementRow[] // at most `maxRows`
  total: number
  next_offset: number | null
}
export interface ElementDetail {
  id: string
  label: string
  kind: string
  at: number
  fields: Field[]
}
export const maxRows = 80
