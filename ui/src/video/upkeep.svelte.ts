// Tasks for all videos at once. They continue if the page is closed.
import { floating } from '../kit/floating/floating.svelte'
import type { CleanupSummary, LookStatus } from '../native/commands'
import { call, on } from '../native/native'
import { hasViewers } from './jobs'
import { library } from './library.svelte'
import { complain } from './faults'

export const sizeText = (bytes: number) =>
  bytes >= 1e9 ? `${(bytes / 1e9).toFixed(1)} GB` : `${Math.max(1, Math.round(bytes / 1e6))} MB`

class Upkeep {
  looks = $state.raw<LookStatus | null>(null)
  space = $state.raw<CleanupSummary | null>(null)
  busy = $state<Record<string, boolean>>({})
  described = $state.raw<{ done: number; total: number } | null>(null)

  uncommented = $derived(
    library.learned.filter(
      job => job.enrich_state === 'done' && (!job.comments_at || job.comments_v < 2) && hasViewers(job.source),
    ).length,
  )
  unjudged = $derived(
    library.learned.filter(job => job.enrich_state === 'done' && (job.ad === -1 || !job.ad_checked)).length,
  )

  read = async () => {
    const [looks, space] = await Promise.allSettled([call('video_look_status'), call('video_cleanup_preview')])
    if (looks.status === 'fulfilled') this.looks = looks.value
    if (space.status === 'fulfilled') this.space = space.value
  }

  async #run<Found>(name: string, asked: () => Promise<Found>, say: (found: Found) => string) {
    this.busy[name] = true
    await asked().then(found => floating.say(say(found)), complain)
    this.busy[name] = false
    await Promise.all([library.read(), this.read()])
  }
  comments = () =>
    this.#run(
      'comments',
      () => call('video_comments_fetch_missing'),
      ({ done, failed }) => `영상 ${done}편의 댓글을 모았습니다${failed ? `. ${failed}편은 가져오지 못했습니다` : ''}`,
    )
  ads = () =>
    this.#run(
      'ads',
      () => call('video_detect_ads'),
      ({ checked, ads }) => `영상 ${checked}편 가운데 ${ads}편이 광고입니다`,
    )
  describe = async () => {
    const off = on('video-look-progress', (progress: { done: number; total: number }) => (this.described = progress))
    await this.#run(
      'looks',
      () => call('video_look_fill'),
      ({ done }) => `상품 ${done}개의 모습을 적었습니다`,
    )
    off()
    this.described = null
  }
  clean = () =>
    this.#run(
      'space',
      () => call('video_cleanup_run'),
      ({ bytes }) => `${sizeText(bytes)}를 비웠습니다`,
    )
}
export const upkeep = new Upkeep()
