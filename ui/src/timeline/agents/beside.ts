// A separate frame for agents' requests, so that the viewer isn't interrupted, or needn't be open at all.
import type { SceneFrame } from '../../frames/scene'
import type { Scene } from '../scene/scene'
import { picture } from '../viewer/picture.svelte'

export async function beside<T>(scene: Scene, ask: (frame: SceneFrame) => Promise<T>): Promise<T> {
  const holder = document.createElement('div')
  // Placed within the window, because browsers slow down frames outside it.
  holder.style.cssText = `position: fixed; left: 0; top: 0; width: 320px; height: ${(320 * scene.height) / scene.width}px; overflow: hidden; opacity: 0; pointer-events: none; z-index: -1`
  holder.inert = true
  document.body.append(holder)
  try {
    const frame = await picture.another(holder, scene)
    try {
      return await ask(frame)
    } finally {
      frame.close()
    }
  } finally {
    holder.remove()
  }
}
