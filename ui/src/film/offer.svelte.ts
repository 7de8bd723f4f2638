import { offer } from '../kit/floating/offer.svelte'
import { film } from './film.svelte'

export const offerBack = (text: string) =>
  offer(
    text,
    () => film.revision,
    () => film.move('stage_undo'),
  )
