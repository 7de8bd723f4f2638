// The transcript of the open film, what can be removed from it, and how that is cut out.
import { offer } from '../../kit/floating/offer.svelte'
import { Pref } from '../../kit/prefs.svelte'
import { fillings } from '../scene/fillings.svelte'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import { closing } from '../scene/edits/closing'
import { joined, type Stretch } from '../scene/stretches'
import { cutOut } from './cutting'
import { recorders } from './recorders'
import { speech } from './speech.svelte'
import { passagesOf, type Word } from './words'
import { planned } from './pauses'

class Said {
  readonly passages = $derived(passagesOf(reel.scene, reel.mediaOf, speech.of, speech.hasWords))
  readonly words = $derived(this.passages.flatMap(({ words }) => words ?? []))
  readonly sources = $derived([...new Map(this.passages.map(({ media }) => [media.id, media])).values()])

  // ---- Pauses and fillers

  ways = new Pref('cut-tidy', { pauses: true, fillers: true, longest: 0.6 })
  spared = $state.raw<ReadonlySet<string>>(new Set()) // pauses and fillers that the user wants to keep
  readonly cuts = $derived(
    planned(this.passages, { ...this.ways.value, keep: 0.2, spared: this.spared }, reel.scene.fps),
  )
  readonly going = $derived(new Set(this.cuts.flatMap(({ words }) => words.map(({ id }) => id))))
  readonly saved = $derived(
    joined(this.cuts.map(({ at }) => at)).reduce((sum, [from, to]) => sum + to - from, 0) / reel.scene.fps,
  )
  spare(word: Word) {
    const next = new Set(this.spared)
    if (!next.delete(word.id)) next.add(word.id)
    this.spared = next
  }

  // All voices are cut together, so that speakers who were recorded separately stay in sync.
  get voices(): string[] {
    const { scene } = reel
    const speech = this.passages.filter(({ words }) => words?.length)
    const along = recorders(scene, speech, clip => {
      const media = reel.mediaOf(clip)
      return media && fillings.peaks(clip, media, scene.fps)
    })
    return [...speech.map(({ clip }) => clip), ...along].map(({ id }) => id)
  }
  cut(label: string, stretches: Stretch[]) {
    const { total_frames, fps } = reel.scene
    const at = closing(joined(stretches))(playhead.frame) // first, since a shorter film moves the playhead
    if (!reel.change(label, cutOut(this.voices, stretches))) return
    playhead.seek(at)
    const shorter = (total_frames - reel.scene.total_frames) / fps
    offer(`${shorter.toFixed(1)}초 짧아졌습니다`, () => reel.scene, reel.undo)
  }
  tidy = () =>
    this.cut(
      '쉼과 군말 잘라 내기',
      this.cuts.map(({ at }) => at),
    )
}
export const said = new Said()
