// Says what has gone and offers it back, as long as nothing else has happened: `state` answers something else then.
import { floating } from './floating.svelte'

export function offer(text: string, state: () => unknown, back: () => void) {
  const before = state()
  const toast = floating.say(text, { name: '되돌리기', run: back })
  const stop = $effect.root(() => {
    $effect(() => {
      if (state() === before) return
      floating.drop(toast)
      stop()
    })
  })
  setTimeout(() => stop(), 7000)
}
