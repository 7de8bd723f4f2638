// An open video: its transcript, its knowledge, and the player's state.
import type { VideoUsageCall } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import { pictureAddress } from '../../native/pictures'
import type { Entry } from '../dictionary/entries'
import { notes } from '../faults'
import type { Comments } from './comments'
import { productsOf, type Checked, type Item } from './products'

export interface Line {
  start: number
  end: number
  text: string
}
export interface Moment {
  start: number
  end: number
  summary: string
  mentioned: string[]
  frames: { second: number; path: string }[]
  items?: Item[]
}
interface Result {
  dir: string
  channel: string
  webpage_url: string
  duration: number
  frames_dir: string
  frame_count: number
  notes: string[]
  transcript: Line[]
  moments: Moment[]
}
export interface SeenFrame {
  index: number
  time_sec: number | null
  path: string
  on_screen_text: string
  scene_type: string
  visual: string
  motion_delta: string
}
// Comes from agents, so anything may be missing.
interface Learned {
  corrections?: { idx: number; fixed: string; reason?: string | null }[]
  frame_scan?: { mode: string; frames?: SeenFrame[] }
  skips?: { ranges?: { from: number; to: number; why: string }[] } // lines that teach nothing
  notes?: string[]
  items?: Record<string, Checked>
  comments?: Comments | null
  ad?: { by?: string; reason?: string }
  [key: string]: unknown
}
interface Extra {
  enrich: { error: string | null; data: Learned }
  terms: Entry[]
  embeds: number
}
export type AgentRecord = Record<string, unknown>

export class OpenVideo {
  result = $state.raw<Result | null>(null)
  learned = $state.raw<Learned>({})
  terms = $state.raw<Entry[]>([]) // from the dictionary; heard in this video
  embeds = $state(0) // pictures of its products that can be compared
  trouble = $state('') // the error that ended its last run
  calls = $state.raw<VideoUsageCall[]>([])
  address = $state<string | null>(null) // of its film
  read = $state(false)
  fault = $state('')

  // ---- The player

  film = $state.raw<HTMLVideoElement | null>(null)
  now = $state(0)
  playing = $state(false)
  measured = $state(0) // length according to the film itself
  shape = $state(16 / 9) // width divided by height
  length = $derived(this.measured || this.result?.duration || 0)

  seek = (to: number) => {
    this.now = Math.min(Math.max(0, to), Math.max(0, this.length - 0.05))
    if (this.film) this.film.currentTime = this.now
  }
  toggle = () => (this.film?.paused ? this.film.play().catch(() => {}) : this.film?.pause())

  // ---- Knowledge

  lines = $derived.by(() => {
    const fixed = new Map(this.learned.corrections?.map(line => [line.idx, line]))
    const { skips } = this.learned
    return (this.result?.transcript ?? []).map((line, at) => ({
      ...line,
      text: fixed.get(at)?.fixed ?? line.text,
      heard: fixed.has(at) ? line.text : '',
      skipped: skips?.ranges?.find(({ from, to }) => from <= at && at <= to)?.why,
    }))
  })
  faults = $derived.by(() => {
    const all = [...(this.result?.notes ?? []), ...(this.learned.notes ?? [])]
    const failures = all.filter(notes.isFailure)
    return [...new Set(this.trouble ? [this.trouble, ...failures] : failures)]
  })
  unheard = $derived(!!this.result?.notes?.some(notes.isUnheard))
  // Similar products couldn't be searched because of this.
  lacksTool = $derived(!!this.learned.notes?.some(notes.lacksTool))
  frames = $derived(this.learned.frame_scan?.frames ?? [])
  products = $derived(productsOf(this.result?.moments ?? [], this.learned.items ?? {}))
  // Products in the current still while the film is paused.
  pictured = $derived(
    this.playing ? [] : this.products.filter(({ box, second }) => box && second === Math.floor(this.now)),
  )
  product = $state('') // the key of the selected product
  // Jumps to where it is visible. A still shows the middle of its second.
  choose = (key: string) => {
    const product = this.products.find(product => product.key === key)
    this.product = product ? key : ''
    if (product) this.seek(product.second + 0.5)
  }
  // Returns the still for a second.
  still = (second: number) => {
    const { frames_dir, frame_count } = this.result!
    const number = Math.min(Math.max(0, Math.floor(second)), frame_count - 1) + 1
    return pictureAddress(`${frames_dir}/${`${number}`.padStart(6, '0')}.jpg`)
  }

  constructor(readonly id: string) {}

  #turn = 0
  load = async () => {
    const { id } = this
    const turn = ++this.#turn
    try {
      const [result, extra, calls, address] = await Promise.all([
        call('video_result', { id }) as Promise<Result | null>,
        call('video_extra', { id }) as Promise<Extra>,
        call('video_usage', { id }),
        call('video_media_url', { id }),
      ])
      if (turn !== this.#turn) return
      ;[this.result, this.learned, this.calls] = [result, extra.enrich.data, calls]
      ;[this.terms, this.embeds] = [extra.terms, extra.embeds]
      this.trouble = extra.enrich.error ?? ''
      if (this.address !== address) this.address = address
      this.fault = ''
    } catch (failure) {
      if (turn === this.#turn) this.fault = refusal(failure).message
    }
    this.read = true
  }
  // Saves a record that a person has corrected.
  async save(key: 'video_analysis' | 'motion', record: AgentRecord) {
    const { id } = this
    if (key === 'motion') await call('video_save_motion', { id, motion: record })
    else await call('video_save_analysis', { id, analysis: record })
    this.learned = { ...this.learned, [key]: record }
  }
}
