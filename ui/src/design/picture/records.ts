// The records from which the program draws a canvas. Lengths are in px of the canvas, and colours have values from 0 to
// 1 with straight alpha.
import type { Matrix, Point } from '../../kit/picture/geometry'
import type { Paint } from '../document/schema'
import type { Color } from './colors'
import type { Edges } from './path'

export interface Gradient {
  kind: string
  focus?: Point
  matrix: Matrix
  stops: [number, Color][]
}
// A picture or repeated node. It gets its number and position when it is sent.
export interface Fill {
  paint: Extract<Paint, { kind: 'image' | 'pattern' }>
  size: Point
  opacity: number
}
export interface Part {
  path: string
  color: Color
  evenodd?: boolean
  gradient?: Gradient
  fill?: Fill
}

export interface Shadow {
  offset: Point
  color: Color
  radius: number
  spread: number
  behind: boolean
  blend?: string
}
export interface RampRecord {
  radius: number
  start: Point
  end: Point
}
export interface Grain {
  size: Point
  seed: number
  kind: string
  color: Color
  other: Color
  opacity: number
  density: number
  blend: string
}
export interface EffectRecord {
  id: string
  opacity: number
  blur: number
  shadow?: Shadow
  additional?: Shadow[]
  inner?: Shadow[]
  gain?: number
  invert?: number
  grid?: Matrix
  noise?: Grain[]
  texture?: { size: Point; seed: number; radius: number; clip: boolean }
  backdrop?: {
    radius: number
    rect: Edges
    ramp?: RampRecord
    glass?: { depth: number; refraction: number; dispersion: number; angle: number; intensity: number; splay: number }
  }
  ramp?: RampRecord
}

export type Scope =
  | { type: 'Depth'; id: string }
  | { type: 'Plane'; id: string; depth?: [number, number, number]; matrix: number[]; rect: Edges }
  | { type: 'Matte'; id: string; source: boolean; luma: boolean }
  | { type: 'Effect'; fx: EffectRecord }
  | { type: 'Opacity'; id: string; opacity: number }
  | { type: 'Clip'; id: string; path: string; matrix: Matrix; evenodd: boolean }
  | { type: 'Blend'; id: string; mode: string }

export interface Item {
  scopes: readonly Scope[]
  ellipse: boolean
  matrix: Matrix
  size: Point
  color: Color
  parts: readonly Part[]
}

// An item that hasn't been placed yet. A layer with a clip becomes an item of its own.
export interface Layer {
  parts: readonly Part[]
  plain?: { ellipse: boolean; color: Color }
  clip?: { path: string; evenodd: boolean }
  matrix?: Matrix
  size?: Point
  opacity?: number
  over?: boolean // drawn after the node's children
}
