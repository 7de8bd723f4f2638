// Tries the modules that ran when the editor ended, each alone and in a window that nobody sees. Only those that this
// window can't show either stay off.
import { floating } from '../../kit/floating/floating.svelte'
import { refusal } from '../../native/errors'
import { call, host } from '../../native/native'
import { toDraw } from '../export/drawing'
import { reel } from '../scene/reel.svelte'
import { stopped, type Run } from './stopped.svelte'

async function isFaulty({ module, frame }: Run): Promise<boolean> {
  const { scene, modules } = reel
  const tracks = scene.tracks.filter(({ module_id }) => module_id === module)
  if (!tracks.length) return false
  const alone = { ...toDraw({ ...scene, tracks }), modules: modules.filter(({ id }) => id === module) }
  const { width, height } = scene
  return call('editor_stills', { scene: alone, frames: [frame], width, height, maxSize: 16 }).then(
    () => false,
    failure => refusal(failure).code === 'silent_window',
  )
}

// Whether the page ended here, and not on another page that was open before.
let isBack = host.back && performance.getEntriesByType('navigation')[0]?.name.includes('/editor?project=')
export async function tryDoubted() {
  if (isBack) floating.say('편집기가 멈춰서 다시 열었습니다. 영상은 그대로이고, 되돌리기는 여기서부터 다시 쌓입니다')
  isBack = false
  const film = reel.id
  for (const run of stopped.doubted.filter(run => run.film === film)) {
    const faulty = await isFaulty(run)
    if (reel.id !== film) return // tried when the film is opened again
    stopped.judge(run, faulty)
  }
}
