// Messages between a page and the frame of its component, which are sent over a port.

export interface Init {
  html: string
  css: string
  still: boolean // show only the first picture, without script and animations
  script: string
  question: string // name of the function with which the script checks its time limit
  width: number
  height: number
  tracks: Record<string, Float32Array> // for the particles that its markup uses
  duration: number // seconds
  patience: number // ms that a script may take for one picture
}
export interface ComponentDraw {
  time: number // seconds
  background: string | null // for components that blend with what is behind them
  video: ImageData | null // null keeps the previous one
  measure: boolean
}
// Centres of the elements with the attribute data-hc-anchor. Names that occur more than once are left out.
export type Anchors = Record<string, [x: number, y: number]>

// A message to any sandboxed frame. The reply has the same `id`.
export interface Question {
  id?: number
}
export type Reply = { id?: number } & ({ ok: true; answer?: unknown } | { error: string; line?: number | null })

export const maxError = 500 // characters
