// How a film that only needs new words is written: places for words and pictures, and scenes that say what is seen when.
//
// A scene is a function of what the user said and of the picture's form. It answers its pieces from the back to the front;
// one without words is left out. Lengths are hundredths of the picture's short side, times are seconds.
import type { Palette } from './palette'
import type { Size, Spot } from './place'

export type Ratio = '9:16' | '4:5' | '1:1' | '16:9'

// ---- Places for words and pictures

export interface Slot<Value extends string | string[] = string | string[]> {
  kind: 'text' | 'rows' | 'picture'
  label: string
  sample: Value
  short?: string // the least and the most that somebody may well say there: it looks good with both
  long?: string
  most?: number // lines that the film has places for
  brand?: 'name' | 'call' | 'handle' | 'logo' // where its words come from, if there is a brand
}
export const words = (label: string, sample: string, short = '', long = ''): Slot<string> => ({
  kind: 'text',
  label,
  sample,
  ...(short && { short }),
  ...(long && { long }),
})
// Any number of lines; `short` and `long` are one of them.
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

// What was said, of any template.
export type Words = Record<string, string | string[]>

export interface Stage<S extends Slots> extends Size {
  say: Said<S>
  c: Palette
  ratio: Ratio
  seconds: number // of this scene
  before?: string // the scene before it, if any is left
  until: (scene: string) => number // seconds from here until that one begins; 0: it has fallen away
  at: At
}
// A layout, and what is otherwise in other forms.
export type Layout = Spot & { size?: number; rows?: number }
export interface At {
  <T extends Layout>(usual: T, other: Partial<Record<Form, Layout>>): T & Layout
  (usual: State, other: Partial<Record<Form, State>>): State // of keys
}
// The ratios' forms: tall, four to five, square, wide.
export type Form = 'p' | 'f' | 's' | 'w'
export const forms: Record<Ratio, Form> = { '9:16': 'p', '4:5': 'f', '1:1': 's', '16:9': 'w' }

export interface Scene<S extends Slots> {
  name: string
  seconds: number | ((say: Said<S>) => number) // 0: it falls away, and the film is shorter
  needs?: (keyof S)[] // without these words it falls away, and its time goes to another
  sounds?: Cue[] | ((stage: Stage<S>) => Cue[])
  pieces: (stage: Stage<S>) => (Piece | undefined)[]
}
export interface Template<S extends Slots = Slots> {
  id: string
  name: string
  about: string
  ratio: Ratio
  music: string | Record<string, string> // keys of the sound library, by the scene with which each begins
  cover: string // the scene that shows it best
  takes?: string // the scene that gets the time of those that fall away; else the next one
  slots: S
  scenes: Scene<S>[]
}
export const template = <const S extends Slots>(template: Template<S>): Template => template as unknown as Template

export const beats = (perMinute: number) => (count: number) => (count * 60) / perMinute

// A sound of the library, at a time of its scene: there lies its strongest moment, unless it begins or ends there.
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
// How it lies then: `x` and `y` away from its place, the rest as it is. Other names are values of its module.
export interface State {
  x?: number
  y?: number
  scale?: number
  stretch?: number // of its height alone
  turn?: number
  opacity?: number
  [value: string]: number | undefined
}
export type Keyed = [at: number, state: State, ease?: Ease] // `ease`: on the way there

export interface Timing {
  from?: number // after its scene begins; below 0 it reaches into the one before
  until?: number // after its scene ends
  above?: number // over all that has less, whatever scene it is of
  keys?: Keyed[]
  fadeIn?: number
  fadeOut?: number
  skip?: number // seconds of its module that have gone: so it stands from its first picture
  turn?: number
  opacity?: number
  scale?: number
  anchor?: [x: number, y: number] // what it turns and grows around, 0 to 1 of its box
  around?: [x: number, y: number] // the same as a place in the picture: pieces that share one move as a whole
  label?: string
}
export interface Piece extends Timing {
  module: string // "media" shows a film or picture
  params: Record<string, unknown>
  spot: Spot
  own?: boolean // its module draws within the spot; else over the whole picture, with its middle there
  room?: boolean // the spot is what the module may fill, without the distance that it keeps
  look?: Record<string, number>
}
