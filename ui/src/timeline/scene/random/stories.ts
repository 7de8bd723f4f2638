// Films as people make them, for the test of random edits: from templates with their music and effects, and longer stories
// with title cards, spoken clips with captions, cutaways, narration and music under all of it.
import { buildTemplate } from '../../../templates/build'
import { templates } from '../../../templates/films'
import type { Ratio } from '../../../templates/form'
import { sets, wordsOf } from '../../../templates/trial'
import { usualKit } from '../../../templates/usual'
import { readValues } from '../../../templates/values'
import type { EditorMediaEntry, SpeechTranscript } from '../../../native/commands'
import { putCaptions } from '../../captions/edits'
import { usualDivision } from '../../captions/lines'
import { relay, soundClip, type Found } from '../../direction/laying'
import { putEffects, putMusic } from '../../direction/put'
import { originOf } from '../../format/remade'
import { passagesOf } from '../../transcript/words'
import { linkedWith } from '../clips'
import { clipsOf, newClip } from '../edits/media'
import { setSpeed } from '../edits/speed'
import { putTransition } from '../edits/transitions'
import { link } from '../edits/values'
import { blank } from '../opening'
import type { Clip, Scene, Screen } from '../scene'
import { dice, fileOf, type Trial } from './scenes'

export const foundOf = (id: string, seconds: number): Found => ({
  media: fileOf('audio', id, seconds),
  key: id,
  title: id,
  hit: Math.min(0.3, seconds / 2),
})

export function fromTemplate(seed: number): Trial {
  const roll = dice(seed)
  const template = roll.of(templates)
  const ratio = roll.of<Ratio>(['9:16', '4:5', '1:1', '16:9'])
  const choice = { said: readValues(template, wordsOf(template, roll.of(sets))), ratio, kit: usualKit }
  const { scene, songs, sounds } = buildTemplate(template, choice)
  const found = new Map(sounds.map(({ key }) => [key, foundOf(key, 0.8)]))
  const music = songs.map(({ key, from, to }) => {
    const song = foundOf(key, (to - from) / scene.fps)
    found.set(key, song)
    return soundClip(song, { role: 'bgm', at: from, laid: true }, { ...scene, total_frames: to })
  })
  return {
    scene: {
      ...relay('bgm', music)(putEffects(found, sounds)(scene)),
      made_from: originOf(template.id, choice, scene),
    },
    media: [...found.values()].map(({ media }) => media),
  }
}

// What is said in a file: its words tell the second at which they are heard.
export const spokenIn = ({ id, duration }: EditorMediaEntry): SpeechTranscript | undefined => {
  if (/^(song|bgm|sfx|whoosh|laid|shot|cutaway|opening)/.test(id)) return undefined
  const words = Array.from({ length: Math.floor(duration * 2) }, (_, at) => ({
    text: `${at / 2}${at % 8 === 5 ? '.' : ''}`,
    start: at / 2,
    end: at / 2 + 0.4,
  })).filter((_, at) => at % 8 < 6)
  const pauses = words.flatMap(({ end }, at): [number, number][] => {
    const next = words[at + 1]?.start ?? duration
    return next - end > 0.4 ? [[end, next]] : []
  })
  return { words, pauses, seconds: duration }
}
export const passagesIn = (scene: Scene, media: readonly EditorMediaEntry[]) => {
  const known = new Map<unknown, EditorMediaEntry>(media.map(item => [item.id, item]))
  return passagesOf(
    scene,
    ({ params }) => known.get(params.media_id),
    spokenIn,
    item => !!spokenIn(item),
  )
}

