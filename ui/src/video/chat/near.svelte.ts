// Finds knowledge related to some words, and tells how many videos can be found this way.
import { backEnd } from '../../kit/backend.svelte'
import { floating } from '../../kit/floating/floating.svelte'
import type { LocalIndexStatus, LocalSearchHit, VideoJobEntry } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call, on } from '../../native/native'
import { isIncomplete, titleOf } from '../jobs'
import { library } from '../library.svelte'
import { objectsIn } from '../servers/server'
import { complain } from '../faults'

// The product's own service may leave out unknown values.
const blank: LocalSearchHit = {
  ...{ video: '', chunk: '', kind: '', label: '', text: '', title: '' },
  ...{ domain: '', category: '', source: '', score: 0 },
}
// Texts with a lower score aren't related to the question. The same as `least_near` in app/video_chat, for answers.
const leastScore = 0.35
const readHits = (found: unknown) => objectsIn<LocalSearchHit>(found).map(hit => ({ ...blank, ...hit }))

class Near {
  status = $state.raw<LocalIndexStatus | null>(null)
  hits = $state.raw<LocalSearchHit[] | null>(null) // null: there was no search
  busy = $state(false)
  fault = $state('')
  words = $state('') // the search text
  building = $state('') // the current step

  // Videos that can't be found yet, or only with outdated texts.
  missing = $derived(
    library.learned.filter(
      job =>
        job.enrich_state === 'done' &&
        (!job.local_at || job.local_at < job.final_changed_at) &&
        (job.neutral_title || !isIncomplete(job)), // otherwise, nothing was learned from it
    ),
  )
  #local = $derived(!!this.status?.ready && this.status.videos > 0)
  #server = $derived(backEnd.there && backEnd.user !== null)
  finds = $derived(this.#local || this.#server)

  read = async () => {
    await call('video_local_status').then(
      status => (this.status = status),
      failure => (this.fault = refusal(failure).message),
    )
  }
  #last = 0
  find = async (query: string) => {
    if (!this.status) await this.read()
    if (!this.finds || !query.trim()) return
    const mine = ++this.#last
    this.busy = true
    this.fault = ''
    const asked = this.#local
      ? call('video_local_search', { query }).then(hits => hits.filter(({ score }) => score >= leastScore))
      : call('video_vector_search', { query }).then(readHits)
    await asked.then(
      hits => mine === this.#last && (this.hits = hits),
      failure => mine === this.#last && (this.fault = refusal(failure).message),
    )
    if (mine === this.#last) this.busy = false
  }
  build = () =>
    this.#put(this.missing).then(({ errors }) => {
      if (errors.length) {
        const { id, error } = errors[0]!
        const job = library.job(id)
        floating.complain(`영상 ${errors.length}편은 넣지 못했습니다. ${job ? `${titleOf(job)}: ` : ''}${error}`)
      }
      if (!this.hits) this.find(this.words) // repeats a search that was made before there was anything to find
    }, complain)
  // Once the index has some videos, new ones are added automatically. Each is tried once; when the user starts it,
  // errors are shown.
  #tried = new Set<string>()
  keepUp = async () => {
    const fresh = this.missing.filter(
      job => !library.work(job) && !this.#tried.has(`${job.id} ${job.final_changed_at}`),
    )
    if (!fresh.length || this.building) return
    if (!this.#local) await this.read()
    if (!this.#local || this.building) return
    for (const job of fresh) this.#tried.add(`${job.id} ${job.final_changed_at}`)
    await this.#put(fresh).catch(() => {})
  }
  async #put(jobs: VideoJobEntry[]) {
    this.building = '준비하는 중'
    const off = on('video-local-progress', ({ label }: { label: string }) => (this.building = label))
    try {
      return await call('video_local_build', { ids: jobs.map(job => job.id) })
    } finally {
      off()
      await Promise.all([this.read(), library.read()])
      this.building = ''
    }
  }
}
export const near = new Near()
