// Recently used sounds, which are shown to agents first.
import { Pref } from '../../kit/prefs.svelte'

const most = 30
const keys = new Pref<string[]>('sound-recent', [])
export const recentSounds = () => keys.value
export const usedSound = (key: string) =>
  (keys.value = [key, ...keys.value.filter(other => other !== key)].slice(0, most))
