// Edits of all captions in a film and of their text.
import { isCaption, mapClips, newId } from '../scene/clips'
import { setParams } from '../scene/edits/values'
import type { Clip, Edit, Scene } from '../scene/scene'
import type { Word } from '../transcript/words'
import { captionOf, captionsOf, captionsWith, spokenIn, spread, telling, splitWords } from './clips'
import { captionLines, usualDivision, type Division, type Spoken } from './lines'

export type CaptionLook = Partial<Record<string, string | number>>

export const divisionOf = (scene: Scene): Division => ({ ...usualDivision, ...scene.captions })
const middle = ({ from, to }: { from: number; to: number }) => (from + to) / 2

// Does an edit of all captions with those in the language of the chosen one.
export const inLanguage =
  (chosen: Clip | null | undefined, edit: Edit): Edit =>
  scene => {
    const own = new Set(captionsWith(chosen, scene))
    const others = scene.tracks.filter(clip => isCaption(clip) && !own.has(clip))
    if (!others.length) return edit(scene)
    const left = new Set(others)
    const alone = { ...scene, tracks: scene.tracks.filter(clip => !left.has(clip)) }
    const next = edit(alone)
    return next === alone ? scene : { ...next, tracks: [...next.tracks, ...others] }
  }

// Replaces the captions by new ones. Each takes over the look of the old caption in its place.
function replaced(scene: Scene, words: readonly Spoken[], division: Division, look: CaptionLook): Scene {
  const old = captionsOf(scene)
  const locked = old.filter(clip => clip.locked)
  const free = words.filter(
    word => !locked.some(clip => clip.start_frame <= middle(word) && middle(word) < clip.end_frame),
  )
  const lines = captionLines(free, division, scene.fps)
  const ids = new Set<string>()
  let place = 0
  const made = lines.map((line, at): Clip => {
    while (old[place + 1] && old[place + 1]!.start_frame <= line[0]!.from + 0.5) place++
    const like = old[place]
    const clip = captionOf(line, lines[at + 1], like && { ...like, locked: false }, scene)
    const id = like && !like.locked && !ids.has(like.id) ? like.id : newId('caption')
    ids.add(id)
    return { ...clip, id, params: { ...look, ...clip.params } }
  })
  const others = scene.tracks.filter(clip => !isCaption(clip) || clip.locked)
  return {
    ...scene,
    captions: division,
    tracks: [...others, ...made.filter(clip => clip.end_frame > clip.start_frame)],
  }
}

// Leaves out fillers, which are spoken but tiresome to read. A word whose correction includes its neighbours also gets
// their time.
function readable(heard: readonly Word[]): Spoken[] {
  const words: Word[] = []
  for (const word of [...heard].sort((a, b) => a.from - b.from)) {
    const last = words.at(-1)
    if (word.is !== 'word') continue
    if (word.text) words.push(word)
    else if (last?.speech === word.speech) words[words.length - 1] = { ...last, to: word.to }
  }
  return words.flatMap(word => spread(splitWords(word.text), word))
}
// Makes captions from all that was heard. Text that is in captions already is kept, since somebody may have edited it.
export const putCaptions =
  (heard: readonly Word[], division: Division, look: CaptionLook): Edit =>
  scene => {
    const told = captionsOf(scene).flatMap(clip => {
      const words = clip.locked ? [] : spokenIn(clip, scene.fps)
      return words.length ? [{ words, speech: clip.params.speech, from: words[0]!.from, to: words.at(-1)!.to }] : []
    })
    const isNew = (word: Spoken) =>
      !told.some(
        ({ speech, from, to }) =>
          from - 0.5 <= middle(word) && middle(word) <= to + 0.5 && (!speech || speech === word.speech),
      )
    const words = [...told.flatMap(({ words }) => words), ...readable(heard).filter(isNew)]
    return replaced(
      scene,
      words.sort((a, b) => a.from - b.from),
      division,
      look,
    )
  }
// Divides the existing captions anew, so that corrections in them are kept.
export const divide =
  (division: Division): Edit =>
  scene =>
    replaced(
      scene,
      captionsOf(scene).flatMap(clip => (clip.locked ? [] : spokenIn(clip, scene.fps))),
      division,
      {},
    )

export const restyle =
  (look: CaptionLook): Edit =>
  scene =>
    setParams(
      captionsOf(scene).map(({ id }) => id),
      look,
    )(scene)
export const clearCaptions: Edit = scene => {
  const tracks = scene.tracks.filter(clip => !isCaption(clip) || clip.locked)
  return tracks.length === scene.tracks.length ? scene : { ...scene, tracks }
}

