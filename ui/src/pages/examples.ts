// The films that come along, as the first page shows them until they are opened.
import type { Reel } from '../kit/reels'

const reel = (...scenes: [picture: string, length: number][]): Reel['scenes'] =>
  scenes.map(([picture, length]) => ({ length, picture: `/studio-examples/${picture}.jpg` }))

export const examples: Record<string, Reel['scenes']> = {
  film: reel(['film', 2.5], ['morning', 2.5]),
  shapes: reel(['shapes', 4]),
  text: reel(['text', 4]),
  ...Object.fromEntries(
    ['adjustment', 'blending', 'hello', 'light', 'masks', 'mattes', 'motion-blur', 'nesting', 'particles', 'space'].map(
      name => [name, reel([name, 3])],
    ),
  ),
}
