// The current choices on the page. Words are kept when another template is selected.
import { readKit, type Kit } from '../brand/kit'
import { kits } from '../brand/kits.svelte'
import type { Media } from '../frames/player/protocol'
import { floating } from '../kit/floating/floating.svelte'
import { keepWritten, Pref, readWritten } from '../kit/prefs.svelte'
import { router } from '../kit/router.svelte'
import { refusal } from '../native/errors'
import { call } from '../native/native'
import { buildTemplate } from './build'
import { templates } from './films'
import type { Ratio, Template } from './form'
import { makeFilm } from './make'
import { usualKit } from './usual'
import { readValues, samplePicture } from './values'

const chosen = new Pref('template', templates[0]!.id)
const sounds = new Pref('template-sounds', { music: true, sfx: true })
const brand = new Pref<string | null>('template-brand', null) // null: the main one; "": none

const pictureOf = (name: string, url: string): Media => ({ name, url, play_url: '', kind: 'image', missing: !url })

type Values = Record<string, string> // by field
const place = (id: string) => `template ${id}`
const kept = templates.map(({ id }) => [id, readWritten<Values>(place(id)) ?? {}])

class Desk {
  values = $state.raw<Record<string, Values>>(Object.fromEntries(kept)) // by template
  ratios = $state.raw<Record<string, Ratio>>({})
  // sample pictures and the user's own, in a form that this page can show
  pictures = $state.raw<Record<string, Media>>({})
  busy = $state(false)

  // Includes the logos of brands.
  readonly shown: Record<string, Media> = $derived({
    ...Object.fromEntries([...kits.urls].map(([path, url]) => [path, pictureOf(path, url)])),
    ...this.pictures,
  })
  readonly template: Template = $derived(templates.find(({ id }) => id === chosen.value) ?? templates[0]!)
  readonly ratio = $derived(this.ratios[this.template.id] ?? this.template.ratio)
  readonly own = $derived(this.values[this.template.id] ?? {})
  readonly kit: Kit | undefined = $derived(
    brand.value === null
      ? (kits.list.find(({ main }) => main) ?? kits.list[0])
      : kits.list.find(({ id }) => id === brand.value),
  )
  readonly look = $derived(this.kit ?? usualKit)
  readonly said = $derived(readValues(this.template, this.own, this.kit))
  readonly choice = $derived({ said: this.said, ratio: this.ratio, kit: this.look })
  readonly scene = $derived(buildTemplate(this.template, this.choice).scene)

  get sounds() {
    return sounds.value
  }
  hear = (change: Partial<typeof sounds.value>) => (sounds.value = { ...sounds.value, ...change })
  choose = (id: string) => (chosen.value = id)
  wear = (id: string) => (brand.value = id)
  form = (ratio: Ratio) => (this.ratios = { ...this.ratios, [this.template.id]: ratio })
  write(slot: string, value: string, id = this.template.id) {
    this.values = { ...this.values, [id]: { ...this.values[id], [slot]: value } }
    keepWritten(place(id), this.values[id])
  }

  // Frames that draw films can't load anything, so pictures are passed to them as data.
  async #read(name: string, read: () => Promise<string>): Promise<Record<string, Media>> {
    if (!name || this.pictures[name]?.url) return {} // a picture that couldn't be read may exist now
    const url = await read().catch(() => '')
    return { [name]: pictureOf(name, url) }
  }
  // Loads all at once, because each change redraws the whole gallery.
  async showSamples() {
    const names = templates.flatMap(({ slots }) =>
      Object.values(slots).flatMap(({ kind, sample }) => (kind === 'picture' && sample ? [sample as string] : [])),
    )
    const read = (name: string) => this.#read(samplePicture(name), () => dataOf(`/studio-templates/${name}.jpg`))
    await this.#show([...new Set(names)].map(read))
    // Those that were chosen before the page ended.
    const own = templates.flatMap(({ id, slots }) =>
      Object.entries(this.values[id] ?? {}).flatMap(([slot, path]) => (slots[slot]?.kind === 'picture' ? [path] : [])),
    )
    await this.#show([...new Set(own)].map(path => this.#read(path, () => call('editor_picture_data', { path }))))
  }
  async #show(reads: Promise<Record<string, Media>>[]) {
    const found: Record<string, Media> = Object.assign({}, ...(await Promise.all(reads)))
    if (Object.keys(found).length) this.pictures = { ...this.pictures, ...found }
  }
  // Another template may be selected before the picture is ready.
  async put(slot: string, path: string, { id }: Template) {
    try {
      const url = await call('editor_picture_data', { path })
      this.pictures = { ...this.pictures, [path]: pictureOf(path, url) }
      this.write(slot, path, id)
    } catch (failure) {
      floating.complain(refusal(failure).message)
    }
  }

  make = async () => {
    this.busy = true
    try {
      const { template, own: values, kit, ratio } = this
      const { id, said, faults } = await makeFilm(template, { values, kit: kit && readKit(kit), ratio, ...this.sounds })
      keepWritten(place(template.id), null) // the film has them
      router.go(`/editor?project=${id}`)
      if (faults.length) said.push(`소리 ${faults.length}개는 넣지 못했습니다`)
      if (said.length) floating.say(said.join('. '))
    } catch (failure) {
      floating.complain(refusal(failure).message)
    }
    this.busy = false
  }
}
export const desk = new Desk()

async function dataOf(address: string): Promise<string> {
  const blob = await (await fetch(address)).blob()
  return new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(reader.result as string)
    reader.onerror = fail
    reader.readAsDataURL(blob)
  })
}
