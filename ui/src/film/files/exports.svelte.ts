// The exports since the program's start. While one is running, they are read twice a second, even if the dialog is
// closed.
import { call } from '../../native/native'
import { refusal } from '../../native/errors'
import { floating } from '../../kit/floating/floating.svelte'
import { quoted } from '../../kit/korean'
import { film, tool } from '../film.svelte'

export interface Job {
  job_id: number
  name: string
  format: string
  path: string | null
  error: string | null
  status: 'queued' | 'running' | 'cancelling' | 'cancelled' | 'completed' | 'failed'
  progress: number | null
  frames: number
  written: number
  duration: number
}
export interface ExportSettings {
  name: string
  format: string
  preset?: string
  width?: number
  height?: number
  start?: number
  end?: number
  audio?: boolean
}
const active = (job: Job) => ['queued', 'running', 'cancelling'].includes(job.status)

class Exports {
  jobs = $state.raw<Job[]>([])
  connected = $state(true)
  finished = $state.raw(new Map<number, number>()) // when each export ended
  #polling = false
  #known = new Set<number>() // exports that were seen running, so the user is told when they end

  readonly running = $derived(this.jobs.filter(active))

  async refresh() {
    const { connected, jobs } = await tool<{ connected: boolean; jobs: Job[] }>('stage_render_status')
    this.connected = connected
    for (const job of jobs) {
      job.error &&= refusal(job.error).message // can also be a whole refusal as JSON
      if (active(job)) this.#known.add(job.job_id)
      else if (this.#known.delete(job.job_id)) this.#ended(job)
    }
    this.jobs = jobs.toReversed()
    if (this.running.length) this.#poll()
  }
  #ended(job: Job) {
    this.finished = new Map(this.finished).set(job.job_id, Date.now())
    if (job.status === 'completed')
      floating.say(`${quoted(job.name)} 내보냈습니다`, { name: '폴더에서 보기', run: () => this.reveal(job.job_id) })
    else if (job.status === 'failed') floating.complain(`${quoted(job.name)} 내보내지 못했습니다. ${job.error ?? ''}`)
  }
  async #poll() {
    if (this.#polling) return
    this.#polling = true
    while (this.running.length) {
      await new Promise(done => setTimeout(done, 500))
      await this.refresh().catch(() => {})
    }
    this.#polling = false
  }

  async start(folder: string, settings: ExportSettings) {
    const job = await call<Job>('stage_export', { folder, args: { base_revision: film.revision, ...settings } }).catch(
      failure => {
        throw refusal(failure)
      },
    )
    this.#known.add(job.job_id)
    await this.refresh()
  }
  cancel = (job: number) =>
    tool('stage_render_cancel', { job_id: job }).then(
      () => this.refresh(),
      failure => floating.complain(refusal(failure).message),
    )
  reveal = (job: number) =>
    call('stage_output', { action: 'reveal', jobId: job }).catch(failure => floating.complain(refusal(failure).message))
}
export const exports = new Exports()
