// Says what was deleted and offers to restore it, until something else changes: then `state` returns another value.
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
