// Measures where the text and pictures of a film are drawn, in a hidden frame.
import type { SceneFrame } from '../../frames/scene'
import { beside } from '../agents/beside'
import { apart, type Places, type Rect } from '../scene/edits/apart'
import { visibleRect } from '../scene/edits/part'
import { reshape, type Filling, type Size } from '../scene/edits/ratio'
import { reel } from '../scene/reel.svelte'
import type { Clip, Scene } from '../scene/scene'

const sizeOf = (clip: Clip) => reel.mediaOf(clip)
const drawn = new Set<Clip['kind']>(['ui-component', 'anim-plugin', 'three-3d'])

async function places(frame: SceneFrame, scene: Scene): Promise<Places> {
  const found = new Map<string, Rect>()
  for (const clip of scene.tracks) {
    if (clip.muted) continue
    if (clip.kind === 'media' && !clip.params.ground) found.set(clip.id, visibleRect(clip, scene, sizeOf(clip)))
    if (!drawn.has(clip.kind)) continue
    // By then all entrances have ended and no exit has begun.
    await frame.draw(Math.floor(clip.start_frame + (clip.end_frame - clip.start_frame) * 0.6), { only: [clip.id] })
    const [box] = await frame.boxes([{ clip: clip.id }])
    if (!box) continue
    const [across, down] = [box.map(([x]) => x), box.map(([, y]) => y)]
    found.set(clip.id, {
      left: Math.min(...across),
      right: Math.max(...across),
      top: Math.min(...down),
      bottom: Math.max(...down),
    })
  }
  return found
}

// Converts the film to another format and separates clips that would newly overlap. Results are kept as long as the
// scene exists.
const known = new WeakMap<Scene, Map<string, Promise<Scene>>>()
export function inForm(scene: Scene, size: Size, filling: Filling = 'auto'): Promise<Scene> {
  const forms = known.get(scene) ?? new Map<string, Promise<Scene>>()
  known.set(scene, forms)
  const name = `${size.width} ${size.height} ${filling}`
  const form = forms.get(name) ?? laidAnew(scene, size, filling)
  forms.set(name, form)
  form.catch(() => forms.delete(name))
  return form
}
async function laidAnew(scene: Scene, size: Size, filling: Filling): Promise<Scene> {
  const made = scene.made_from && (await import('./remade')).remade(scene, size, sizeOf, filling)
  if (made) return made.width === size.width && made.height === size.height ? made : laidAnew(made, size, filling)
  const next = reshape(size, sizeOf, filling)(scene)
  if (size.width === scene.width && size.height === scene.height) return next
  return beside(scene, async frame => {
    const old = await places(frame, scene)
    await frame.change({ scene: next })
    return apart(scene, old, next, await places(frame, next))
  })
}
