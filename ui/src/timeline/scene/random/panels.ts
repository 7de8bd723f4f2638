// Random edits with what panels and dialogs offer, beside those in the lanes.
import { clearCaptions, divide, putCaptions } from '../../captions/edits'
import { usualDivision } from '../../captions/lines'
import { remade } from '../../format/remade'
import { removeScreen, screensOf, setScreenLength } from '../../storyboard/screens'
import { isCaption } from '../clips'
import { replaceFile } from '../edits/media'
import { reshape, sizeFor, type Filling } from '../edits/ratio'
import { lengthOf } from '../media'
import { reel } from '../reel.svelte'
import type { Clip } from '../scene'
import { fileOf, type Dice } from './scenes'
import { passagesIn } from './stories'

interface Edited {
  told: string
  about: readonly Clip[]
}
function format(roll: Dice): Edited {
  const [ratio, filling] = [roll.of(['16:9', '9:16', '1:1', '4:5']), roll.of<Filling>(['auto', 'cover', 'blur', 'fit'])]
  const size = sizeFor(ratio, reel.scene)!
  const sizeOf = () => ({ width: 1920, height: 1080 })
  const { tracks: before, made_from: made } = reel.scene // templates have other clips for other formats
  reel.change('비율', scene => remade(scene, size, sizeOf, filling) ?? reshape(size, sizeOf, filling)(scene))
  return { told: `${ratio} ${filling}`, about: made ? before : [] }
}
function section(roll: Dice): Edited {
  const screen = roll.of(screensOf(reel.scene))
  const frames = roll.whole(1, 6 * reel.scene.fps)
  const about = reel.scene.tracks.filter(
    clip => clip.start_frame < screen.end_frame && screen.start_frame < clip.end_frame,
  )
  if (roll.chance(0.3)) reel.change('화면 지우기', removeScreen(screen.id))
  else reel.change('화면 길이', setScreenLength(screen.id, frames, lengthOf))
  return { told: `section ${screen.start_frame}-${screen.end_frame} of ${frames}`, about }
}
function captions(roll: Dice): Edited {
  const about = reel.scene.tracks.filter(isCaption)
  const words = passagesIn(reel.scene, reel.media).flatMap(({ words }) => words ?? [])
  const division = { chars: roll.whole(6, 20), single: roll.chance(0.2) }
  const edit = roll.of([divide(division), putCaptions(words, usualDivision, {}), clearCaptions])
  reel.change('자막', edit)
  return { told: 'captions', about }
}
function replacing(roll: Dice): Edited {
  if (!reel.media.length) return { told: 'no file', about: [] }
  const old = roll.of(reel.media)
  // Clips keep their cuts, so they need files that are as long.
  const next = fileOf(old.kind as 'video', `${old.id} again ${reel.media.length}`, old.duration * roll.of([1, 2]))
  const about = reel.scene.tracks.filter(({ params }) => params.media_id === old.id)
  reel.media = [...reel.media, next]
  reel.known = new Map(reel.known).set(next.id, next)
  reel.change('바꾸기', replaceFile(old, next))
  return { told: `${next.id} of ${next.duration} s`, about }
}
export const inPanel = (roll: Dice): Edited => roll.of([format, section, captions, replacing])(roll)
