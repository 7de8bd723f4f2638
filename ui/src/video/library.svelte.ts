// The library of videos as its page sees it. Events change a row at once; the list is read again when a work has ended.
import { SvelteMap, SvelteSet } from 'svelte/reactivity'
import { floating } from '../kit/floating/floating.svelte'
import { Pref } from '../kit/prefs.svelte'
import { router } from '../kit/router.svelte'
import type { VideoJobEntry } from '../native/commands'
import { refusal } from '../native/errors'
import { call, on, shell } from '../native/native'
import { pictureAddress } from '../native/pictures'
import { channels } from './channels/channels.svelte'
import { furthest, hasFailed, isLearned, readSources, workOn, type Domain, type Order, type Progress } from './jobs'
import { complain } from './faults'

const extensions = 'mp4 mov mkv webm m4v avi'.split(' ')
const between = 500 // ms from one reading of the list to the next

class Library {
  jobs = $state.raw<VideoJobEntry[] | null>(null)
  fault = $state('')
  progress = new SvelteMap<string, Progress>()
  looking = new SvelteSet<string>() // videos whose frames are looked at more closely, which their jobs don't tell
  asking = new SvelteSet<string>() // videos whose comments are being fetched
  over = $state(false) // files are held over the window
  words = $state('')
  only = $state<Domain | 'failed' | 'waiting' | ''>('')
  category = $state('') // within a kind
  order = new Pref<Order>('video-order', 'newest')
  rows = new Pref('video-rows', false) // in place of cards
  last = $state('') // the video that was open: the list returns to it,
  place = { top: 0 } // scrolled as it was

  adding = $state({ text: '', domain: 'auto', fault: '', busy: false })

  learned = $derived((this.jobs ?? []).filter(isLearned))
  failed = $derived((this.jobs ?? []).filter(hasFailed))
  worked = $derived((this.jobs ?? []).filter(job => this.work(job)))

  job = (id: string) => this.jobs?.find(job => job.id === id)
  work = (job: VideoJobEntry) => workOn(job, this.progress.get(job.id))
  thumb = ({ thumb }: VideoJobEntry) => (thumb.startsWith('/') ? pictureAddress(thumb) : thumb)
  // Its first still, for when the site with its picture can't be reached.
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
    // It may have one later.
    found.then(address => address || this.#stills.delete(id))
    return found
  }
  #from = '/video'
  // Perhaps at one of its products.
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
        if (this.#reading !== reading) return // a later one is on its way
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
    // Others start works too.
    const first = !before && !(job && workOn(job))
    // Its picture comes with the first stills, and what it teaches before all is polished.
    const brings = before && before.step !== event.step && (!job?.thumb || event.step === 'finish')
    if (event.done || first || brings) this.#readSoon()
  }
  #listens = false
  #shown = false
  follow(): () => void {
    // It goes on listening once the page is left: only events tell that a video is still being polished.
    if (!this.#listens) on('video-progress', this.#heard)
    this.#listens = this.#shown = true
    this.read()
    const off = on('app://files', ({ kind }: { kind: 'move' | 'leave' | 'drop' }) => {
      this.over = kind === 'move'
      if (kind === 'drop') this.bring()
    })
    return () => {
      this.#shown = false
      off()
    }
  }

  // ---- What comes in

  // What is refused stays in its field.
  async add() {
    const { text, domain } = this.adding
    const { sources, tags } = readSources(text)
    if (!sources.length || this.adding.busy) return
    this.adding.busy = true
    // A channel brings a list to choose from.
    const channel = sources.length === 1 && (await call('video_is_channel', { input: sources[0]! }).catch(() => false))
    if (!channel) this.adding.fault = await this.analyze(sources, domain, tags)
    this.adding.busy = false
    if (!this.adding.fault && this.adding.text === text) this.adding.text = ''
    if (channel) {
      router.go('/video?channels')
      channels.fetch(sources[0]!)
    }
  }
  // After files were dropped, the program answers with them instead of asking.
  async bring() {
    const filters = [{ name: '영상', extensions }]
    const asked = shell<string[]>('open_files', { title: '영상 고르기', many: true, filters })
    const paths = await asked.catch(failure => void complain(failure))
    if (!paths?.length) return
    const fault = await this.analyze(paths, this.adding.domain, [])
    if (fault) this.adding.text = paths.join(' ')
    // Beside an open video there is no field.
    if (fault && router.query.size) complain(fault)
    else this.adding.fault = fault
  }
  // Answers what is wrong.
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

  // Once more from the beginning, as they were added. One that can't be added doesn't keep the others from it.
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
    if (ids[0] && router.query.get('open') === jobs[0]?.id) this.open(ids[0]) // the new one takes its place
  }
  putAway = (jobs: VideoJobEntry[]) =>
    call('video_put_away', { ids: jobs.map(({ id }) => id) }).then(this.read, complain)
  async look(id: string, fps: number, startSec: number | null, endSec: number | null) {
    this.looking.add(id)
    const asked = call('video_analyze_frames', { id, fps, startSec, endSec })
    await asked.catch(complain)
    this.looking.delete(id)
  }
  // What it teaches is put in order anew; what was heard stays.
  async relearn(ids: string[]) {
    const refused = await call('video_enrich', { ids }).then(
      () => '',
      failure => refusal(failure).message,
    )
    await this.read()
    if (refused) complain(refused)
    // The program passes over those on which it still works.
    else if (ids.every(id => this.job(id)?.enrich_state === 'done'))
      floating.say('아직 작업 중인 영상입니다. 끝난 뒤에 다시 정리하세요')
  }
}
export const library = new Library()
