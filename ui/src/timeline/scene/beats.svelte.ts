// The beats of the project's music, found when somebody asks for them.
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import { floating } from '../../kit/floating/floating.svelte'
import { beatsIn, type Beats } from './edits/beats'
import { reel } from './reel.svelte'
import type { Clip } from './scene'

const least = 0.12 // of certainty: below it, beats are a guess

class Music {
  #found = $state.raw<ReadonlyMap<string, Beats | null>>(new Map()) // by media; null: it has none
  finding = $state<string | null>(null)

  of = (clip: Clip): Beats | null | undefined => this.#found.get(clip.params.media_id as string)
  beats = (clip: Clip) => {
    const beats = this.of(clip)
    return beats ? beatsIn(clip, beats, reel.shown.fps) : []
  }
  // Of all music whose beats are known: where drags stop, and cuts go.
  readonly all = $derived(
    this.#found.size ? reel.shown.tracks.flatMap(clip => (clip.kind === 'audio' ? this.beats(clip) : [])) : [],
  )

  async find(clip: Clip) {
    const id = clip.params.media_id as string
    this.finding = id
    try {
      const found = (await call('editor_beats', { id })) as Beats | null
      const beats = found && found.sure >= least ? found : null
      this.#found = new Map([...this.#found, [id, beats]])
      if (!beats) floating.say('이 소리에서는 박자를 찾지 못했습니다')
    } catch (failure) {
      floating.complain(refusal(failure).message)
    } finally {
      this.finding = null
    }
  }
}
export const music = new Music()
