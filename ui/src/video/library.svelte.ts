// The library of videos, shared by its pages. Events change a row immediately, and the list is read again after each
// finished task.
import { SvelteMap, SvelteSet } from 'svelte/reactivity'
import { extensionsOf } from '../kit/files'
import { floating } from '../kit/floating/floating.svelte'
import { Pref } from '../kit/prefs.svelte'
import { router } from '../kit/router.svelte'
import type { VideoJobEntry } from '../native/commands'
import { refusal } from '../native/errors'
import { call, on, shell } from '../native/native'
import { pictureAddress } from '../native/pictures'
import { channels } from './channels/channels.svelte'
import {
  furthest,
  hasFailed,
  isIncomplete,
  isLearned,
  readSources,
  workOn,
  type Domain,
  type Order,
  type Progress,
} from './jobs'
import { complain } from './faults'

const between = 500 // ms between two updates of the list

class Library {
  jobs = $state.raw<VideoJobEntry[] | null>(null)
  fault = $state('')
  progress = new SvelteMap<string, Progress>()
  // videos whose pictures are being analysed more closely, which isn't part of their jobs
  looking = new SvelteSet<string>()
  asking = new SvelteSet<string>() // videos whose comments are being fetched
  over = $state(false) // files are being dragged over the window
  words = $state('')
  only = $state<Domain | 'incomplete' | 'failed' | 'waiting' | ''>('')
  category = $state('') // within a kind
  order = new Pref<Order>('video-order', 'newest')
  rows = new Pref('video-rows', false) // instead of cards
  last = $state('') // the last open video, to which the list returns
  place = { top: 0 } // the scroll position

  adding = $state({ text: '', domain: 'auto', fault: '', busy: false })

  learned = $derived((this.jobs ?? []).filter(isLearned))
  incomplete = $derived((this.jobs ?? []).filter(isIncomplete))
  failed = $derived((this.jobs ?? []).filter(hasFailed))
  worked = $derived((this.jobs ?? []).filter(job => this.work(job)))

