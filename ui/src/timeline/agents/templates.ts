// Makes films from templates like the page.
import { kitNamed, kits } from '../../brand/kits.svelte'
import { asksOf } from '../../templates/build'
import { templates } from '../../templates/films'
import { forms, type Ratio, type Template } from '../../templates/form'
import { makeFilm } from '../../templates/make'
import { secondsOf } from '../../templates/moments'
import { usualKit } from '../../templates/usual'
import { readValues, unknownValues } from '../../templates/values'
import { actionOf } from './actions'
import { open } from './project'

interface Args {
  action: string
  template?: string
  values?: Record<string, unknown>
  brand?: string
  ratio?: string
  title?: string
  music?: boolean
  sfx?: boolean
}

// Lists the fields by the scene that shows them first. `sample` is used if nothing is given.
function told(template: Template) {
  const { id, name, about, ratio, slots } = template
  const scenes = asksOf(template, { said: readValues(template), ratio, kit: usualKit })
  const places = scenes.flatMap(({ name: scene, slots: keys }) =>
    keys.map(key => {
      const { label, kind, sample, long, most, brand } = slots[key]!
      const form = { text: '글', rows: '여러 줄', picture: '사진' }[kind]
      return {
        ...{ slot: key, label, scene, kind: form },
        ...(kind !== 'picture' && { sample }),
        ...(long && { longest: long }),
        ...(most && { most_lines: most }),
        ...(brand && { from_brand: true }),
      }
    }),
  )
  return { id, name, about, ratio, seconds: secondsOf(template), slots: places }
}

function known(id: string | undefined): Template {
  const template = templates.find(template => template.id === id)
  if (!template)
    throw new Error(`없는 템플릿이에요: ${id ?? ''}. 있는 템플릿: ${templates.map(({ id }) => id).join(', ')}`)
  return template
}

const list = ({ template }: Args) => ({ templates: (template ? [known(template)] : templates).map(told) })

async function kitOf(brand: string | undefined) {
  if (brand?.trim() === 'none') return undefined
  const all = await kits.load()
  const kit = kitNamed(all, brand)
  if (!kit && brand?.trim())
    throw new Error(`없는 브랜드예요: ${brand}. 있는 브랜드: ${all.map(({ name }) => name).join(', ') || '없음'}`)
  return kit
}

async function create({ template: id, values = {}, brand, ratio, title, music, sfx }: Args) {
  const template = known(id)
  if (ratio && !Object.hasOwn(forms, ratio))
    throw new Error(`ratio 는 ${Object.keys(forms).join(' · ')} 가운데 하나여야 해요`)
  const strangers = unknownValues(template, values)
  if (strangers.length)
    throw new Error(`없는 칸이에요: ${strangers.join(', ')}. 있는 칸: ${Object.keys(template.slots).join(', ')}`)
  const kit = await kitOf(brand)
  const wish = { values, kit, ratio: ratio as Ratio | undefined, title: title?.trim() || undefined, music, sfx }
  const { id: project, said, faults } = await makeFilm(template, wish)
  const notes = [...said, ...faults]
  const samples = Object.entries(template.slots).filter(
    ([key, { label, brand }]) => !(key in values) && !(label in values) && !(kit && brand),
  )
  return {
    ...(await open(project)),
    brand: kit?.name ?? null,
    ...(samples.length && { slots_with_sample: samples.map(([key]) => key) }),
    ...(notes.length && { notes }),
  }
}

const does: Record<string, (args: Args) => unknown> = { list, create }
export function useTemplate(args: Args) {
  const run = actionOf(does, args.action)
  return run(args)
}
