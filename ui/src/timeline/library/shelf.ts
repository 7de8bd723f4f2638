// Sorts the modules in the library: favourites first, then by topic.
import type { TimelineModule } from '../scene/modules'

export interface Shelf {
  title: string
  modules: TimelineModule[]
  counted: boolean
}

// Built-in modules are sorted by their tags. The first topic that matches counts.
const topics: [title: string, tags: string[]][] = [
  ['기본', ['기본']],
  ['카메라', ['카메라']],
  ['앱과 화면', ['화면', '앱']],
  ['수와 그래프', ['수', '그래프', '눈금']],
  ['지도와 길', ['지도']],
  ['글', ['글', '말', '사람', '때']],
]
const others = '물건과 그림'
const own = '내 모듈'
const shown = [own, '기본', '글', '수와 그래프', '앱과 화면', '지도와 길', others, '카메라']

const topicOf = ({ is_builtin, tags = [] }: TimelineModule) =>
  is_builtin ? (topics.find(([, wanted]) => wanted.some(tag => tags.includes(tag)))?.[0] ?? others) : own
export const topicsOf = (modules: readonly TimelineModule[]) => {
  const there = new Set(modules.map(topicOf))
  return shown.filter(topic => there.has(topic))
}
const most = 6 // recent modules

const plain = (text: string) => text.normalize('NFC').toLowerCase()
export function fitting(words: string): (...texts: (string | undefined)[]) => boolean {
  const wanted = plain(words).split(/\s+/).filter(Boolean)
  return (...texts) => {
    const text = plain(texts.filter(Boolean).join(' '))
    return wanted.every(word => text.includes(word))
  }
}

export interface ShelfWish {
  words: string
  topic: string // "" stands for all
  liked: readonly string[]
  recent: readonly string[]
}
export function shelvesOf(all: readonly TimelineModule[], { words, topic, liked, recent }: ShelfWish): Shelf[] {
  const fits = fitting(words)
  const modules = all.filter(
    module =>
      (!topic || topicOf(module) === topic) &&
      fits(module.title, module.description, module.visual_trigger, module.id, ...(module.tags ?? [])),
  )
  if (words.trim()) {
    // Modules of that name come before those that only mention it.
    const isNamed = fitting(words)
    const rank = ({ title }: TimelineModule) => (plain(title) === plain(words.trim()) ? 0 : isNamed(title) ? 1 : 2)
    const found = [...modules].sort((a, b) => rank(a) - rank(b))
    return found.length ? [{ title: '찾은 모듈', modules: found, counted: true }] : []
  }
  const byId = new Map(modules.map(module => [module.id, module]))
  const some = (ids: readonly string[]) => ids.flatMap(id => byId.get(id) ?? [])
  return [
    { title: '즐겨찾기', modules: some(liked), counted: true },
    { title: '최근', modules: some(recent.filter(id => !liked.includes(id))).slice(0, most), counted: false },
    ...shown.map(title => ({ title, modules: modules.filter(module => topicOf(module) === title), counted: true })),
  ].filter(({ modules }) => modules.length)
}

// Returns the few modules that are shown among other things: favourites, then recent ones, then the others in order.
export function first(all: readonly TimelineModule[], { liked, recent }: Pick<ShelfWish, 'liked' | 'recent'>) {
  const ranks = [...liked, ...recent]
  const rank = ({ id }: TimelineModule) => (ranks.includes(id) ? ranks.indexOf(id) : ranks.length)
  return [...all].sort((a, b) => rank(a) - rank(b))
}
