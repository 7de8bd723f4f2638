// The stored kits, with the main one first.
import { call } from '../native/native'
import { readKit, type Kit } from './kit'

class Kits {
  list = $state.raw<readonly Kit[]>([])
  read = $state(false) // whether the list has been loaded
  urls = $state.raw<ReadonlyMap<string, string>>(new Map()) // URLs of logos by path

  #take(stored: unknown[]) {
    this.list = stored.map(readKit)
    this.read = true
    for (const { logo, logo_missing } of this.list) if (logo && !logo_missing) void this.#show(logo)
    return this.list
  }
  async #show(path: string) {
    if (this.urls.has(path)) return
    const found = await call('brand_logo', { path, copy: false }).catch(() => null)
    if (found) this.urls = new Map(this.urls).set(path, found.url)
  }

  load = async () => this.#take(await call('brand_list'))
  // Returns the kit as it was stored. A new kit is recognised as the only one that wasn't in the list before.
  async save(kit: Kit): Promise<Kit> {
    const known = new Set((this.read ? this.list : await this.load()).map(({ id }) => id))
    const list = this.#take(await call('brand_save', { brand: kit }))
    return list.find(({ id }) => (kit.id ? id === kit.id : !known.has(id))) ?? list[0]!
  }
  use = async (id: string) => this.#take(await call('brand_use', { id }))
  remove = async (id: string) => this.#take(await call('brand_remove', { id }))

  // Copies the picture, so that it remains available if the file is deleted.
  async keepLogo(path: string): Promise<string> {
    const kept = await call('brand_logo', { path, copy: true })
    this.urls = new Map(this.urls).set(kept.path, kept.url)
    return kept.path
  }
}
export const kits = new Kits()

// Finds a kit by ID or name, or the main one if neither is given.
export function kitNamed(list: readonly Kit[], wanted?: string): Kit | undefined {
  const name = wanted?.trim()
  if (!name) return list.find(({ main }) => main) ?? list[0]
  return list.find(({ id }) => id === name) ?? list.find(kit => kit.name.trim() === name)
}
