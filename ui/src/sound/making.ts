// Makes sounds from descriptions. Each has a row of its own meanwhile.
import { floating } from '../kit/floating/floating.svelte'
import { router } from '../kit/router.svelte'
import type { SoundAsk } from '../native/commands'
import { call } from '../native/native'
import { library } from './library.svelte'
import { pages } from './pages'
import { player } from './player.svelte'
import { kindNames, type Kind } from './sounds'
import { voices } from './voices.svelte'

const working: Record<Kind, [about: string, failed: string]> = {
  sfx: ['만드는 중, 보통 10초 안팎', '만들지 못함'],
  bgm: ['만드는 중, 보통 1분 안팎', '만들지 못함'],
  voice: ['읽는 중', '읽지 못함'],
}

export async function make(ask: SoundAsk & { kind: Kind }, reader = '') {
  const [about, failed] = working[ask.kind]
  const title = ask.title?.trim() || ask.text.trim().replace(/\s+/g, ' ').slice(0, 28)
  let made = ''
  await library.work({ kind: ask.kind, title, about, failed }, async () => {
    const { sound, reused } = await call('sound_make', { ask })
    if (reader) voices.note(sound.key, reader)
    made = library.current = sound.key
    // The result may be an existing sound that was described in other words.
    if (reused)
      floating.say(`이미 있는 ${kindNames[ask.kind]}: “${sound.title}”`, {
        name: '새로 만들기',
        run: () => void make({ ...ask, fresh: true }, reader),
      })
  })
  // Plays the sound for the user who waited for it.
  const sound = library.sounds.find(({ key }) => key === made)
  if (sound && !player.playing && pages.some(([path]) => path === router.path)) player.play(sound)
}
