// Defines how templates are written: fields for words and pictures, and scenes that tell what is visible when.
//
// A scene is a function of the user's input and the picture's aspect ratio. It returns its pieces from back to front,
// and leaves out those without words. Lengths are in hundredths of the picture's shorter side, and times in seconds.
import type { Palette } from './palette'
import type { Size, Spot } from './place'

export type Ratio = '9:16' | '4:5' | '1:1' | '16:9'

// ---- Fields for words and pictures

export interface Slot<Value extends string | string[] = string | string[]> {
  kind: 'text' | 'rows' | 'picture'
  label: string
  sample: Value
  short?: string // a very short and a very long example; the template must look good with both
  long?: string
  most?: number // how many lines the film can show
  brand?: 'name' | 'call' | 'handle' | 'logo' // the brand's own value, used if there is a brand
}
export const words = (label: string, sample: string, short = '', long = ''): Slot<string> => ({
  kind: 'text',
  label,
  sample,
  ...(short && { short }),
  ...(long && { long }),
})
// Any number of lines. `short` and `long` are examples of a single line.
export const rows = (label: string, sample: string[], short = '', long = ''): Slot<string[]> => ({
  ...words(label, '', short, long),
  kind: 'rows',
  sample,
})
export const upTo = (most: number, slot: Slot<string[]>): Slot<string[]> => ({ ...slot, most })
// The sample is one of the page's own pictures.
export const picture = (label: string, sample = ''): Slot<string> => ({ kind: 'picture', label, sample })
export const ofBrand = {
  name: { ...words('이름', '솔섬 여행'), brand: 'name' },
  call: { ...words('부르는 말', '첫 배 타기'), brand: 'call' },
  handle: { ...words('계정', '@solseom'), brand: 'handle' },
  logo: { ...picture('로고'), brand: 'logo' },
} as const satisfies Record<string, Slot<string>>

// ---- Scenes

export type Slots = Record<string, Slot>
export type Said<S extends Slots> = { [Key in keyof S]: S[Key]['sample'] extends string ? string : string[] }

// The input for any template.
export type Words = Record<string, string | string[]>

export interface Stage<S extends Slots> extends Size {
  say: Said<S>
  c: Palette
  ratio: Ratio
  seconds: number // length of this scene
  before?: string // the previous scene, unless there is none left
  until: (scene: string) => number // seconds from here until that scene begins; 0: it is left out
  at: At
}
// A layout, and the differences for other aspect ratios.
export type Layout = Spot & { size?: number; rows?: number }
export interface At {
  <T extends Layout>(usual: T, other: Partial<Record<Form, Layout>>): T & Layout
  (usual: State, other: Partial<Record<Form, State>>): State // for keys
}
// Aspect ratios: 9:16, 4:5, 1:1 and 16:9.
export type Form = 'p' | 'f' | 's' | 'w'
export const forms: Record<Ratio, Form> = { '9:16': 'p', '4:5': 'f', '1:1': 's', '16:9': 'w' }

export interface TemplateScene<S extends Slots> {
  name: string
  seconds: number | ((say: Said<S>) => number) // 0: the scene is left out, and the film gets shorter
  needs?: (keyof S)[] // without these words the scene is left out, and another one gets its time
  sounds?: Cue[] | ((stage: Stage<S>) => Cue[])
  pieces: (stage: Stage<S>) => (Piece | undefined)[]
}
export interface Template<S extends Slots = Slots> {
  id: string
  name: string
  about: string
  ratio: Ratio
  music: string | Record<string, string> // keys of the sound library, or the scene with which each piece begins
  cover: string // the scene that represents the film best
  takes?: string // gets the time of scenes that are left out; otherwise the next one does
  slots: S
  scenes: TemplateScene<S>[]
}
export const template = <const S extends Slots>(template: Template<S>): Template => template as unknown as Template

export const beats = (perMinute: number) => (count: number) => (count * 60) / perMinute

// A sound from the library at a time within the scene. This is the time of its loudest moment, unless it is set to
// begin or end there.
export interface Cue {
  key: string
  at: number
  how?: 'begins' | 'hits' | 'ends'
  volume?: number
}
export const sound = (key: string, at = 0, how?: Cue['how'], volume?: number): Cue => ({
  key: `sfx:${key}`,
  at,
  ...(how && { how }),
  ...(volume && { volume }),
})

// ---- Pieces

export type Ease = 'out' | 'both' | 'in' | 'back' | 'even'
// The piece's state at that time: `x` and `y` are relative to its position. Other names are values of its module.
export interface State {
  x?: number
  y?: number
  scale?: number
  stretch?: number // only for the height
  turn?: number
  opacity?: number
  [value: string]: number | undefined
}
export type Keyed = [at: number, state: State, ease?: Ease] // `ease` applies on the way to this key

export interface Timing {
  from?: number // relative to the start of its scene; negative values reach into the previous one
  until?: number // relative to the end of its scene
  above?: number // above all pieces with a lower number, from any scene
  keys?: Keyed[]
  fadeIn?: number
  fadeOut?: number
  skip?: number // seconds of the module to skip, so that it is complete from the first frame
  turn?: number
  opacity?: number
  scale?: number
  anchor?: [x: number, y: number] // the centre of rotation and scaling, from 0 to 1 within the box
  around?: [x: number, y: number] // the same as a position in the picture, so that several pieces can move as a whole
  label?: string
}
export interface Piece extends Timing {
  module: string // "media" shows a film or picture
  params: Record<string, unknown>
  spot: Spot
  own?: boolean // the module draws within the spot; otherwise it draws over the whole picture, centred there
  room?: boolean // the module may fill the whole spot, without its usual margin
  look?: Record<string, number>
}
