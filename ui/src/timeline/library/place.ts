// Puts modules and sounds from the library on the film.
import { readableOn } from '../../brand/contrast'
import { refusal } from '../../native/errors'
import type { EditorMediaEntry } from '../../native/commands'
import { call } from '../../native/native'
import { floating } from '../../kit/floating/floating.svelte'
import { quoted } from '../../kit/korean'
import { library } from '../../sound/library.svelte'
import { heardLength, isMood, musicKey, type Sound } from '../../sound/sounds'
import { captions } from '../captions/captions.svelte'
import { likeOthers } from '../captions/clips'
import { soundClip } from '../direction/laying'
import { usedSound } from '../direction/recent'
import { isCaption, laneKind } from '../scene/clips'
import { newClip } from '../scene/edits/media'
import { overFilms, seenIn } from '../scene/edits/ontop'
import { howAt, layerIn, placeClips, type How, type Spot } from '../scene/edits/place'
import { isFilm } from '../scene/lanes'
import { goOn, importMedia, placeMedia } from '../scene/media'
import type { TimelineModule } from '../scene/modules'
import { here, musicHere, playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import type { Clip, ClipKind } from '../scene/scene'
import { selection } from '../scene/selection.svelte'
import { favourites } from './favourites.svelte'

export function placeHere(items: readonly EditorMediaEntry[], how: How = 'place') {
  if (placeMedia(items, { how })) goOn()
}

const moduleLength = 3 // seconds

export const moduleFrames = () => Math.max(1, Math.round(moduleLength * reel.scene.fps))

export function placeModule(module: TimelineModule, spot: Spot = {}) {
  const { at = here(), how = 'place' } = spot
  const params = structuredClone(module.default_params)
  // Text must be readable on the plain background as well as on pictures of any colour.
  const isUnder = (clip: Clip) => isFilm(clip) && clip.start_frame <= at && at < clip.end_frame
  if (module.id === 'basic-text')
    if (reel.scene.tracks.some(isUnder)) Object.assign(params, { textColor: '#FFFFFF', shadow: 40 })
    else params.textColor = readableOn(reel.scene.background_color, [`${params.textColor}`])
  const fresh = {
    ...newClip(module.kind as ClipKind, module.id, module.title, at, at + moduleFrames()),
    params,
  }
  const layer = layerIn(spot, laneKind(fresh))
  const clip = {
    ...(isCaption(fresh) ? likeOthers(fresh, reel.scene, captions.usual) : fresh),
    ...(layer !== undefined && module.kind !== 'camera' && { layer }),
  }
  const seen =
    layer === undefined && how === 'place' && clip.kind === 'ui-component'
      ? seenIn(reel.scene, [overFilms(reel.scene, clip)])
      : [clip]
  if (!reel.change(`${quoted(module.title)} 놓기`, placeClips(seen, how))) return false
  selection.only(clip.id)
  favourites.used(module.id)
  return true
}
// Moves the playhead past the beginning, because modules that fade in are still invisible there.
export function placeModuleHere(module: TimelineModule, how: How = 'place') {
  const at = here()
  if (placeModule(module, { at, how })) playhead.seek(at + Math.round(moduleFrames() / 3))
}

// ---- Sounds of the library

const placeOf = ({ kind }: Sound) => (kind === 'bgm' ? musicHere() : here())

// Generated music is as long as the rest of the film.
export const soundSeconds = (sound: Sound, at = musicHere()) =>
  isMood(sound) && reel.scene.tracks.length
    ? Math.max(5, Math.min(600, (reel.scene.total_frames - at) / reel.scene.fps))
    : sound.seconds || heardLength

export async function placeSound(sound: Sound, spot: Spot = {}) {
  const { at = placeOf(sound) } = spot
  const mood = isMood(sound)
  const usual = mood ? musicKey(sound.key.split(':')[1]!, soundSeconds(sound, at)) : sound.key
  try {
    const { key, skip } = mood && !at ? await library.opening(usual) : { key: usual, skip: 0 }
    const { path } = await call('sound_get', { key, count: true })
    const [item] = await importMedia([path])
    if (!item) return
    const { tracks, total_frames, fps } = reel.scene
    const ends = sound.kind === 'bgm' && tracks.length && at < total_frames // music doesn't make the film longer
    const clip = soundClip(
      { media: item, key, title: sound.title, hit: 0 },
      { role: sound.kind, at, skip },
      { fps, total_frames: ends ? total_frames : Infinity },
    )
    const laid = { ...clip, layer: layerIn(spot, 'sound') ?? clip.layer }
    const how = howAt(reel.scene, { ...spot, at: laid.start_frame }, 'sound')
    if (reel.change(`${quoted(sound.title)} 놓기`, placeClips([laid], how))) selection.only(clip.id)
    usedSound(sound.key)
  } catch (failure) {
    floating.complain(refusal(failure).message)
  }
}
