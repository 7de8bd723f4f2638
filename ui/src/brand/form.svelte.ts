// Holds the kits while they are being edited. Unsaved changes are kept even while another page is open.
import { refusal } from '../native/errors'
import { shell } from '../native/native'
import { floating } from '../kit/floating/floating.svelte'
import { quoted } from '../kit/korean'
import { keepWritten, readWritten } from '../kit/prefs.svelte'
import { newKit, type Kit } from './kit'
import { kits } from './kits.svelte'

const fresh = '' // the ID of a kit that isn't stored yet

class Form {
  #chosen = $state<string | null>(null) // null: nothing chosen yet
  #drafts = $state.raw<ReadonlyMap<string, Kit>>(new Map(readWritten<[string, Kit][]>('brands')))
  fault = $state('') // why saving failed
  busy = $state(false)

  readonly id = $derived(this.#known(this.#chosen) ? this.#chosen! : (kits.list[0]?.id ?? fresh))
  readonly stored = $derived(kits.list.find(({ id }) => id === this.id))
  readonly kit = $derived(this.#drafts.get(this.id) ?? this.stored ?? newKit())
  readonly dirty = $derived(this.#drafts.has(this.id))
  isDirty = (id: string) => this.#drafts.has(id)
  shown = (kit: Kit) => this.#drafts.get(kit.id!) ?? kit

  #known(id: string | null) {
    return id === fresh || kits.list.some(kit => kit.id === id)
  }
  choose(id: string = fresh) {
    this.#chosen = id
    this.fault = ''
  }
  set(change: Partial<Kit>) {
    this.fault = ''
    this.#keep(new Map(this.#drafts).set(this.id, { ...this.kit, ...change }))
  }
  #drop(id: string) {
    const drafts = new Map(this.#drafts)
    drafts.delete(id)
    this.#keep(drafts)
  }
  #keep(drafts: ReadonlyMap<string, Kit>) {
    this.#drafts = drafts
    keepWritten('brands', drafts.size ? [...drafts] : null)
  }

  async #try(does: () => Promise<void>) {
    if (this.busy) return
    this.busy = true
    try {
      await does()
    } catch (failure) {
      this.fault = refusal(failure).message
    } finally {
      this.busy = false
    }
  }
  save = () =>
    this.#try(async () => {
      const { id, kit } = this
      const saved = await kits.save(kit)
      if (this.#drafts.get(id) === kit) this.#drop(id)
      if (this.id === id) this.#chosen = saved.id!
    })
  // Removes the kit without asking, because that can be undone.
  remove = () =>
    this.#try(async () => {
      const { id, stored } = this
      if (!stored) return this.#drop(id)
      await kits.remove(id)
      this.#drop(id)
      this.#chosen = null
      const back = async () => {
        await kits.save(stored)
        if (stored.main) await kits.use(id)
        this.choose(id)
      }
      floating.say(`${quoted(stored.name)} 지웠습니다`, { name: '되돌리기', run: () => void this.#try(back) })
    })
  use = () => this.#try(async () => void (await kits.use(this.id)))
  // Asks for the file, unless one was dropped.
  pickLogo = (dropped?: string[]) =>
    this.#try(async () => {
      const filters = [{ name: '로고', extensions: ['png', 'svg', 'jpg', 'jpeg', 'webp'] }]
      const [path] = dropped ?? (await shell<string[]>('open_files', { title: '로고 고르기', many: false, filters }))
      if (path) this.set({ logo: await kits.keepLogo(path), logo_missing: false })
    })
}
export const form = new Form()
