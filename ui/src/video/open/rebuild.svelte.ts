// Makes films that imitate videos of the library. A model needs minutes for this, and continues if the page changes.
import { SvelteSet } from 'svelte/reactivity'
import { floating } from '../../kit/floating/floating.svelte'
import { router } from '../../kit/router.svelte'
import { buildFromVideo } from '../../timeline/words/video'
import { complain } from '../faults'

export const building = new SvelteSet<string>() // IDs of videos

export const openBuilt = (id: string) => router.go(`/editor?project=${encodeURIComponent(id)}`)

export async function rebuild(id: string) {
  if (building.has(id)) return
  building.add(id)
  const here = router.path + router.query
  try {
    const { skipped_modules } = await buildFromVideo(id)
    // Doesn't switch to the film if the user has gone elsewhere.
    if (router.path + router.query === here) openBuilt(id)
    else floating.say('영상의 짜임으로 새 영상을 만들었습니다', { name: '열기', run: () => openBuilt(id) })
    for (const { id, title, reason } of skipped_modules)
      floating.complain(`새 모듈을 쓰지 못했습니다: ${title || id}. ${reason}`)
  } catch (failure) {
    complain(failure)
  }
  building.delete(id)
}
