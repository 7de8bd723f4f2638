// Puts a sound from the library into the open film, at its playhead.
import { spot } from '../film/actions/carrying.svelte'
import { putMedia } from '../film/actions/putting'
import { imports } from '../film/files/imports.svelte'
import { film } from '../film/film.svelte'
import { player } from '../film/playing/player.svelte'
import { fileStem } from '../kit/exports/exporting'
import { call } from '../native/native'
import { library } from './library.svelte'
import { isMood, musicKey, usualVolume, type Sound } from './sounds'
import { audioType } from './wave'

const endings: Record<string, string> = {
  'audio/wav': 'wav',
  'audio/flac': 'flac',
  'audio/ogg': 'ogg',
  'audio/mp4': 'm4a',
  'audio/aac': 'aac',
  'audio/mpeg': 'mp3',
}

// Returns false if this failed, after showing the reason.
export async function putInFilm(chosen: Sound): Promise<boolean> {
  const { key, kind, title } = chosen
  const leave = film.follow()
  try {
    await film.read() // agents may have changed it
    // Music is made as long as the scene, even if it starts later, so that it can be moved and extended.
    const range = spot({ time: player.scene?.source_in ?? 0 })?.range
    if (!range) return false
    const sound = isMood(chosen)
      ? await library.opening(musicKey(key.split(':')[1]!, range.end - range.start))
      : { key, skip: 0 }
    const bytes = await call('sound_bytes', { key: sound.key })
    const name = `${fileStem(title) || '소리'}.${endings[audioType(bytes)] ?? 'ogg'}`
    const brought = await imports.bytes([new File([bytes], name)])
    if (!brought.media.length) return false
    await putMedia(brought.media, {}, brought, {
      'audio.volume': usualVolume[kind],
      ...(sound.skip && { 'media.source_in': sound.skip }),
    })
    return true
  } finally {
    leave()
  }
}
