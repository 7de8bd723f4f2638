// Knowledge servers: one's own with what they know, and those of others. Building goes on when the page is left.
import { SvelteMap } from 'svelte/reactivity'
import { floating } from '../../kit/floating.svelte'
import { quoted } from '../../kit/korean'
import { refusal } from '../../native/errors'
import { call, on } from '../../native/native'
import { library } from '../library.svelte'
import { definitionOf, isSearchable, readServer, selects, type Server } from './server'

export interface Offer {
  public_id: string
  name: string
  description?: string
}
interface Knowledge {
  state?: string
  notes?: { kind?: string; title?: string; about?: string }[]
}

class Servers {
  mine = $state.raw<Server[] | null>(null)
  installed = $state.raw<Offer[]>([])
  offers = $state.raw<Offer[] | null>(null)
  fault = $state('')
  knowledge = new SvelteMap<string, Knowledge>()
  building = new SvelteMap<string, string>() // what is being done, by address name

  // Whom one can ask.
  asked = $derived([
    ...(this.mine ?? []).map(({ slug, public_id, name }) => ({ id: public_id || slug, name: name || slug })),
    ...this.installed
      .filter(({ public_id }) => !this.mine?.some(server => server.public_id === public_id))
      .map(({ public_id, name }) => ({ id: public_id, name })),
  ])
  videosOf = (server: Server) => library.learned.filter(job => isSearchable(job) && selects(server, job))
  isInstalled = (id: string) => this.installed.some(({ public_id }) => public_id === id)

  read = async () => {
    this.fault = ''
    const store = (which: string) =>
      call('video_mcp_store', { which }).then(answer => (answer as { items?: Offer[] } | null)?.items ?? [])
    const [mine, installed, offers] = await Promise.allSettled([
      call('video_mcp_list').then(answer => (answer as { servers?: Partial<Server>[] } | null)?.servers ?? []),
      store('installed'),
      store('all'),
    ])
    if (mine.status === 'fulfilled') this.mine = mine.value.map(readServer)
    else this.fault = refusal(mine.reason).message
    // A service without a store still keeps one's own.
    if (installed.status === 'fulfilled') this.installed = installed.value
    if (offers.status === 'fulfilled') this.offers = offers.value
  }
  readKnowledge = (slug: string) =>
    call('video_mcp_knowledge', { slug, start: false }).then(
      found => void this.knowledge.set(slug, (found ?? {}) as Knowledge),
      () => {}, // none was built
    )

  // Answers what is wrong.
  async save(server: Server): Promise<string> {
    try {
      await call('video_mcp_save', { slug: server.slug, body: definitionOf(server) })
      await this.read()
      return ''
    } catch (failure) {
      return refusal(failure).message
    }
  }
  remove = (server: Server) =>
    this.#try(async () => {
      await call('video_mcp_delete', { slug: server.slug })
      await this.read()
      floating.say(`${quoted(server.name || server.slug)} 지웠습니다`)
    })
  install = (offer: Offer, install: boolean) =>
    this.#try(async () => {
      await call('video_mcp_install', { id: offer.public_id, install })
      await this.read()
    })
  async build(server: Server) {
    const { slug } = server
    if (this.building.has(slug)) return
    this.building.set(slug, '준비하는 중')
    const off = on('mcp-knowledge', (progress: { slug: string; label: string }) => {
      if (progress.slug === slug && progress.label) this.building.set(slug, progress.label)
    })
    await this.#try(async () => {
      await call('video_mcp_knowledge_build', { slug })
      floating.say(`${quoted(server.name || slug)} 만들었습니다`)
    })
    off()
    await this.readKnowledge(slug)
    this.building.delete(slug)
  }
  #try = (work: () => Promise<void>) => work().catch(failure => floating.complain(refusal(failure).message))
}
export const servers = new Servers()

// "노트 12개 가운데 6개 씀"
export function partOf(label: string): number | null {
  const [, all, done] = /(\d+)개 가운데 (\d+)개/.exec(label) ?? []
  return all ? Number(done) / Number(all) : null
}
