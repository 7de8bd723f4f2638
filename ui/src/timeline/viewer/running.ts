// Which modules the picture runs. They can take more memory or time than there is: then the program ends the page's
// process, and the page that comes back learns here what it was.
import { Pref } from '../../kit/prefs.svelte'
import { host } from '../../native/native'

const running = new Pref<string[]>('cut-running', [])

// They ended the page before this one.
export const ended = host.back ? running.value : []
running.value = []

export function note(modules: string[]) {
  if (modules.length !== running.value.length || modules.some((id, at) => id !== running.value[at]))
    running.value = modules
}
