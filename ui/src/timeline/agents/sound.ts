// Adds sound to the film: finds and makes sounds, places them, and aligns cuts with the music.
import type { SoundRecipe } from '../../native/commands'
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import { library } from '../../sound/library.svelte'
import { find, musicKey, type Kind, type Sound } from '../../sound/sounds'
import { voices } from '../../sound/voices.svelte'
import { rhythm } from '../direction/beats'
import { cuesOf } from '../direction/cues'
import { direction, type SoundWish } from '../direction/direction.svelte'
import { bringSounds } from '../direction/finding'
import { addSounds, soundClip } from '../direction/laying'
import { montage } from '../direction/montage'
import { effectsOf, scoreOf } from '../direction/pairs'
import { recentSounds, usedSound } from '../direction/recent'
import { cutToBeats, everyBeat } from '../scene/edits/beats'
import { duckMusic, usualDuck } from '../scene/edits/ducking'
import { lanesOf } from '../scene/lanes'
import { lengthOf } from '../scene/media'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import { selection } from '../scene/selection.svelte'
import { actionOf } from './actions'
import { change, difference, inThisFilm, knownClips, pressed } from './change'

interface Args extends SoundWish {
  action: string
  query?: string
  kind?: Kind
  only?: 'favorites' | 'recent'
  on?: boolean
  text?: string
  title?: string
  seconds?: number
  fresh?: boolean
  at?: number
  role?: Kind
  cue?: string
  sfx?: boolean
  bgm?: boolean
  level?: number
  attack?: number
  release?: number
  voice_ids?: string[]
  music_ids?: string[]
  trigger?: string
  triggers?: string[]
  offset_ms?: number
  pinned?: boolean
  every?: number
  track_ids?: string[]
}

function needed<T>(value: T | undefined, name: string): T {
  if (value === undefined || value === '') throw new Error(`적어 주세요: ${name}`)
  return value
}
const clamped = (value: number, [low, high]: [number, number]) => Math.max(low, Math.min(high, value))

// ---- The library

const rowOf = ({ key, kind, title, about, tags, seconds, hit, bpm }: Sound) => ({
  ...{ key, kind, title, about, tags, seconds },
  ...(hit && { hit }),
  ...(bpm && { bpm }),
  ...(library.isFavourite(key) && { favorite: true }),
  ...(recentSounds().includes(key) && { recent: true }),
})
async function list({ query = '', kind, only }: Args) {
  await library.read()
  if (library.fault) throw new Error(library.fault)
  const recent = recentSounds()
  const rank = ({ key }: Sound) =>
    library.isFavourite(key) ? -1 : recent.includes(key) ? recent.indexOf(key) : Infinity
  const sounds = find(library.sounds, query)
    .filter(sound => !kind || sound.kind === kind)
    .filter(({ key }) => !only || (only === 'favorites' ? library.isFavourite(key) : recent.includes(key)))
    .sort((a, b) => (rank(a) === rank(b) ? 0 : rank(a) - rank(b)))
  const moods = library.list!.moods.map(({ id, title, about, bpm }) => ({ id, title, about, bpm }))
  return { sounds: sounds.map(rowOf), moods, voice_service: library.list!.eleven }
}
async function favorite({ key, on = true }: Args) {
  await list({ action: 'list' })
  const sound = library.sounds.find(sound => sound.key === needed(key, 'key'))
  if (!sound) throw new Error(`없는 소리예요: ${key}`)
  library.favour(sound.key, on)
  return rowOf(sound)
}
async function listVoices() {
  await voices.read()
  if (voices.fault && !voices.list.length) throw new Error(voices.fault)
  return { voices: voices.list, chosen: voices.chosen?.id ?? null, ...(voices.fault && { problem: voices.fault }) }
}
async function generate({ kind = 'sfx', text, seconds, title, voice, speed, fresh }: Args) {
  const reader = kind === 'voice' ? (voice ?? (await listVoices()).chosen ?? undefined) : undefined
  const { sound, reused } = await call('sound_make', {
    ask: {
      ...{ kind, text: needed(text, 'text') },
      ...(seconds !== undefined && { seconds }),
      ...(title && { title }),
      ...(reader && { voice: reader }),
      ...(speed !== undefined && { speed }),
      ...(fresh && { fresh }),
    },
  })
  await library.read()
  const { key, seconds: length, hit } = sound
  return { key, kind, title: sound.title, seconds: length, hit, reused }
}

// ---- Sounds for movements

const recipeList = async ({ trigger, triggers = [] }: Args) => {
  const wanted = [...triggers, ...(trigger ? [trigger] : [])]
  const all = await call('sound_recipes')
  const fits = ({ trigger_id }: SoundRecipe) => !wanted.length || wanted.includes(trigger_id)
  const rows = all.filter(fits).map(recipe => ({ ...recipe, score: scoreOf(recipe) }))
  return { recipes: rows.sort((a, b) => b.score - a.score) }
}
async function saveRecipe(args: Args) {
  const { key, trigger, triggers = [], volume, offset_ms = 0, pinned = false } = args
  const wanted = [...new Set([...triggers, ...(trigger ? [trigger] : [])])]
  if (!wanted.length) throw new Error('적어 주세요: trigger')
  const sound_key = (await call('sound_get', { key: needed(key, 'key'), count: false })).key
  const pair = { sound_key, gain: volume ?? 0.7, offset_ms, kept: 1, removed: 0, pinned }
  await call('sound_learn', { items: wanted.map(trigger_id => ({ ...pair, trigger_id })) })
  return recipeList({ action: 'recipes', triggers: wanted })
}

// ---- Adding sounds to the film

