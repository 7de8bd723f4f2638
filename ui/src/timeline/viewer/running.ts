// Remembers which modules the picture is running. If they take too much memory or time, the program ends the page's process.
// The page that replaces it finds out here which modules caused this.
import { Pref } from '../../kit/prefs.svelte'
import { host } from '../../native/native'

const running = new Pref<string[]>('cut-running', [])

// Modules that ended the previous page.
export const ended = host.back ? running.value : []
running.value = []

export function note(modules: string[]) {
  if (modules.length !== running.value.length || modules.some((id, at) => id !== running.value[at]))
    running.value = modules
}
