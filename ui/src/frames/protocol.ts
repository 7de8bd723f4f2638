// What a page and the frame of its component say to each other, over a port.

export interface Init {
  html: string
  css: string
  still: boolean // its first picture alone, without script and animations
  script: string
  question: string // what the script calls to be told when it takes too long
  width: number
  height: number
  tracks: Record<string, Float32Array> // of the particles that its markup asks for
  duration: number // seconds
  patience: number // ms that a script may take for one picture
}
export interface ComponentDraw {
  time: number // seconds
  background: string | null // for components that blend with what is behind them
  video: ImageData | null // none: the same as before
  measure: boolean
}
// Centres of the elements with the attribute data-hc-anchor, those that there are once.
export type Anchors = Record<string, [x: number, y: number]>

// Of every sandboxed frame. `id` tells which question is answered.
export interface Question {
  id?: number
}
export type Reply = { id?: number } & ({ ok: true; answer?: unknown } | { error: string; line?: number | null })

export const maxError = 500 // characters
