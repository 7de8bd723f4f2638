// Adds sounds from the library to a project's files. Built-in ones are made when they are first needed.
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import type { Found } from './laying'

export interface Brought {
  found: ReadonlyMap<string, Found> // by key
  faults: string[]
}

export async function bringSounds(projectId: string, keys: Iterable<string>): Promise<Brought> {
  const faults: string[] = []
  const wanted = [...new Set(keys)]
  const sounds = await Promise.all(
    wanted.map(key =>
      call('sound_get', { key, count: true }).catch(failure => {
        faults.push(`${key}: ${refusal(failure).message}`)
        return null
      }),
    ),
  )
  // Files that are in the project already aren't added again.
  const media = await call('editor_media_list', { projectId })
  const known = new Map(media.filter(({ missing }) => !missing).map(item => [item.path, item]))
  const paths = [...new Set(sounds.flatMap(sound => (sound && !known.has(sound.path) ? [sound.path] : [])))]
  const added = paths.length ? await call('editor_media_import', { projectId, paths }) : []
  for (const item of added) known.set(item.path, item)
  const found = new Map<string, Found>()
  sounds.forEach((sound, at) => {
    if (!sound) return
    const media = known.get(sound.path),
      key = wanted[at]!
    // The title of the program's own music contains its whole length, but a film may use less.
    const title = key.startsWith('bgm:') ? sound.title.replace(/ \d+초$/, '') : sound.title
    if (media) found.set(key, { media, key, title, hit: sound.hit })
    else faults.push(`${title}: 가져오지 못했어요`)
  })
  return { found, faults }
}
