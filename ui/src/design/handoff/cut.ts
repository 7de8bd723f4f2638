// Sends nodes to a film made of clips. Such a film takes pictures, so each node becomes one: one after another from the
// playhead, or where the film has an earlier picture of it.
import { Refusal } from '../../native/errors'
import { call, upload } from '../../native/native'
import { usualLayer } from '../../timeline/scene/clips'
import { refuseLocked } from '../../timeline/scene/locks'
import { goOn } from '../../timeline/scene/media'
import { here, openFilm, playhead } from '../../timeline/scene/playhead.svelte'
import { reel } from '../../timeline/scene/reel.svelte'
import type { Scene } from '../../timeline/scene/scene'
import { selection } from '../../timeline/scene/selection.svelte'
import { titleOf, type Design } from '../document/schema'
import { nodeOf } from '../document/tree'
import { pictureBox, renderNode } from '../export/encode'
import { nameOf } from '../files'
import { clipsFrom, putPictures } from './clips'
import { screensOf } from './screens'

// The open film, and when it was opened or changed last.
export const openCut = () => ({ id: reel.id, time: reel.steps.at(-1)!.time })

const most_enlarged = 4

// Frames of a design are shown as large as the film.
function scaleFor({ w, h }: { w: number; h: number }) {
  const { width, height } = reel.scene
  return Math.min(most_enlarged, Math.max(1, Math.min(width / w, height / h)))
}

// A frame that is as wide and high as the film, or has its shape, fills it.
const fills = ({ w, h }: { w: number; h: number }) =>
  Math.abs((w * reel.scene.height) / (h * reel.scene.width) - 1) < 0.01

function checkOpen(film: string) {
  if (reel.failure || reel.id !== film) throw new Refusal('not_open', reel.failure ?? '다른 영상이 열렸습니다')
}

const sceneOf = async (film: string) =>
  reel.id === film ? reel.scene : ((await call('foundry_get_composition', { jobId: film })) as Scene | null)
// Returns the nodes that the film has pictures of.
export async function sentBefore({ id }: Design, nodeIds: readonly string[], film: string): Promise<string[]> {
  const scene = await sceneOf(film)
  return scene ? nodeIds.filter(node => clipsFrom(scene, id, node).length) : []
}
// Returns all nodes of the design that the film has pictures of.
export const allSentBefore = ({ id }: Design, film: string): Promise<string[]> =>
  sceneOf(film).then(
    scene => scene?.tracks.flatMap(({ origin }) => (origin?.doc === id ? origin.node : [])) ?? [],
    () => [],
  )

// Returns how many pictures are new in the film, and how many have changed there.
export async function sendToCut(design: Design, ids: readonly string[], film: string) {
  const nodeIds = screensOf(design, ids).flatMap(screen => screen.ids)
  await openFilm(film)
  checkOpen(film)
  const clipsOf = (node: string) => clipsFrom(reel.scene, design.id, node)
  for (const id of nodeIds) refuseLocked(reel.scene, clipsOf(id))
  const paths: string[] = []
  for (const id of nodeIds) {
    const node = nodeOf(design, id)!
    const box = pictureBox(node)
    const png = await renderNode(design, id, { scale: scaleFor(box), whole: !fills(box) })
    paths.push(await upload<string>('design_cut_picture', png, { name: nameOf(titleOf(node)) }))
  }
  const there = reel.media.filter(({ missing }) => !missing)
  const fresh = paths.filter(path => !there.some(item => item.path === path))
  const added = fresh.length ? await call('editor_media_import', { projectId: film, paths: fresh }) : []
  await reel.readMedia()
  checkOpen(film) // an agent may have opened another film in the meantime

  const pictures = nodeIds.flatMap((node, at) => {
    const item = [...there, ...added].find(item => item.path === paths[at])
    return item ? { node, title: titleOf(nodeOf(design, node)!), item } : []
  })
  const mediaOf = (node: string) => clipsOf(node).map(({ params }) => params.media_id as string)
  const before = nodeIds.map(mediaOf)
  reel.change(`디자인 보내기: ${pictures[0]?.title}`, putPictures(design.id, pictures, here()))
  const after = nodeIds.map(mediaOf)
  const clips = nodeIds.flatMap(clipsOf)
  selection.all(clips.map(({ id }) => id))
  const [first] = clips
  // The next picture follows new ones, unless these lie above others.
  if (!before.flat().length && first?.layer === usualLayer.media) goOn()
  // Otherwise, one of the pictures is visible.
  else if (first && !clips.some(clip => clip.start_frame <= playhead.frame && playhead.frame < clip.end_frame))
    playhead.seek(Math.floor((first.start_frame + first.end_frame) / 2))
  await reel.saving.now()
  await dropUnused(before.flat())
  return {
    placed: before.filter((media, at) => !media.length && after[at]!.length).length,
    changed: before.filter((media, at) => media.length && `${media}` !== `${after[at]}`).length,
  }
}
// Earlier pictures would pile up among the film's files. Undoing brings them back.
async function dropUnused(media: readonly string[]) {
  const text = JSON.stringify(reel.scene) // modules may show them too
  const unused = [...new Set(media)].filter(id => !text.includes(id))
  for (const id of unused) await call('editor_media_remove', { id })
  if (unused.length) await reel.readMedia()
}
