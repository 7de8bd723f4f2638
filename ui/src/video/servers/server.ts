// A knowledge server as its service stores it, and the videos that belong to it.
import type { VideoJobEntry } from '../../native/commands'

export interface Server {
  slug: string // the name in its address
  public_id: string
  name: string
  description: string
  rule: Rule
  videos: string[] // always included
  exclude: string[] // never included
  prompt: string // its manner of speaking
  card: unknown
  visibility: 'private' | 'public'
  price_mode: string
  price_krw: number
  hide_names: string[]
  exclude_ads: boolean
}
export interface Rule {
  domains: string[]
  categories: string[]
  channels: string[] // by their keys, which don't reveal the names
}

// Where a server's unsaved settings are kept. A new one has no name in an address yet.
export const unsaved = (slug: string) => `server ${slug}`

// Data from other programs may contain anything.
export const objectsIn = <T extends object>(value: unknown): Partial<T>[] =>
  Array.isArray(value) ? value.filter(each => typeof each === 'object' && each !== null) : []
const texts = (value: unknown) => (Array.isArray(value) ? value.filter(each => typeof each === 'string') : [])
const text = (value: unknown) => (typeof value === 'string' ? value : '')
// Missing members get their defaults, and unknown ones are kept.
export const readServer = (from: Partial<Server>): Server => ({
  card: null,
  price_mode: 'free',
  price_krw: 0,
  ...from,
  ...{ slug: text(from.slug), public_id: text(from.public_id), name: text(from.name) },
  ...{ description: text(from.description), prompt: text(from.prompt) },
  ...{ videos: texts(from.videos), exclude: texts(from.exclude), hide_names: texts(from.hide_names) },
  rule: {
    domains: texts(from.rule?.domains),
    categories: texts(from.rule?.categories),
    channels: texts(from.rule?.channels),
  },
  visibility: from.visibility === 'public' ? 'public' : 'private',
  exclude_ads: from.exclude_ads !== false,
})
// The service assigns the ID, and the name is part of the address.
export const definitionOf = ({ slug: _, public_id: __, ...definition }: Server) => definition

export function selects({ exclude, videos, rule, exclude_ads }: Server, job: VideoJobEntry): boolean {
  if (exclude.includes(job.id)) return false
  if (videos.includes(job.id)) return true
  const { domains, categories, channels } = rule
  if (!domains.length && !categories.length && !channels.length) return false
  const within = (each: string) => job.category === each || job.category.startsWith(`${each} ›`)
  return (
    (!domains.length || domains.includes(job.domain)) &&
    (!categories.length || categories.some(within)) &&
    (!channels.length || channels.includes(job.channel_key)) &&
    !(exclude_ads && job.ad === 1)
  )
}
// Knowledge can only come from videos that can be searched.
export const isSearchable = (job: VideoJobEntry) =>
  job.enrich_state === 'done' && (job.vector_count > 0 || job.local_at > 0)

export const slugFault = (slug: string) =>
  /^[a-z\d][a-z\d-]{1,39}$/.test(slug) ? '' : '주소 이름은 영어 소문자 · 숫자 · - 로 2~40자예요'