// ---- Corrections

// Puts other words in place of the old ones over the same time. If their number is the same, each keeps its time.
// Otherwise neighbours share theirs.
export function shared<Old extends { from: number; to: number }>(old: readonly Old[], texts: readonly string[]) {
  const fewer = Math.min(old.length, texts.length)
  return Array.from({ length: fewer }, (_, at) => {
    const part = <T>(all: readonly T[]) =>
      all.slice(Math.floor((at * all.length) / fewer), Math.floor(((at + 1) * all.length) / fewer))
    return { old: part(old), texts: part(texts) }
  })
}
const retold = (old: readonly Omit<Spoken, 'text'>[], texts: readonly string[]): Spoken[] =>
  shared(old, texts).flatMap(({ old, texts }) =>
    spread(texts, { from: old[0]!.from, to: old.at(-1)!.to, speech: old[0]!.speech }),
  )

// Notes corrections of what was heard. If the new text is empty, the original is restored.
function noted(scene: Scene, heard: readonly Word[], texts: readonly string[], back: boolean): Scene {
  if (!heard.length) return scene
  const corrections = { ...scene.corrections }
  for (const { id } of heard) {
    if (back) delete corrections[id]
    else corrections[id] = ''
  }
  if (!back) for (const { old, texts: own } of shared(heard, texts)) corrections[old[0]!.id] = own.join(' ').trim()
  return { ...scene, corrections }
}

// Corrects words of the transcript and the captions that contain them.
export const correct =
  (heard: readonly Word[], text: string): Edit =>
  scene => {
    const typed = splitWords(text.replace(/\s+/g, ' '))
    const back = !typed.length
    const texts = back ? heard.flatMap(word => splitWords(word.heard)) : typed
    const next = noted(scene, heard, texts, back)
    const [from, to] = [heard[0]!.from, heard.at(-1)!.to]
    const own = retold(heard, texts)
    const isMeant = (word: Spoken) => from <= middle(word) && middle(word) <= to
    const captions = captionsOf(scene).filter(
      ({ start_frame, end_frame, params, locked }) =>
        !locked && start_frame < to && end_frame > from && (!params.speech || params.speech === heard[0]!.speech),
    )
    const told = captions.map((clip, at): [string, Clip | null] => {
      const [first, end] = [at ? clip.start_frame : -Infinity, captions[at + 1]?.start_frame ?? Infinity]
      const words = [
        ...spokenIn(clip, scene.fps).filter(word => !isMeant(word)),
        ...own.filter(word => first <= middle(word) && middle(word) < end),
      ].sort((a, b) => a.from - b.from)
      return [clip.id, words.length ? telling(clip, words, scene.fps) : null]
    })
    const changed = new Map(told)
    return {
      ...next,
      tracks: next.tracks.flatMap(clip => (changed.has(clip.id) ? (changed.get(clip.id) ?? []) : clip)),
    }
  }

// Changes the text of a caption. Words that stay keep their times. `heard` are the words spoken during the caption.
export const rewrite =
  (id: string, text: string, heard: readonly Word[]): Edit =>
  scene => {
    const clip = scene.tracks.find(clip => clip.id === id)
    if (!clip || clip.locked) return scene
    const [old, texts] = [spokenIn(clip, scene.fps), splitWords(text)]
    let [first, last] = [0, 0] // how many words are unchanged at the beginning and the end
    const most = Math.min(old.length, texts.length)
    while (first < most && old[first]!.text === texts[first]) first++
    while (last < most - first && old.at(-1 - last)!.text === texts.at(-1 - last)) last++
    // A word that was added between others shares the time of a neighbour.
    if (first + last === old.length && texts.length > old.length) first ? first-- : last--
    const [changed, words] = [old.slice(first, old.length - last), texts.slice(first, texts.length - last)]
    if (!changed.length && !words.length) return scene
    const own = changed.length
      ? retold(changed, words)
      : spread(words, { from: clip.start_frame, to: clip.end_frame, speech: `${clip.params.speech ?? ''}` })
    const isMeant = (word: Word) =>
      changed.length > 0 && changed[0]!.from - 0.5 <= middle(word) && middle(word) <= changed.at(-1)!.to + 0.5
    const next = telling(clip, [...old.slice(0, first), ...own, ...old.slice(old.length - last)], scene.fps)
    return mapClips(noted(scene, heard.filter(isMeant), words, false), one => (one === clip ? next : one))
  }
