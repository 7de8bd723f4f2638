// Loads the text shaper, a program of its own that takes a moment to start. Whoever opens a font waits for it. A module
// must not wait at its top level: in the desktop's web view, a second page that needs it would start before it is
// ready.
import type * as Shaper from 'harfbuzzjs'

export let hb: typeof Shaper
let started: Promise<void> | undefined
export const startShaper = () =>
  (started ??= import('harfbuzzjs').then(module => {
    hb = module
  }))
