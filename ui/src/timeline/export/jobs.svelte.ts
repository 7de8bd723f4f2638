// The exports since the program was started. They continue when the dialog is closed, and a message tells when each
// ends.
import { fileNameOf } from '../../film/edits/place'
import { floating } from '../../kit/floating/floating.svelte'
import { quoted } from '../../kit/korean'
import type { Commands } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call, on } from '../../native/native'

export type Spec = Commands['editor_render_enqueue']['args']['spec']
export type Job = Commands['editor_render_enqueue']['reply']

export const isActive = ({ state }: Job) => state === 'queued' || state === 'running'

// Only the first line is meant for people. The messages of ffmpeg follow it.
export const faultOf = ({ error }: Job) => refusal(error).message.split('\n')[0]!

class Jobs {
  shown = $state(false) // whether the dialog is open
  show = () => {
    this.shown = true
  }

  list = $state.raw<Job[]>([]) // the newest first
  ended = $state.raw(new Map<string, number>()) // when each one ended
  readonly running = $derived(this.list.find(({ state }) => state === 'running'))
  #sent = new Map<string, Spec>() // kept so that an export can be repeated

  #hear = (job: Job) => {
    const known = this.list.some(({ id }) => id === job.id)
    this.list = known ? this.list.map(old => (old.id === job.id ? job : old)) : [job, ...this.list]
    if (isActive(job) || this.ended.has(job.id)) return
    this.ended = new Map(this.ended).set(job.id, Date.now())
    const name = quoted(fileNameOf(job.path))
    if (job.state === 'done')
      floating.say(`${name} 내보냈습니다`, { name: '폴더에서 보기', run: () => this.reveal(job.id) })
    else if (job.state === 'error') floating.complain(`${name} 내보내지 못했습니다. ${faultOf(job)}`)
  }
  // Called while the page is open.
  follow = () => {
    void this.read()
    return on('editor-render://job', this.#hear)
  }
  read = async () => {
    this.list = (await call('editor_render_list').catch(() => [])).toReversed()
  }

  async start(spec: Spec) {
    const job = await call('editor_render_enqueue', { spec })
    this.#sent.set(job.id, spec)
    return job
  }
  isKnown = ({ id }: Job) => this.#sent.has(id)
  again = ({ id }: Job) => this.#try(this.start(this.#sent.get(id)!))
  cancel = (id: string) => this.#try(call('editor_render_cancel', { id }))
  reveal = (id: string) => this.#try(call('editor_render_reveal', { id }))
  clear = () => this.#try(call('editor_render_clear').then(this.read))
  #try = (done: Promise<unknown>) => void done.catch(failure => floating.complain(refusal(failure).message))
}
export const jobs = new Jobs()
