// Makes a film from a template: a project of its own, with pictures and sounds as files.
import { lackingFonts } from '../brand/fonts'
import type { Kit } from '../brand/kit'
import { refusal } from '../native/errors'
import { call } from '../native/native'
import { library } from '../sound/library.svelte'
import { bringSounds } from '../timeline/direction/finding'
import { relay, soundClip } from '../timeline/direction/laying'
import { putEffects } from '../timeline/direction/put'
import { originOf } from '../timeline/format/remade'
import { blank } from '../timeline/scene/opening'
import type { Params, Scene } from '../timeline/scene/scene'
import { buildTemplate, type Placed, type Song } from './build'
import type { Ratio, Template, Words } from './form'
import { paletteOf } from './palette'
import { usualKit } from './usual'
import { leftOut, readValues, sampleOf } from './values'

export interface Wish {
  values?: Record<string, unknown>
  kit?: Kit // undefined: the template's own design
  ratio?: Ratio
  title?: string
  music?: boolean
  sfx?: boolean
}
export interface Made {
  id: string
  scene: Scene
  said: string[] // differences from what the user wanted, as texts for people
  faults: string[] // missing sounds
}

const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1)

// Adds pictures as files of the project. Scenes are built earlier, in the page's version, because that knows how
// samples are cropped.
async function withFiles(scene: Scene, template: Template, said: Words, id: string): Promise<Scene> {
  const pictures = Object.entries(template.slots).flatMap(([slot, { kind }]) =>
    kind === 'picture' && said[slot] ? [said[slot] as string] : [],
  )
  const names = [...new Set(pictures)]
  const paths = await Promise.all(
    names.map(name => (sampleOf(name) ? call('template_picture', { name: sampleOf(name) }) : name)),
  )
  const files = paths.length ? await call('editor_media_import', { projectId: id, paths }).catch(() => []) : []
  const known = new Map(files.map(file => [file.path, file.id]))
  const missing = paths.find(path => !known.has(path))
  if (missing) throw new Error(`사진을 읽을 수 없습니다: ${nameOf(missing)}`)
  const other = files.find(({ kind }) => kind !== 'image')
  if (other) throw new Error(`사진이 아닙니다: ${other.name}`)
  const ids = new Map<unknown, string>(names.map((name, at) => [name, known.get(paths[at]!)!]))
  const named = (params: Params): Params =>
    Object.fromEntries(Object.entries(params).map(([key, value]) => [key, ids.get(value) ?? value]))
  return { ...scene, tracks: scene.tracks.map(clip => ({ ...clip, params: named(clip.params) })) }
}

async function withSounds(scene: Scene, id: string, wanted: readonly Song[], cues: readonly Placed[]) {
  const songs = await Promise.all(wanted.map(async song => ({ ...song, ...(await library.opening(song.key)) })))
  const { found, faults } = await bringSounds(
    id,
    [...songs, ...cues].map(({ key }) => key),
  )
  const effects = cues.flatMap(({ key, frame, how = 'hits', volume }) => {
    const sound = found.get(key)
    if (!sound) return []
    // Sounds are placed by their loudest moment.
    const offset = how === 'begins' ? sound.hit : how === 'ends' ? sound.hit - sound.media.duration : 0
    return [{ key, frame, offset_ms: offset * 1000, ...(volume && { volume }) }]
  })
  const music = songs.flatMap(({ key, skip, from, to }) => {
    const song = found.get(key)
    return song ? [soundClip(song, { role: 'bgm', at: from, skip, laid: true }, { ...scene, total_frames: to })] : []
  })
  return { scene: relay('bgm', music)(putEffects(found, effects)(scene)), faults }
}

// Lists where the film differs from the brand.
async function exceptions(template: Template, kit: Kit): Promise<string[]> {
  const fonts = await call('editor_fonts').catch(() => undefined)
  const shows = Object.values(template.slots).some(({ brand }) => brand === 'logo')
  return [
    ...(kit.logo && kit.logo_missing && shows ? ['로고 파일을 찾을 수 없습니다'] : []),
    ...(paletteOf(kit.colors).text !== kit.colors.text ? ['글자색이 바탕색에서 읽히지 않아 바꾸었습니다'] : []),
    ...lackingFonts(kit, fonts).map(font => `${font} 글꼴이 이 컴퓨터에 없어 기본 글꼴로 보입니다`),
  ]
}

export async function makeFilm(template: Template, wish: Wish): Promise<Made> {
  const { values, kit, ratio = template.ratio, title = template.name, music = true, sfx = true } = wish
  const said = readValues(template, values, kit)
  const id = await call('editor_project_create', { spec: blank(title) })
  try {
    const choice = { said, ratio, kit: kit ?? usualKit, title }
    const built = buildTemplate(template, choice)
    const seen = await withFiles(built.scene, template, said, id)
    const heard = await withSounds(seen, id, music ? built.songs : [], sfx ? built.sounds : [])
    const made_from = originOf(template.id, choice, built.scene)
    const scene: Scene = { ...heard.scene, made_from, job_id: id, ...(kit?.id && { brand_id: kit.id }) }
    await call('editor_project_save', { id, spec: scene, manual: true }) // a version to return to
    const others = kit ? await exceptions(template, kit) : []
    return { id, scene, said: [...leftOut(template, said), ...others], faults: heard.faults }
  } catch (failure) {
    await call('editor_project_delete', { id }).catch(() => {})
    throw refusal(failure)
  }
}
