// Finds room for things in the window.
import type { Box } from './floating.svelte'

const edge = 8

// Places a box of the given size beside another one.
export function placeBelow(at: Box, width: number, height: number, window: { width: number; height: number }, gap = 4) {
  const below = at.bottom + gap
  const above = at.top - gap - height
  const top = below + height <= window.height - edge || above < edge ? below : above
  return {
    left: Math.round(Math.max(edge, Math.min(at.left, window.width - edge - width))),
    top: Math.round(Math.max(edge, Math.min(top, window.height - edge - height))),
  }
}

// Whether an editor's left panel must cover part of the picture, because the window is too narrow for both.
export const leftFloats = (talking: boolean, width = innerWidth) => width < (talking ? 1680 : 1280)