export function story(seed: number): Trial {
  const roll = dice(seed)
  const fps = roll.of([24, 25, 30, 60])
  const media: EditorMediaEntry[] = []
  const bring = (kind: 'video' | 'image' | 'audio', id: string, seconds: number) => {
    media.push(fileOf(kind, id, seconds))
    return media.at(-1)!
  }
  const tracks: Clip[] = []
  const screens: Screen[] = []
  const hits: number[] = []
  const frames = (least: number, most: number) => Math.round((least + roll() * (most - least)) * fps)
  const put = (clip: Clip, more: Partial<Clip> = {}) => tracks.push({ ...clip, ...more })
  // Plays a part of a file.
  const part = (item: EditorMediaEntry, at: number, size: number, layer?: number) =>
    clipsOf([{ ...item, duration: size / fps }], fps, at, layer).map(clip => ({
      ...clip,
      source_offset: Math.round(roll() * (item.duration * fps - size)) / fps,
    }))

  let at = 0
  const talk = bring('video', 'speech', 120)
  let said = roll() * 3 // seconds
  for (let index = 0, count = roll.whole(2, 4); index < count; index++) {
    const start = at
    if (roll.chance(0.7)) {
      const size = frames(1, 3)
      put(newClip('ui-component', 'title', `section ${index}`, at, at + size))
      hits.push(at)
      at += size
    }
    if (roll.chance(0.7)) {
      const first = at
      for (let take = roll.whole(1, 3); take > 0; take--) {
        const size = frames(2, 8)
        for (const clip of part(talk, at, size, 1)) put(clip, { source_offset: said })
        at += size
        said += size / fps + roll()
      }
      put(newClip('ui-component', 'name-strap', `who ${index}`, first + 5, first + 5 + frames(1, 1.8)), { layer: 4 })
      if (roll.chance(0.5)) {
        const from = first + frames(0.5, 1.5)
        const [picture] = part(bring('video', `cutaway ${index}`, 10), from, frames(0.5, 2), 3)
        // It may be longer than the pictures under it, but two of them never meet.
        const last = tracks.findLast(({ layer }) => layer === 3)
        if (!last || last.end_frame <= from) put(picture!, { link_id: undefined })
      }
    } else {
      const voice = bring('audio', `speech ${index}`, 3 + roll() * 9)
      const end = at + Math.floor(voice.duration * fps)
      put(clipsOf([voice], fps, at)[0]!, { layer: 2, ...(roll.chance(0.5) && { sound: { role: 'voice' } }) })
      for (let shot = 0; at < end; shot++) {
        const size = Math.min(end - at, frames(1, 4))
        const isPhoto = roll.chance(0.4)
        const item = bring(isPhoto ? 'image' : 'video', `shot ${index}${shot}`, isPhoto ? 0 : 12)
        const clips = isPhoto ? [{ ...clipsOf([item], fps, at, 1)[0]!, end_frame: at + size }] : part(item, at, size, 1)
        for (const clip of clips) put(clip, { source_offset: clips[0]!.source_offset })
        at += size
      }
    }
    screens.push({ id: `screen-${index}`, name: `${index}`, start_frame: start, end_frame: at } as Screen)
  }
  let scene: Scene = { ...blank(`${seed}`), fps, total_frames: at, tracks, screens: roll.chance(0.3) ? screens : [] }
  const films = tracks.filter(({ kind, layer }) => kind === 'media' && layer === 1)
  if (roll.chance(0.5)) scene = setSpeed([roll.of(films).id], { speed: roll.of([0.5, 1.5, 2]) })(scene)
  if (roll.chance(0.8)) {
    const words = passagesIn(scene, media).flatMap(({ words }) => words ?? [])
    scene = putCaptions(words, usualDivision, {})(scene)
  }
  const effect = foundOf('whoosh', 0.6)
  media.push(effect.media)
  scene = putEffects(
    new Map([['whoosh', effect]]),
    hits.map(frame => ({ key: 'whoosh', frame })),
  )(scene)
  if (roll.chance(0.8)) {
    const song = foundOf('song', at / fps + roll.of([-5, 0, 20]))
    media.push(song.media)
    scene = roll.chance(0.5)
      ? putMusic(song, {})(scene)
      : { ...scene, tracks: [...scene.tracks, { ...clipsOf([song.media], fps, 0)[0]!, layer: 5 }] }
  }
  scene = putTransition(
    films.flatMap(({ id }) => (roll.chance(0.3) ? [id] : [])),
    {},
  )(scene)
  const strap = scene.tracks.find(({ module_id }) => module_id === 'name-strap')
  const under = strap && films.find(one => one.start_frame <= strap.start_frame && strap.start_frame < one.end_frame)
  if (under && roll.chance(0.4)) scene = link([strap.id, ...linkedWith(scene, [under.id])], true)(scene)
  return { scene, media }
}
