// The questions that the page asks the frame that plays a cut film's scene. Each question is an object with one member, its
// name.
//
// Modules may contain foreign code that has changed the frame, so the page has to check answers, and shows texts from them
// only as plain text. Positions are in pixels of the scene, from the top left.
import type { Clip, Scene } from '../../timeline/scene/scene'

export interface Questions {
  mount: [Mount, Problem[]] // replaces the previous scene
  change: [Change, Problem[]]
  draw: [Draw, Drawn] // answered when the picture is complete. Its surroundings may be captured then
  ready: [Start, void] // moves films to where playback will start. Doesn't wait for earlier questions
  pick: [Pick, Spot[]] // the elements under a point, from front to back
  boxes: [Spot[], (Box | null)[]] // their last positions, or null if they aren't visible
  elements: [Elements, ElementPage | ElementDetail | Field[]] // for `query`, `id` or `keys`
  check: [Check, Checked] // a trial that doesn't affect the scene
}
export type QuestionName = keyof Questions
export type Asked = { [Name in QuestionName]: { [_ in Name]: Questions[Name][0] } }[QuestionName]
export type AnswerOf<Name extends QuestionName> = Questions[Name][1]

// ---- The scene

export interface Mount {
  scene: Scene
  modules: Module[] // of the scene's clips. Clips whose module is missing stay empty, which is how the page switches a module off
  media: Record<string, Media>
  fonts: string // a style sheet with embedded fonts
  shading: Shading
  question: string // the function that scripts call to check whether they have run too long
  patience: number // ms that the scripts of one clip may take for one question
}
export type Shading = 'render' | 'blueprint' | 'wireframe'

// Contains only what changed. Changed clips are complete. Clips that aren't in `order` are removed.
export interface Change {
  scene?: Partial<Omit<Scene, 'tracks'>>
  clips?: Clip[]
  order?: string[]
  modules?: Module[] // replaced, and built again in all clips
  media?: Record<string, Media>
  fonts?: string
  shading?: Shading
}

export interface Draw {
  frame: number // may be between two frames
  speed: number // of playback. 0 means a single picture, which has to be exact and complete
  size?: number // display pixels per pixel of the scene, 1 by default. Films and objects in space aren't drawn with more pixels
  only?: string[] // ids of the only clips to draw
  loop?: Range // the range that is repeated
  exact?: boolean // wait for films and pictures however long they take, instead of showing the previous picture
}
export interface Drawn {
  problems: Problem[]
  frame: number // that is visible: while a film plays, it can differ from the wanted one
}
export type Range = [from: number, to: number]
export interface Start {
  frame: number
  loop?: Range
  plays?: boolean // playback starts now, so nothing has to wait for exact pictures any more
}

// In `code_js` and in scripts of templates, the page has added a call of `question` to every loop and function.
export interface Module {
  id: string
  kind: string
  format?: 'html' // missing if the module consists of `code_js` only
  code_js: string
  html?: string
  css?: string
  js?: string
  params_schema: Field[]
  default_params: Record<string, unknown>
}

export interface Media {
  url: string // on the media server, which also makes exact pictures of films
  play_url: string // a film without sound, for playback. Without it, exact pictures are shown instead
  name: string // of the file
  kind: 'video' | 'image' | 'audio'
  missing: boolean
  ratio?: number // width / height
  height?: number // in pixels
  solid?: boolean // has no transparent parts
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
  unit?: string // shown after a number
  section?: string // heading in the editor
  description?: string
}

// ---- What is wrong with a module

export interface Problem extends Warning {
  clip?: string // missing in trials
  phase: 'syntax' | 'mount' | 'params' | 'seek' | 'camera'
  frame?: number
  loop?: true // the script ran too long
}
export interface Warning {
  pane: 'html' | 'css' | 'js'
  line: number | null // starting with 1
  message: string
}

export interface Check {
  module: Module
  params: Record<string, unknown>
  frames?: number[] // by default, some at the beginning, in the middle and at the end
  length?: number // of the trial clip, in frames
  at?: number // the frame that is visible in the editor. It is tried too, unless `frames` is set
}
export interface Checked {
  problems: Problem[]
  warnings: Warning[]
  checked_frames: number[]
}

// ---- Positions

export interface Pick {
  x: number
  y: number
}
export interface Spot {
  clip: string
  element?: string // its id: d0, d1_2 or, in space, g0, g0_1
}
// Corners, clockwise from the top left of the unturned box. If a camera tilts it, the box isn't a rectangle.
export type Point = [x: number, y: number]
export type Box = [Point, Point, Point, Point]

// ---- The elements within a clip

export interface Elements {
  clip: string
  id?: string | null
  query?: string | null
  offset?: number | null
  keys?: string[] // names of `el_` values. Answers with the fields of those whose element exists
}
export interface ElementRow {
  id: string
  label: string
  tag: string
  kind: string
  depth: number
}
export interface ElementPage {
  at: number // the frame at which the elements were read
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
