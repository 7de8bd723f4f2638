// Says what has gone and offers it back, as long as nothing else has happened.
import { floating } from '../kit/floating.svelte'
import { film } from './film.svelte'

export function offerBack(text: string) {
  const { revision } = film
  const toast = floating.say(text, { name: '되돌리기', run: () => film.move('stage_undo') })
  const stop = $effect.root(() => {
    $effect(() => {
      if (film.revision === revision) return
      floating.drop(toast)
      stop()
    })
  })
  setTimeout(() => stop(), 7000)
}
