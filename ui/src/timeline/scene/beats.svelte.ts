// The beats of the project's music. They are only looked for when somebody asks.
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import { floating } from '../../kit/floating/floating.svelte'
import { beatsIn, type Beats } from './edits/beats'
import { reel } from './reel.svelte'
import type { Clip } from './scene'

const least = 0.12 // certainty below which beats are only a guess

class Music {
  #found = $state.raw<ReadonlyMap<string, Beats | null>>(new Map()) // by media, null if it has no beats
  finding = $state<string | null>(null)

  of = (clip: Clip): Beats | null | undefined => this.#found.get(clip.params.media_id as string)
  beats = (clip: Clip) => {
    const beats = this.of(clip)
    return beats ? beatsIn(clip, beats, reel.shown.fps) : []
  }
  // The known beats of all music. Drags snap to them, and cuts can be moved onto them.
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
