// Sends nodes to a film made of clips. Such a film takes pictures, so each node is placed at the playhead as one.
import { Refusal } from '../../native/errors'
import { call, upload } from '../../native/native'
import { placeMedia } from '../../timeline/scene/media'
import { openFilm } from '../../timeline/scene/playhead.svelte'
import { reel } from '../../timeline/scene/reel.svelte'
import { boxInParent } from '../document/boxes'
import { titleOf, type Design } from '../document/schema'
import { nodeOf } from '../document/tree'
import { renderNode } from '../export/encode'
import { nameOf } from '../files'

export const openCut = () => reel.id

const most_enlarged = 4

// Frames of a design are shown as large as the film.
function scaleFor({ w, h }: { w: number; h: number }) {
  const { width, height } = reel.scene
  return Math.min(most_enlarged, Math.max(1, Math.min(width / w, height / h)))
}

function checkOpen(film: string) {
  if (reel.failure || reel.id !== film) throw new Refusal('not_open', reel.failure ?? '다른 영상이 열렸습니다')
}

export async function sendToCut(design: Design, nodeIds: readonly string[], film: string) {
  await openFilm(film)
  checkOpen(film)
  const paths: string[] = []
  for (const id of nodeIds) {
    const node = nodeOf(design, id)!
    const png = await renderNode(design, id, { scale: scaleFor(boxInParent(node)) })
    paths.push(await upload<string>('design_cut_picture', png, { name: nameOf(titleOf(node)) }))
  }
  const there = reel.media.filter(({ missing }) => !missing)
  const fresh = paths.filter(path => !there.some(item => item.path === path))
  const added = fresh.length ? await call('editor_media_import', { projectId: film, paths: fresh }) : []
  await reel.readMedia()
  checkOpen(film) // an agent may have opened another film in the meantime
  placeMedia(paths.flatMap(path => [...there, ...added].find(item => item.path === path) ?? []))
  await reel.saving.now()
}
