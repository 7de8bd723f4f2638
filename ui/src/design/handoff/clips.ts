// Puts pictures of a design on a film made of clips. Clips that came from the same part of the design get the new
// picture, wherever they are, and keep their times, places, motion and effects.
import type { EditorMediaEntry } from '../../native/commands'
import { mapClips } from '../../timeline/scene/clips'
import { clipsOf } from '../../timeline/scene/edits/media'
import { onTop } from '../../timeline/scene/edits/ontop'
import { placeClips } from '../../timeline/scene/edits/place'
import type { Clip, Edit, Scene } from '../../timeline/scene/scene'

export interface Picture {
  node: string
  title: string
  item: EditorMediaEntry
}
export const clipsFrom = ({ tracks }: Scene, doc: string, node: string): Clip[] =>
  tracks.filter(({ origin }) => origin?.doc === doc && origin.node === node)

export const putPictures =
  (doc: string, pictures: readonly Picture[], at: number): Edit =>
  scene => {
    const media = new Map<string, string>() // new pictures of clips, by the clips' ids
    const fresh: Picture[] = []
    for (const picture of pictures) {
      const there = clipsFrom(scene, doc, picture.node)
      for (const { id, locked } of there) if (!locked) media.set(id, picture.item.id)
      if (!there.length) fresh.push(picture)
    }
    const changed = mapClips(scene, clip => {
      const media_id = media.get(clip.id)
      return media_id && media_id !== clip.params.media_id ? { ...clip, params: { ...clip.params, media_id } } : clip
    })
    if (!fresh.length) return changed
    const items = fresh.map(({ item, title }) => ({ ...item, name: title }))
    const clips = clipsOf(items, scene.fps, at).map((clip, index) => ({
      ...clip,
      origin: { doc, node: fresh[index]!.node },
    }))
    // A finished picture isn't meant to lie below titles, as films and photos do.
    return placeClips(onTop(changed, clips))(changed)
  }
