// Adds sound to the open film: voices, music, effects, or everything in a single step that can be undone.
import { refusal } from '../../native/errors'
import type { EditorMediaEntry, SoundRecipe } from '../../native/commands'
import { call } from '../../native/native'
import { library } from '../../sound/library.svelte'
import { voices } from '../../sound/voices.svelte'
import { stillsOf } from '../export/drawing'
import { mapClips } from '../scene/clips'
import { duckMusic } from '../scene/edits/ducking'
import { settled } from '../scene/edits/length'
import { isMusic } from '../scene/lanes'
import { reel } from '../scene/reel.svelte'
import type { Clip, Duck, Edit, Scene } from '../scene/scene'
import { speech } from '../transcript/speech.svelte'
import { cuesOf, type Density } from './cues'
import { bringSounds } from './finding'
import { keyOf, putEffects, putMusic, putVoice, withoutMusic, type Music } from './put'
import { soundClip, type Role } from './laying'
import { scriptLines, starts, type Line } from './lines'
import { moodOf, toneOf } from './mood'
import { learn, remember } from './learning'
import { effectsOf } from './pairs'
import { noteSpeech, saidIn, saidWithoutWords, songUnder, unknownSounds } from './speech'

export interface SoundWish extends Music {
  density?: Density
  lines?: { text: string; at?: number }[]
  voice?: string // ID; otherwise the voice that was chosen last
  speed?: number
  gap?: number // seconds between two lines
}
// The edit to make once all sounds have been found. Missing ones are reported, and the rest is added anyway.
interface Part {
  edit: Edit
  faults: string[]
}
const nothing = (...faults: string[]): Part => ({ edit: scene => scene, faults })

const inTurn =
  (edits: readonly Edit[]): Edit =>
  scene =>
    edits.reduce((scene, edit) => settled(scene, edit(scene)), scene)

// ---- Effects

async function effects(scene: Scene, { density = 'normal', volume }: SoundWish): Promise<Part> {
  await learn(reel.scene).catch(() => {})
  const recipes = (await call('sound_recipes').catch(() => [])) as SoundRecipe[]
  const wanted = effectsOf(cuesOf(scene, reel.moduleOf, density), recipes)
  const { found, faults } = await bringSounds(
    scene.job_id,
    wanted.map(({ key }) => key),
  )
  const all = volume === undefined ? wanted : wanted.map(effect => ({ ...effect, volume }))
  return { edit: putEffects(found, all), faults }
}

// ---- Music

const looks = 5 // pictures of the film to analyse
async function seenMood(scene: Scene): Promise<string> {
  const frames = Array.from({ length: looks }, (_, at) => Math.floor(((at + 0.5) / looks) * scene.total_frames))
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 16
  const pen = canvas.getContext('2d', { willReadFrequently: true })!
  const pixels: number[] = []
  for (const url of await stillsOf(scene, frames, 64)) {
    const image = new Image()
    image.src = url
    await image.decode()
    pen.drawImage(image, 0, 0, 16, 16)
    pixels.push(...pen.getImageData(0, 0, 16, 16).data)
  }
  return moodOf(scene, toneOf(pixels))
}
// If a picture isn't available, uses the background's colour.
const groundMood = (scene: Scene) => {
  const value = parseInt(scene.background_color.slice(1, 7), 16) || 0
  return moodOf(scene, toneOf([value >> 16, (value >> 8) & 255, value & 255, 255]))
}

const hasOwnMusic = ({ tracks }: Scene) => tracks.some(clip => isMusic(clip) && !clip.muted && !clip.sound?.laid)

async function music(scene: Scene, wish: SoundWish): Promise<Part> {
  const mood = wish.key ? undefined : (wish.mood ?? (await seenMood(scene).catch(() => groundMood(scene))))
  const wanted: Music = { ...wish, ...(mood && { mood }) }
  const usual = keyOf(wanted, withoutMusic(scene))
  const { key, skip } = wish.key ? { key: usual, skip: 0 } : await library.opening(usual)
  const { found, faults } = await bringSounds(scene.job_id, [key])
  const sound = found.get(key)
  return sound ? { edit: putMusic(sound, { ...wanted, skip }), faults } : nothing(...faults)
}

