// The captions of the open film: making them from speech, their look, and how they are divided.
import type { Field } from '../../frames/player/protocol'
import { offer } from '../../kit/floating/offer.svelte'
import { Pref } from '../../kit/prefs.svelte'
import { captionModule, isCaption } from '../scene/clips'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import type { Clip, Edit } from '../scene/scene'
import { selection } from '../scene/selection.svelte'
import { said } from '../transcript/said.svelte'
import { captionsWith, isOwn } from './clips'
import { clearCaptions, divide, divisionOf, inLanguage, putCaptions, restyle, type CaptionLook } from './edits'
import { usualDivision, type Division } from './lines'

const own = (edit: Edit) => inLanguage(selection.clip, edit)

class Captions {
  readonly all = $derived(captionsWith(selection.clip, reel.shown))
  readonly module = $derived(reel.modules.find(({ id }) => id === captionModule))
  readonly fields: readonly Field[] = $derived((this.module?.params_schema ?? []).filter(({ key }) => !isOwn(key)))
  // The user's last choices, used for new films.
  #look = new Pref<CaptionLook>('cut-caption-look', {})
  #division = new Pref<Division>('cut-caption-lines', usualDivision)

  readonly division = $derived(this.all.length ? divisionOf(reel.shown) : this.#division.value)
  // A value is null if the captions differ in it.
  readonly look: Record<string, string | number | null> = $derived.by(() => {
    const usual = this.module?.default_params ?? {}
    const every = this.all.length ? this.all.map(({ params }) => params as CaptionLook) : [this.#look.value]
    return Object.fromEntries(
      this.fields.map(({ key }) => {
        const values = new Set(every.map(params => params[key] ?? (usual[key] as string | number)))
        return [key, values.size === 1 ? [...values][0]! : null]
      }),
    )
  })

  get usual(): CaptionLook {
    return this.#look.value
  }
  // Moves the playhead to a caption, so that its changes can be seen.
  show(wanted = selection.clip && isCaption(selection.clip) ? selection.clip : null) {
    const { frame, playing } = playhead
    const isHere = (clip: Clip) => clip.start_frame <= frame && frame < clip.end_frame
    if (playing || (wanted ? isHere(wanted) : this.all.some(isHere))) return
    const next = wanted ?? this.all.find(clip => clip.start_frame > frame) ?? this.all.at(-1)
    if (next) playhead.seek(Math.floor((next.start_frame + next.end_frame) / 2))
  }

  readonly live = (look: CaptionLook) => {
    this.show()
    reel.preview(this.all.length ? own(restyle(look)) : null)
  }
  restyle(look: CaptionLook) {
    this.show()
    this.#look.value = { ...this.#look.value, ...look }
    if (this.all.length) reel.change('자막 모양 바꾸기', own(restyle(look)))
  }
  readonly liveDivision = (change: Partial<Division>) =>
    reel.preview(this.all.length ? own(divide({ ...divisionOf(reel.scene), ...change })) : null)
  divide(change: Partial<Division>) {
    const division = { ...this.division, ...change }
    this.#division.value = division
    if (this.all.length) reel.change('자막 다시 나누기', own(divide(division)))
  }

  // Earlier corrections are kept, because they are stored with what was heard.
  make = () => {
    if (reel.change('자막 넣기', own(putCaptions(said.words, this.division, this.#look.value)))) this.show(null)
  }
  clear = () => {
    const { length } = this.all
    if (reel.change('자막 지우기', own(clearCaptions)))
      offer(`자막 ${length}줄을 지웠습니다`, () => reel.scene, reel.undo)
  }
}
export const captions = new Captions()
