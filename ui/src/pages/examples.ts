// The included films, as the first page shows them until they are opened. The strips are copied from `reels` in the
// page's `localStorage`, where the program records them once a film was open.
import type { ReelScene } from '../kit/reels'

const reel = (...scenes: [picture: string, length: number, moments: number][]): ReelScene[] =>
  scenes.map(([picture, length, moments]) => ({
    length,
    moments,
    picture: `/studio-examples/${picture}.jpg`,
    shape: 16 / 9,
  }))

export const examples: Record<string, ReelScene[]> = {
  film: reel(['film', 2.5, 4], ['film-2', 2.5, 4]),
  shapes: reel(['shapes', 4, 8]),
  text: reel(['text', 4, 8]),
  ...Object.fromEntries(
    ['adjustment', 'blending', 'hello', 'light', 'masks', 'mattes', 'motion-blur', 'nesting', 'particles', 'space'].map(
      name => [name, reel([name, 3, 8])],
    ),
  ),
}