  job = (id: string) => this.jobs?.find(job => job.id === id)
  work = (job: VideoJobEntry) => workOn(job, this.progress.get(job.id))
  thumb = ({ thumb }: VideoJobEntry) => (thumb.startsWith('/') ? pictureAddress(thumb) : thumb)
  // The video's first still, used if the site's own picture isn't available.
  #stills = new Map<string, Promise<string>>()
  still(id: string): Promise<string> {
    const read = (result: unknown) => {
      const { frames_dir, frame_count } = result as { frames_dir: string; frame_count: number }
      return frame_count ? pictureAddress(`${frames_dir}/000001.jpg`) : ''
    }
    const found =
      this.#stills.get(id) ??
      call('video_result', { id })
        .then(read)
        .catch(() => '')
    this.#stills.set(id, found)
    // There may be one later.
    found.then(address => address || this.#stills.delete(id))
    return found
  }
  #from = '/video'
  // May also select one of its products.
  open = (id: string, product?: string) => {
    if (!router.query.has('open')) this.#from = router.address.pathname + router.address.search
    router.go(`/video?open=${id}${product ? `&product=${product}` : ''}`)
  }
  close = () => router.go(this.#from)

  #reading: Promise<void> | null = null
  #next = 0
  read = (): Promise<void> => {
    this.#next = Date.now() + between
    const reading = call('video_jobs').then(
      jobs => {
        if (this.#reading !== reading) return // a newer list is being loaded
        this.jobs = jobs
        this.fault = ''
      },
      failure => {
        this.fault = refusal(failure).message
      },
    )
    return (this.#reading = reading)
  }
  #timer = 0
  #readSoon() {
    this.#timer ||= window.setTimeout(
      () => {
        this.#timer = 0
        this.read()
      },
      Math.max(0, this.#next - Date.now()),
    )
  }

  #heard = (event: Progress) => {
    const [job, before] = [this.job(event.job), this.progress.get(event.job)]
    if (event.done) this.progress.delete(event.job)
    else this.progress.set(event.job, furthest(before, event))
    if (!this.#shown) return
    // Tasks can also be started elsewhere.
    const first = !before && !(job && workOn(job))
    // The first stills provide its picture, and its knowledge can be read before the clean-up ends.
    const brings = before && before.step !== event.step && (!job?.thumb || event.step === 'finish')
    if (event.done || first || brings) this.#readSoon()
  }
  #listens = false
  #shown = false
  follow(): () => void {
    // Continues to listen when the page is closed, because only events tell that a video is still being cleaned up.
    if (!this.#listens) on('video-progress', this.#heard)
    this.#listens = this.#shown = true
    this.read()
    const off = on('app://files', ({ kind, paths }: { kind: 'move' | 'leave' | 'drop'; paths: string[] }) => {
      this.over = kind === 'move'
      if (kind === 'drop') this.bring(paths)
    })
    return () => {
      this.#shown = false
      off()
    }
  }

  // ---- Adding videos

  // Refused texts stay in the field.
  async add() {
    const { text, domain } = this.adding
    const { sources, tags } = readSources(text)
    if (!sources.length || this.adding.busy) return
    this.adding.busy = true
    // A channel opens its list of videos.
    const channel = sources.length === 1 && (await call('video_is_channel', { input: sources[0]! }).catch(() => false))
    if (!channel) this.adding.fault = await this.analyze(sources, domain, tags)
    this.adding.busy = false
    if (!this.adding.fault && this.adding.text === text) this.adding.text = ''
    if (channel) {
      router.go('/video?channels')
      channels.fetch(sources[0]!)
    }
  }
  // Asks for files, unless some were dropped.
  async bring(dropped?: string[]) {
    const filters = [{ name: '영상', extensions: extensionsOf('video') }]
    const asked = async () => dropped ?? shell<string[]>('open_files', { title: '영상 고르기', many: true, filters })
    const paths = await asked().catch(failure => void complain(failure))
    if (!paths?.length) return
    const fault = await this.analyze(paths, this.adding.domain, [])
    const text = paths.join(' ')
    if (fault) this.adding.text = text
    else if (this.adding.text === text) this.adding.text = '' // they had been refused before
    // There is no such field while a video is open.
    if (fault && router.query.size) complain(fault)
    else this.adding.fault = fault
  }
  // Returns an error, or an empty text.
  async analyze(sources: string[], domain: string, tags: string[]): Promise<string> {
    try {
      for (const input of sources.filter(source => !source.startsWith('/'))) {
        if (await call('video_is_channel', { input })) return `채널은 하나씩 넣어 주세요: ${input}`
      }
      const known = new Set(this.jobs?.map(job => job.id))
      const ids = await call('video_analyze_many', { sources, domain, tags })
      await this.read()
      const there = ids.filter(id => known.has(id))
      const show = (id: string) => ({ name: '보기', run: () => this.open(id) })
      if (there.length)
        floating.say(
          there.length > 1 ? `${there.length}편은 이미 있는 영상입니다` : '이미 있는 영상입니다',
          show(there[0]!),
        )
      else if (router.query.size) floating.say('영상을 읽기 시작했습니다', show(ids[0]!))
      return ''
    } catch (failure) {
      return refusal(failure).message
    }
  }

  // Starts again from the beginning, with the same settings. A video that can't be added doesn't stop the others.
  async again(jobs: VideoJobEntry[]) {
    const groups = new Map<string, VideoJobEntry[]>()
    for (const job of jobs.toSorted((a, b) => a.created_at - b.created_at)) {
      const key = JSON.stringify([job.domain, job.user_tags])
      groups.set(key, [...(groups.get(key) ?? []), job])
    }
    const faults = new Set<string>()
    const start = async (group: VideoJobEntry[]): Promise<string[]> => {
      const { domain, user_tags: tags } = group[0]!
      try {
        return await call('video_analyze_many', { sources: group.map(job => job.source), domain, tags })
      } catch (failure) {
        if (group.length === 1) faults.add(refusal(failure).message)
        else for (const job of group) await start([job])
        return []
      }
    }
    let ids: string[] = []
    for (const group of groups.values()) ids = await start(group)
    await this.read()
    for (const fault of [...faults].slice(0, 3)) complain(fault)
    // shows the new job instead of the old one
    if (ids[0] && router.query.get('open') === jobs[0]?.id) this.open(ids[0])
  }
  putAway = (jobs: VideoJobEntry[]) =>
    call('video_put_away', { ids: jobs.map(({ id }) => id) }).then(this.read, complain)
  async look(id: string, fps: number, startSec: number | null, endSec: number | null) {
    this.looking.add(id)
    const asked = call('video_analyze_frames', { id, fps, startSec, endSec })
    await asked.catch(complain)
    this.looking.delete(id)
  }
  // Processes the knowledge again, but keeps the recognised speech. Without IDs, does so for all incomplete videos.
  async relearn(ids = this.incomplete.map(({ id }) => id)) {
    const refused = await call('video_enrich', { ids }).then(
      () => '',
      failure => refusal(failure).message,
    )
    await this.read()
    if (refused) complain(refused)
    // The program ignores videos that it is still working on.
    else if (ids.every(id => this.job(id)?.enrich_state === 'done'))
      floating.say('아직 작업 중인 영상입니다. 끝난 뒤에 다시 정리하세요')
  }
}
export const library = new Library()
