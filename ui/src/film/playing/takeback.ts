// Takes back the user's last edit if the film can't be drawn since then. The program refuses such edits beforehand, except
// for the few that only turn out in a picture, such as one that is too large.
import { untrack } from 'svelte'
import { floating } from '../../kit/floating/floating.svelte'
import { film } from '../film.svelte'
import { whyUndrawable } from '../document/undrawable'
import { player } from './player.svelte'

let failed = false
export function takeBack() {
  const { failure } = player
  const isNew = !!failure && !failed
  failed = !!failure
  if (!isNew || failure.code !== 'engine') return
  // The picture may fail before the edit's answer is here. `film.mine` is set directly after that.
  untrack(() => film.arrived.then(() => setTimeout(() => check(failure.message))))
}
async function check(why: string) {
  const { mine } = film
  if (!player.failure || mine !== film.revision || player.drawnRevision >= mine) return
  await film.move('stage_undo')
  floating.complain(whyUndrawable(why))
}