async function cues({ density }: Args) {
  const recipes = await call('sound_recipes')
  const all = cuesOf(reel.scene, reel.moduleOf, density)
  const effects = new Map(effectsOf(all, recipes).map(effect => [`${effect.cue} ${effect.frame}`, effect.key]))
  return {
    cues: all.map(({ frame, trigger, clip, what }) => ({
      ...{ frame, trigger, track_id: clip, what },
      sound: effects.get(`${clip} ${frame}`) ?? null,
    })),
  }
}

async function add(args: Args) {
  const { at = playhead.frame, volume, fade_in, fade_out, offset_ms, cue, trigger } = args
  let key = needed(args.key, 'key')
  const { fps, total_frames } = reel.scene
  // Music without a length is made for the rest of the film.
  const [kind, mood, length] = key.split(':')
  let skip = 0
  if (kind === 'bgm' && mood && !length) {
    key = musicKey(mood, (total_frames - at) / fps)
    if (at <= 0) ({ key, skip } = await library.opening(key))
  }
  const { found, faults } = await inThisFilm(bringSounds(reel.id!, [key]))
  const sound = found.get(key)
  if (!sound) throw new Error(faults.join(' · ') || `없는 소리예요: ${key}`)
  await reel.readMedia()
  const known = library.sounds.find(sound => sound.key === args.key)?.kind
  const role = args.role ?? known ?? (kind === 'bgm' ? 'bgm' : 'sfx')
  const spot = { role, at: Math.max(0, Math.round(at)), skip, volume, fade_in, fade_out, offset_ms, cue, trigger }
  const clip = soundClip(sound, spot, reel.scene)
  usedSound(args.key!)
  return change('소리 놓기', scene => {
    const next = addSounds([clip])(scene)
    return role === 'bgm' ? duckMusic([clip.id])(next) : next
  })
}

// Reports what couldn't be done together with what was.
async function laid(run: () => Promise<string[]>) {
  const before = reel.scene
  let going: Promise<string[]> | undefined
  pressed(() => (going = run()))
  const problems = await going!
  const answer = difference(before, reel.scene)
  if (problems.length && !answer.changed) throw new Error(problems.join(' · '))
  return { ...answer, ...(problems.length && { problems }) }
}
async function layEffects(args: Args) {
  const answer = await laid(() => direction.lay('sfx', args))
  return answer.changed ? answer : { ...answer, hint: "달라진 것이 없어요. action='cues' 로 들어갈 곳을 보세요" }
}
async function direct(args: Args) {
  // Whoever sends lines wants to hear them, even in a voice of the computer.
  const voice = args.voice ?? (args.lines?.length ? ((await listVoices()).chosen ?? undefined) : undefined)
  return laid(() =>
    direction.lay('all', { ...args, ...(voice && { voice }) }, [
      ...(args.sfx === false ? ['sfx' as const] : []),
      ...(args.bgm === false ? ['bgm' as const] : []),
    ]),
  )
}
const duck = ({ level = usualDuck.level, attack = usualDuck.attack, release = usualDuck.release, ...args }: Args) =>
  laid(() =>
    direction.duck(
      { level, attack: clamped(attack, [0, 10]), release: clamped(release, [0, 10]) },
      { ...(args.music_ids && { musicIds: args.music_ids }), ...(args.voice_ids && { voiceIds: args.voice_ids }) },
    ),
  )

// ---- Beats

async function beats({ music_ids }: Args) {
  const { clip, bpm, sure, beats } = await rhythm(music_ids)
  const lane = lanesOf(reel.scene).findLast(({ media }) => media)
  return {
    ...{ music_id: clip.id, bpm, sure, beats: beats.map(({ frame }) => frame) },
    bars: beats.filter(({ bar }) => bar).map(({ frame }) => frame),
    cuts: lane?.clips.slice(1).map(({ id, start_frame }) => ({ track_id: id, frame: start_frame })) ?? [],
  }
}
const stepOf = ({ every = 1 }: Args) => clamped(Math.round(every), [1, 64])
async function cutToBeat(args: Args) {
  const frames = everyBeat((await inThisFilm(rhythm(args.music_ids))).beats, stepOf(args))
  return change('컷을 박자에 맞추기', cutToBeats(frames, lengthOf))
}
async function makeMontage(args: Args) {
  const ids = knownClips(args.track_ids ?? selection.ids)
  if (!ids.length) throw new Error('track_ids 를 적거나 에디터에서 클립을 골라 주세요')
  const frames = (await inThisFilm(rhythm(args.music_ids))).beats.map(({ frame }) => frame)
  return change('박자에 맞춘 몽타주', montage(ids, frames, stepOf(args), lengthOf))
}

const actions: Record<string, (args: Args) => unknown> = {
  list,
  favorite,
  voices: listVoices,
  cues,
  generate,
  add,
  direct,
  sfx: layEffects,
  bgm: args => laid(() => direction.lay('bgm', args)),
  voice: args => laid(() => direction.lay('voice', args)),
  duck,
  beats,
  cut_to_beat: cutToBeat,
  montage: makeMontage,
  recipes: recipeList,
  save_recipe: saveRecipe,
}
const numbers = [
  'at',
  'seconds',
  'speed',
  'gap',
  'volume',
  'fade_in',
  'fade_out',
  'level',
  'attack',
  'release',
  'offset_ms',
  'every',
] as const

export async function manageSound(args: Args) {
  const run = actionOf(actions, args.action)
  for (const name of numbers)
    if (args[name] !== undefined && !Number.isFinite(args[name])) throw new Error(`${name} 은(는) 숫자여야 해요`)
  if (reel.failure) throw new Error(reel.failure)
  try {
    return await run(args)
  } catch (failure) {
    throw new Error(refusal(failure).message)
  }
}
