import { offer } from '../kit/floating/offer.svelte'
import { travel } from './actions/history'
import { film } from './film.svelte'

export const offerBack = (text: string) =>
  offer(
    text,
    () => film.revision,
    () => travel('stage_undo'),
  )
