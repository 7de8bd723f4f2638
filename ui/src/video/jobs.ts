// Prepares the library's videos for people: their kinds, current work, and search.
import type { VideoJobEntry } from '../native/commands'

export const domains = {
  fashion: '패션',
  food: '요리',
  tech: 'IT',
  skill: '코딩·스킬',
  motion: '쇼츠·모션',
  cine: '영상분석',
  other: '기타',
}
// If the kind couldn't be determined, it stays "auto".
export const allDomains = { ...domains, auto: '자동' }
export type Domain = keyof typeof allDomains
export const domainName = (domain: string) => allDomains[domain as Domain] ?? '기타'

// The event "video-progress".
export interface Progress {
  job: string
  kind: 'analyze' | 'enrich'
  step: string
  label: string
  ratio: number | null
  done: boolean
  error: string | null
}
// A download consists of the picture and then the sound, and the progress of each starts from 0.
export const furthest = (before: Progress | undefined, now: Progress): Progress =>
  before?.step === now.step && before.ratio !== null && now.ratio !== null && before.ratio > now.ratio
    ? { ...now, ratio: before.ratio }
    : now

export const phases = ['영상 받기', '소리와 그림 나누기', '말 받아 적기', '고치기', '정리'] as const
const phaseOfStep: Record<string, number> = { queued: -1, download: 0, split: 1, frames: 1, transcribe: 2, correct: 3 }
// A step and its progress, which is null if it can't be measured. Steps after speech and pictures were analysed count
// as the last phase.
export interface Work {
  phase: number // -1: waiting
  ratio: number | null
  label: string
}
export function workOn(job: VideoJobEntry, progress?: Progress): Work | null {
  if (!job.done) {
    const { step, label, ratio } = progress ?? { ...job, ratio: null }
    return { phase: phaseOfStep[step] ?? 4, ratio, label }
  }
  // The knowledge can be read already, but is still being cleaned up.
  if (progress?.step === 'finish') return { phase: 4, ratio: null, label: progress.label }
  if (job.enrich_state === 'queued') return { phase: -1, ratio: null, label: job.enrich_label }
  if (job.enrich_state !== 'running') return null
  return { phase: 4, ratio: progress?.ratio ?? null, label: progress?.label ?? job.enrich_label }
}
// Some labels contain their own progress, such as "(3/9)".
export const workText = ({ label, ratio }: Work) =>
  ratio && !/\d\/\d/.test(label) ? `${label} ${Math.floor(ratio * 100)}%` : label
export const isLearned = (job: VideoJobEntry) => job.done && job.error === null
// Nothing was learned from the video, or not everything. Learning again may help.
export const isIncomplete = (job: VideoJobEntry) =>
  isLearned(job) && (job.enrich_state === 'error' || (job.enrich_state === 'done' && job.lacks_steps))
export const hasFailed = (job: VideoJobEntry) => job.done && job.error !== null && !job.replaced

// Comments are only read from this site.
export const hasViewers = (address: string) => /^https?:\/\/([\w-]+\.)*(youtube\.com|youtu\.be)\//i.test(address)

// Until the title is known, it is the address or the path.
export const titleOf = ({ title, source }: Pick<VideoJobEntry, 'title' | 'source'>) => {
  if (title && title !== source) return title
  return source.startsWith('/')
    ? source.slice(source.lastIndexOf('/') + 1)
    : source.replace(/^https?:\/\/(www\.)?/i, '')
}

// ---- Text that is typed or pasted to add videos: addresses with tags, and file paths, which may contain blanks

export function readSources(text: string): { sources: string[]; tags: string[] } {
  const sources: string[] = []
  const tags: string[] = []
  for (const part of text.split(/\n|\s+(?=https?:\/\/|\/)/i)) {
    const trimmed = part.trim()
    if (!trimmed) continue
    if (trimmed.startsWith('/')) {
      sources.push(trimmed)
      continue
    }
    for (const word of trimmed.split(/[\s,]+/)) {
      if (word.startsWith('#')) tags.push(word)
      else if (word) sources.push(addressOf(word))
    }
  }
  return { sources: [...new Set(sources)], tags }
}
// In the form that browsers use.
const addressOf = (word: string) =>
  /^https?:\/\//i.test(word)
    ? word.replace(/^https?/i, scheme => scheme.toLowerCase())
    : /^[\w-]+(\.[\w-]+)+\//.test(word)
      ? `https://${word}`
      : word

// ---- Search and filters

export const orders = { newest: '최근 순', title: '이름 순', cost: '비용 순' }
export type Order = keyof typeof orders

const compare: Record<Order, (a: VideoJobEntry, b: VideoJobEntry) => number> = {
  newest: (a, b) => b.created_at - a.created_at,
  title: (a, b) => letters.compare(titleOf(a), titleOf(b)),
  cost: (a, b) => b.cost - a.cost,
}
const letters = new Intl.Collator('ko', { numeric: true })

// File names from other systems may have their syllables split into letters.
const textOf = (job: VideoJobEntry) =>
  [titleOf(job), job.neutral_title, job.channel, job.category, domainName(job.domain), ...job.user_tags]
    .join('\n')
    .normalize('NFC')
    .toLowerCase()
export function find(jobs: VideoJobEntry[], words: string, order?: Order): VideoJobEntry[] {
  const wanted = words.normalize('NFC').toLowerCase().split(/\s+/).filter(Boolean)
  const found = wanted.length
    ? jobs.filter(job => {
        const text = textOf(job)
        return wanted.every(word => text.includes(word.replace(/^#(?=.)/, '')))
      })
    : [...jobs]
  return order ? found.sort(compare[order]) : found
}

// ---- Numbers

export const clock = (time: number) => {
  const seconds = Math.max(0, time) // agents may answer anything
  const [hours, minutes, rest] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, Math.floor(seconds) % 60]
  const end = `${rest}`.padStart(2, '0')
  return hours ? `${hours}:${`${minutes}`.padStart(2, '0')}:${end}` : `${minutes}:${end}`
}
export const dollars = (cost: number) => `$${cost.toFixed(2)}`
