// Knowledge servers: the user's own with their notes, and those of others. Building continues if the page is closed.
import { SvelteMap } from 'svelte/reactivity'
import { backEnd } from '../../kit/backend.svelte'
import { floating } from '../../kit/floating/floating.svelte'
import { quoted } from '../../kit/korean'
import { refusal } from '../../native/errors'
import { call, on } from '../../native/native'
import { library } from '../library.svelte'
import { definitionOf, isSearchable, objectsIn, readServer, selects, slugFault, type Server } from './server'
import { complain } from '../faults'

export interface Offer {
  public_id: string
  name: string
  description: string
}
export interface Note {
  title: string
  about: string
}
interface Step {
  label: string
  ratio: number | null // how much of it is done, if that is known
}
const text = (value: unknown) => (typeof value === 'string' ? value : '')
const offersIn = (answer: unknown): Offer[] =>
  objectsIn<Offer>((answer as { items?: unknown } | null)?.items).flatMap(({ public_id, name, description }) =>
    public_id
      ? { public_id: text(public_id), name: text(name) || text(public_id), description: text(description) }
      : [],
  )

class Servers {
  mine = $state.raw<Server[] | null>(null)
  installed = $state.raw<Offer[]>([])
  offers = $state.raw<Offer[] | null>(null)
  fault = $state('')
  notes = new SvelteMap<string, Note[]>() // a server's notes, by the name in its address
  building = new SvelteMap<string, Step>() // the current step, by the name in the server's address

  // Servers that can answer questions.
  asked = $derived(
    backEnd.user === null
      ? []
      : [
          ...(this.mine ?? []).map(({ slug, public_id, name }) => ({ id: public_id || slug, name: name || slug })),
          ...this.installed
            .filter(({ public_id }) => !this.mine?.some(server => server.public_id === public_id))
            .map(({ public_id, name }) => ({ id: public_id, name })),
        ],
  )
  videosOf = (server: Server) => library.learned.filter(job => isSearchable(job) && selects(server, job))
  isInstalled = (id: string) => this.installed.some(({ public_id }) => public_id === id)

  read = async () => {
    this.fault = ''
    const store = (which: string) => call('video_mcp_store', { which }).then(offersIn)
    const [mine, installed, offers] = await Promise.allSettled([
      call('video_mcp_list').then(answer => objectsIn<Server>((answer as { servers?: unknown } | null)?.servers)),
      store('installed'),
      store('all'),
    ])
    if (mine.status === 'fulfilled') this.mine = mine.value.map(readServer).filter(({ slug }) => !slugFault(slug))
    else this.fault = refusal(mine.reason).message
    // If the service has no store, the user's own servers are still available.
    if (installed.status === 'fulfilled') this.installed = installed.value
    if (offers.status === 'fulfilled') this.offers = offers.value
  }
  readNotes = (slug: string) =>
    call('video_mcp_knowledge', { slug, start: false }).then(
      found => {
        const notes = objectsIn<Note & { kind: string }>((found as { notes?: unknown } | null)?.notes)
        const known = notes.filter(({ kind }) => kind === 'note')
        this.notes.set(
          slug,
          known.map(({ title, about }) => ({ title: text(title), about: text(about) })),
        )
      },
      () => {}, // none was built yet
    )

  // Returns an error, or an empty text.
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
    this.building.set(slug, { label: '준비하는 중', ratio: null })
    const off = on('mcp-knowledge', ({ slug: built, ...step }: Step & { slug: string }) => {
      if (built === slug && step.label) this.building.set(slug, step)
    })
    await this.#try(async () => {
      await call('video_mcp_knowledge_build', { slug })
      floating.say(`${quoted(server.name || slug)} 만들었습니다`)
    })
    off()
    await this.readNotes(slug)
    this.building.delete(slug)
  }
  #try = (work: () => Promise<void>) => work().catch(complain)
}
export const servers = new Servers()