// ---- Voices

const breath = 0.35 // seconds
const hurried = 0.1 // the same where the pictures are ahead

async function read(lines: readonly Line[], { voice, speed }: SoundWish, alone: boolean): Promise<[Line, string][]> {
  await Promise.all([library.list ?? library.read(), voices.known || voices.read()])
  // Nobody wants a synthetic voice in a film without having asked for it.
  if (!voice && !alone && !library.list?.eleven)
    throw refusal('ElevenLabs 키가 없어 목소리는 넣지 않았습니다. 소리 화면의 ‘연결’에서 넣을 수 있습니다')
  const reader = voice ?? voices.chosen?.id
  if (!reader) throw refusal(voices.fault || '읽을 목소리가 없습니다')
  const all: [Line, string][] = []
  const { turn } = direction
  for (const line of lines) {
    if (direction.turn !== turn) break // each line may cost money
    direction.read = [all.length, lines.length]
    const ask = { kind: 'voice', text: line.text, voice: reader, ...(speed && { speed }) }
    const { sound } = await call('sound_make', { ask })
    all.push([line, sound.key])
  }
  direction.read = null
  void library.read()
  return all
}
async function voice(scene: Scene, wish: SoundWish, alone: boolean): Promise<Part> {
  const own = wish.lines?.filter(({ text }) => text.trim()).map(({ text, at = 0 }) => ({ text, at: Math.round(at) }))
  const lines = own ?? scriptLines(scene, reel.moduleOf)
  if (!lines.length) return nothing(...(alone ? ['읽을 글이 없습니다'] : []))
  try {
    const said = await read(lines, wish, alone)
    const { found, faults } = await bringSounds(
      scene.job_id,
      said.map(([, key]) => key),
    )
    const there = said.flatMap(([{ at }, key]) => {
      const sound = found.get(key)
      return sound ? [{ at, sound, frames: Math.ceil(sound.media.duration * scene.fps) }] : []
    })
    const gap = Math.round((wish.gap ?? breath) * scene.fps)
    const least = Math.round((wish.gap ?? hurried) * scene.fps)
    const at = starts(there, { gap, least, end: scene.total_frames, early: Math.round(scene.fps) })
    const clips = there.map(({ sound }, index) =>
      soundClip(sound, { role: 'voice', at: at[index]!, laid: true, volume: wish.volume }, scene),
    )
    return clips.length ? { edit: putVoice(clips, reel.lengthOf), faults } : nothing(...faults)
  } catch (failure) {
    return nothing(refusal(failure).message)
  }
}

// ---- Speech in the film's own sounds

function saidBy(media: EditorMediaEntry) {
  const heard = speech.of(media)
  return !heard ? [] : speech.hasWords(media) ? saidIn(heard) : saidWithoutWords(heard)
}
// Where somebody is known to speak, pauses are enough, which are found without a speech model.
async function listen(scene: Scene, speaks = false): Promise<Part> {
  const media = new Set(unknownSounds(scene).flatMap(clip => reel.mediaOf(clip) ?? []))
  const faults = new Set<string>()
  for (const item of media) {
    if (!item.has_audio || item.missing) continue
    if (!speech.hasWords(item)) await speech.hear(item)
    // If all files fail for the same reason, it is reported once.
    if (!speech.hasWords(item) && speech.fault) faults.add(speech.fault.replace(`${item.name}: `, ''))
    if (speaks && !speech.of(item)) await speech.hear(item, false)
  }
  // Then the other sounds aren't missed, since nobody speaks there.
  if ([...media].some(item => !speech.hasWords(item) && saidBy(item).length)) faults.clear()
  return {
    edit: noteSpeech(reel.mediaOf, saidBy),
    faults: [...faults].map(
      fault =>
        `영상의 말소리에 맞춰 음악을 낮추지 못했습니다. ${fault}` +
        (speaks ? '' : '. 사람이 말하는 영상이면 모델 없이도 ‘말할 때 음악 낮추기’가 낮춥니다'),
    ),
  }
}

