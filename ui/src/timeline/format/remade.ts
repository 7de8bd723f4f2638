// Converts films that were made from a template. They get the layout that the template has for the other format, and
// everything that was changed since is changed there too.
import { buildTemplate, type Choice } from '../../templates/build'
import { templates } from '../../templates/films'
import { forms, type Ratio } from '../../templates/form'
import { isFileId } from '../scene/clips'
import { settled } from '../scene/edits/length'
import { reshape, type Filling, type Size, type SizeOf } from '../scene/edits/ratio'
import { merged } from '../scene/merge'
import type { Clip, Origin, Params, Scene } from '../scene/scene'

// Tells whether the template still makes the same film, or was changed by a newer version of the program.
export function stampOf({ tracks }: Scene): string {
  const text = JSON.stringify(tracks.map(({ id: _, ...clip }) => clip))
  let sum = 0
  for (let at = 0; at < text.length; at++) sum = (Math.imul(sum, 31) + text.charCodeAt(at)) | 0
  return `${text.length} ${sum}`
}

export const originOf = (template: string, { said, ratio, kit }: Choice, scene: Scene): Origin => ({
  template,
  ratio,
  said,
  kit: { colors: kit.colors, font: kit.font, body_font: kit.body_font },
  ids: scene.tracks.map(({ id }) => id),
  stamp: stampOf(scene),
})

export const withIds = (scene: Scene, ids: readonly string[]): Scene => ({
  ...scene,
  tracks: scene.tracks.map((clip, at) => ({ ...clip, id: ids[at] ?? clip.id })),
})
// The same clip has the same name in all formats. If there are several, they are in the same order.
function named(clips: readonly Clip[]): Map<string, Clip> {
  const counts = new Map<string, number>()
  return new Map(
    clips.map(clip => {
      const name = `${clip.screen_id} ${clip.module_id} ${clip.label}`
      const count = counts.get(name) ?? 0
      counts.set(name, count + 1)
      return [`${name} ${count}`, clip]
    }),
  )
}

// Templates name pictures by their paths or samples. Returns the project's files that stand for them. If a clip is gone,
// such as one that was cut out and pasted, one like it knows them too.
export function filesIn(scene: Scene, built: Scene, { said }: Origin): Map<unknown, unknown> {
  const words = new Set<unknown>(Object.values(said).filter(value => typeof value === 'string' && value))
  const now = new Map(scene.tracks.map(clip => [clip.id, clip]))
  return new Map(
    built.tracks.flatMap(({ id, module_id, label, params }) =>
      Object.entries(params).flatMap(([key, value]) => {
        const like = () => scene.tracks.find(clip => clip.module_id === module_id && clip.label === label)
        const file = words.has(value) ? (now.get(id) ?? like())?.params[key] : undefined
        return isFileId(file) ? [[value, file] as const] : []
      }),
    ),
  )
}
const withFiles = (scene: Scene, files: ReadonlyMap<unknown, unknown>): Scene => ({
  ...scene,
  tracks: scene.tracks.map(clip => ({
    ...clip,
    params: Object.fromEntries(
      Object.entries(clip.params).map(([key, value]) => [key, files.get(value) ?? value]),
    ) as Params,
  })),
})

// Returns the film as its template made it, and builds others like it. Returns nothing if it has no template, or one that
// now makes other films.
export function asMade({ made_from: origin, title }: Scene) {
  const template = templates.find(({ id }) => id === origin?.template)
  if (!origin || !template) return undefined
  const build = (other: Partial<Choice>) => buildTemplate(template, { ...origin, title, ...other } as Choice).scene
  const old = withIds(build({}), origin.ids)
  return stampOf(old) === origin.stamp ? { origin, template, old, build } : undefined
}

// Returns the film in the template's format that is nearest to the size, or nothing if it has no such template or was
// given another size since.
export function remade(scene: Scene, to: Size, sizeOf: SizeOf, filling: Filling): Scene | undefined {
  const made = asMade(scene)
  if (made?.old.width !== scene.width || made.old.height !== scene.height) return undefined
  const { origin, old, build } = made

  const way = (ratio: string) => {
    const [wide, high] = ratio.split(':').map(Number) as [number, number]
    return Math.abs(Math.log(to.width / to.height / (wide / high)))
  }
  const ratio = (Object.keys(forms) as Ratio[]).sort((a, b) => way(a) - way(b))[0]!
  if (ratio === origin.ratio) return undefined
  const first = build({ ratio })
  const before = named(old.tracks)
  const next = withIds(
    first,
    [...named(first.tracks)].map(([name, { id }]) => before.get(name)?.id ?? id),
  )

  const files = filesIn(scene, old, origin)
  const size = { width: next.width, height: next.height }
  const own = new Set(origin.ids)
  const shaped = (scene: Scene, filling: Filling) => reshape(size, sizeOf, filling)(scene)
  const changed = shaped({ ...scene, tracks: scene.tracks.filter(({ id }) => own.has(id)) }, 'cover')
  const added = shaped({ ...scene, tracks: scene.tracks.filter(({ id }) => !own.has(id)) }, filling)
  const form = withFiles(next, files)
  const film = merged({
    mine: form,
    base: shaped(withFiles(old, files), 'cover'),
    theirs: { ...changed, tracks: [...changed.tracks, ...added.tracks] },
  })
  const made_from = { ...origin, ratio, ids: next.tracks.map(({ id }) => id), stamp: stampOf(next) }
  return settled(form, { ...film, made_from })
}
