// The knowledge that leaves the library: cleaned-up videos, whatever still reveals their origin, and the exported file.
import { SvelteMap } from 'svelte/reactivity'
import { backEnd } from '../../kit/backend.svelte'
import { floating } from '../../kit/floating/floating.svelte'
import { limits, type FinalPreview, type VideoJobEntry } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call, on } from '../../native/native'
import { library } from '../library.svelte'
import { complain } from '../faults'

export interface Look {
  of: string // the state of the video when it was checked
  preview: FinalPreview | null
  fault: string
}
const stateOf = ({ final_changed_at, polished, marked, neutral_title }: VideoJobEntry) =>
  [final_changed_at, polished, marked, neutral_title].join()
const atOnce = 2

class Dataset {
  looks = new SvelteMap<string, Look>()
  polished = $state.raw<{ done: number; total: number } | null>(null) // progress while it is running
  exporting = $state(false)
  uploading = $state(false)

  jobs = $derived(library.learned.filter(job => job.enrich_state === 'done'))
  rough = $derived(this.jobs.filter(job => !job.polished || !job.marked))
  leaking = $derived(this.jobs.filter(job => this.lookOf(job)?.preview?.warnings.length))
  // Videos that are missing on the server, or out of date there.
  unsent = $derived(
    backEnd.there && backEnd.user !== null
      ? this.jobs.filter(job => job.vector_v < limits.upload_version || job.vector_at < job.final_changed_at)
      : [],
  )

  lookOf = (job: VideoJobEntry): Look | undefined => {
    const look = this.looks.get(job.id)
    return look?.of === stateOf(job) ? look : undefined
  }

  // Visible rows ask for their videos to be checked. The last one that appeared comes first.
  #wanted: { job: VideoJobEntry }[] = []
  #busy = new Set<string>()
  want(job: VideoJobEntry): () => void {
    const wish = { job }
    this.#wanted.push(wish)
    queueMicrotask(() => this.#work())
    return () => {
      this.#wanted = this.#wanted.filter(other => other !== wish)
    }
  }
  #work() {
    while (this.#busy.size < atOnce) {
      const job = this.#wanted.pop()?.job
      if (!job) return
      if (!this.#busy.has(job.id) && !this.lookOf(job)) this.#lookAt(job)
    }
  }
  async #lookAt(job: VideoJobEntry) {
    const look: Look = { of: stateOf(job), preview: null, fault: '' }
    this.#busy.add(job.id)
    await call('video_final_preview', { id: job.id }).then(
      preview => (look.preview = preview),
      failure => (look.fault = refusal(failure).message),
    )
    this.#busy.delete(job.id)
    this.looks.set(job.id, look)
    this.#work()
  }

  polish = async () => {
    this.polished = { done: 0, total: this.rough.length }
    const off = on('video-final-progress', (progress: { done: number; total: number }) => (this.polished = progress))
    await call('video_final_polish').then(({ done, dropped, errors }) => {
      const all = `영상 ${done}편을 다듬고 사실 ${dropped}개를 뺐습니다`
      if (errors) floating.complain(`${done ? `${all}. ` : ''}${errors}편은 다듬지 못했습니다`)
      else floating.say(all)
    }, complain)
    off()
    this.polished = null
    await library.read()
  }
  // The program shows the new file in its folder, if possible.
  export = async () => {
    this.exporting = true
    await call('video_export').then(
      file =>
        floating.say(`${file.slice(file.lastIndexOf('/') + 1)}로 내보냈습니다`, {
          name: '폴더에서 보기',
          run: () => void call('video_show_export', { file }).catch(complain),
        }),
      complain,
    )
    this.exporting = false
  }
  upload = async () => {
    this.uploading = true
    await call('video_vector_sync', { ids: this.unsent.map(job => job.id) }).then(({ ok, errors }) => {
      if (errors.length) floating.complain(`${errors.length}편은 올리지 못했습니다. ${errors[0]!.error}`)
      else floating.say(`영상 ${ok}편을 서버에 올렸습니다`)
    }, complain)
    this.uploading = false
    await library.read()
  }
}
export const dataset = new Dataset()
