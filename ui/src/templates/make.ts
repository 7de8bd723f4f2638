// A film out of a template: a project of its own, with its pictures and sounds as files.
import type { Kit } from '../brand/kit'
import { refusal } from '../native/errors'
import { call } from '../native/native'
import { bringSounds } from '../timeline/direction/finding'
import { relay, soundClip } from '../timeline/direction/laying'
import { putEffects } from '../timeline/direction/put'
import { blank } from '../timeline/scene/opening'
import type { Scene } from '../timeline/scene/scene'
import { buildTemplate, type Placed, type Song } from './build'
import type { Ratio, Template, Words } from './form'
import { usualKit } from './usual'
import { readValues, sampleOf } from './values'

export interface Wish {
  values?: Record<string, unknown>
  kit?: Kit // none: the template's own look
  ratio?: Ratio
  title?: string
  music?: boolean
  sfx?: boolean
}
export interface Made {
  id: string
  scene: Scene
  said: string[] // what is otherwise than it was wished
}

const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)

// Pictures become files of the project, and are named so from then on.
async function withFiles(template: Template, said: Words, id: string): Promise<Words> {
  const places = Object.keys(template.slots).filter(slot => template.slots[slot]!.kind === 'picture' && said[slot])
  const paths = await Promise.all(
    places.map(slot => {
      const sample = sampleOf(said[slot] as string)
      return sample ? call('template_picture', { name: sample }) : (said[slot] as string)
    }),
  )
  const wanted = [...new Set(paths)]
  const files = wanted.length ? await call('editor_media_import', { projectId: id, paths: wanted }).catch(() => []) : []
  const known = new Map(files.map(file => [file.path, file.id]))
  const missing = paths.find(path => !known.has(path))
  if (missing) throw new Error(`사진을 읽을 수 없습니다: ${nameOf(missing)}`)
  return { ...said, ...Object.fromEntries(places.map((slot, at) => [slot, known.get(paths[at]!)!])) }
}

async function withSounds(scene: Scene, id: string, songs: readonly Song[], cues: readonly Placed[]) {
  const { found, faults } = await bringSounds(
    id,
    [...songs, ...cues].map(({ key }) => key),
  )
  const effects = cues.flatMap(({ key, frame, how = 'hits', volume }) => {
    const sound = found.get(key)
    if (!sound) return []
    // They are laid by their strongest moment.
    const offset = how === 'begins' ? sound.hit : how === 'ends' ? sound.hit - sound.media.duration : 0
    return [{ key, frame, offset_ms: offset * 1000, ...(volume && { volume }) }]
  })
  const music = songs.flatMap(({ key, from, to }) => {
    const song = found.get(key)
    return song ? [soundClip(song, { role: 'bgm', at: from, laid: true }, { ...scene, total_frames: to })] : []
  })
  return { scene: relay('bgm', music)(putEffects(found, effects)(scene)), faults }
}

export async function makeFilm(template: Template, wish: Wish): Promise<Made> {
  const { values, kit, ratio = template.ratio, title = template.name, music = true, sfx = true } = wish
  const said = readValues(template, values, kit)
  const id = await call('editor_project_create', { spec: blank(title) })
  try {
    const words = await withFiles(template, said, id)
    const built = buildTemplate(template, { said: words, ratio, kit: kit ?? usualKit, title })
    const heard = await withSounds(built.scene, id, music ? built.songs : [], sfx ? built.sounds : [])
    const scene: Scene = { ...heard.scene, job_id: id, ...(kit?.id && { brand_id: kit.id }) }
    await call('editor_project_save', { id, spec: scene, manual: false })
    return { id, scene, said: heard.faults }
  } catch (failure) {
    await call('editor_project_delete', { id }).catch(() => {})
    throw refusal(failure)
  }
}
