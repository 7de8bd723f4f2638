// Steps through the film's history, and shows what they change.
import { film } from '../film.svelte'
import { frameAt, secondsOf } from '../document/time'
import { player } from '../playing/player.svelte'
import { timeAfter } from '../playing/revisit'

let left: { project: typeof film.project; scene: typeof player.seenScene; seconds: number } | null = null
let running = 0

export async function travel(...step: Parameters<typeof film.move>) {
  // Several fast steps are one way.
  if (!running++) left = { project: film.project, scene: player.seenScene, seconds: player.seconds }
  await film.move(...step)
  if (--running || !left?.scene || player.playing) return
  const { fps } = film.project
  const frame = frameAt(timeAfter(left.project, film.project, left.scene, left.seconds, secondsOf(1, fps)), fps)
  if (frame !== player.frame) player.seek(frame)
}