// ---- Everything together

export type LaidKind = Role | 'all'
const names: Record<LaidKind, string> = { all: '소리 깔기', voice: '목소리 깔기', bgm: '음악 깔기', sfx: '효과음 깔기' }

class Direction {
  working = $state<LaidKind | 'duck' | null>(null)
  read = $state.raw<[done: number, all: number] | null>(null) // progress in lines while a voice is reading
  turn = 0 // changes when the work is stopped

  async #run(kind: LaidKind | 'duck', label: string, plan: (scene: Scene) => Promise<Part>): Promise<string[]> {
    if (reel.failure) throw refusal(reel.failure)
    if (this.working) throw refusal('소리를 깔고 있습니다')
    const turn = ++this.turn
    const { id, byAgent } = reel
    this.working = kind
    try {
      const { edit, faults } = await plan(reel.scene)
      if (turn !== this.turn || id !== reel.id) return []
      await reel.readMedia()
      reel.change(label, edit, byAgent)
      remember(reel.scene)
      return faults
    } finally {
      if (turn === this.turn) this.working = this.read = null
    }
  }
  // Sounds that were found already stay in the library, but the film doesn't change.
  stop = () => {
    this.turn++
    this.working = this.read = null
  }

  // Returns what couldn't be done. `without` lists kinds to leave out when everything is added.
  lay = (kind: LaidKind, wish: SoundWish = {}, without: readonly Role[] = []): Promise<string[]> =>
    this.#run(kind, names[kind], async start => {
      const parts: Part[] = []
      // Each part sees the result of the previous ones. For example, a voice may make the film longer, and music must
      // fit that.
      const next = async (part: (scene: Scene) => Promise<Part>) => {
        const scene = inTurn(parts.map(({ edit }) => edit))(start)
        parts.push(await part(scene))
      }
      const wants = (role: Role) => (kind === role || kind === 'all') && !without.includes(role)
      if (wants('bgm')) await next(listen)
      // If people speak in the film, it needs no other voice.
      const speaks = (scene: Scene) => scene.tracks.some(({ sound }) => sound?.role === 'voice' && !sound.laid)
      if (wants('voice'))
        await next(async scene =>
          kind === 'all' && speaks(scene) && !wish.lines ? nothing() : voice(scene, wish, kind === 'voice'),
        )
      if (wants('bgm'))
        await next(async scene => (kind === 'all' && !wish.key && hasOwnMusic(scene) ? nothing() : music(scene, wish)))
      if (wants('sfx')) await next(scene => effects(scene, wish))
      return { edit: inTurn(parts.map(({ edit }) => edit)), faults: parts.flatMap(({ faults }) => faults) }
    })

  // `voiceIds` are clips to be treated as speech.
  duck = (
    duck: Duck,
    { musicIds, voiceIds = [] }: { musicIds?: readonly string[]; voiceIds?: readonly string[] } = {},
  ) =>
    this.#run('duck', '말할 때 음악 낮추기', async scene => {
      const { edit, faults } = voiceIds.length ? nothing() : await listen(scene, true)
      const hasWords = (clip: Clip) => {
        const media = reel.mediaOf(clip)
        return !!media && speech.hasWords(media)
      }
      const songs = musicIds ?? (voiceIds.length ? [] : songUnder(scene, hasWords))
      const named =
        (ids: readonly string[], role: Role): Edit =>
        scene =>
          mapClips(scene, clip => {
            if (!ids.includes(clip.id) || clip.kind !== 'audio' || clip.sound?.role === role) return clip
            const { said: _, ...sound } = clip.sound ?? {}
            return { ...clip, sound: { ...sound, role } }
          })
      const lowered: Edit = scene =>
        duckMusic(musicIds ?? scene.tracks.filter(isMusic).map(({ id }) => id), duck)(scene)
      return { edit: inTurn([named(voiceIds, 'voice'), named(songs, 'bgm'), edit, lowered]), faults }
    })
}
export const direction = new Direction()
