// Opens the test film and checks the viewer: which requests must work, and which must be refused.
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import { attach, type Screen, type Way } from './measure'

export interface Step {
  name: string
  ok: boolean
  answer: unknown
}

const document = <T>(name: string, args: object = {}) => call<T>('stage_document', { name, args })
const text = (failure: unknown) => {
  const { code, message, hint } = refusal(failure)
  return { code, message, hint }
}

export async function check(way: Way, screen: Screen, tell: (step: Step) => void): Promise<void> {
  async function step<T>(name: string, run: () => Promise<T>, refused = false): Promise<T> {
    try {
      const answer = await run()
      tell({ name, ok: !refused, answer })
      return answer
    } catch (failure) {
      tell({ name, ok: refused, answer: text(failure) })
      if (!refused) throw failure
      return undefined as T
    }
  }
  const png = (frame: number, scale: number, finalQuality: boolean) => () =>
    call('stage_lab_png', { frame, scale, finalQuality })

  const path = await step('시험 영상 만들기', () => call('stage_lab_demo'))
  const revision = await step('열린 영상 읽기', async () => {
    const { revision, dirty } = await document<{ revision: number; dirty: boolean }>('stage_read')
    if (dirty) throw refusal('열린 영상에 저장하지 않은 변경이 있습니다. 먼저 저장하세요.')
    return revision
  })
  const opened = await step('시험 영상 열기', () =>
    document<{ revision: number }>('stage_open', { path, base_revision: revision }),
  )
  const viewer = await attach(way, screen)
  try {
    await step('뷰어가 새 영상을 알기', async () => {
      for (const end = Date.now() + 15000; Date.now() < end;) {
        const info = await viewer.configure({ source: 'document' })
        if (info.revision === opened.revision) return info
        await new Promise(resolve => setTimeout(resolve, 100))
      }
      throw refusal('뷰어가 새 영상을 알지 못합니다')
    })
    for (const frame of [0, 45, 119]) {
      await step(`${frame}번 그림으로 가기`, async () => {
        await call('stage_seek', { seconds: (frame + 0.5) / 30, scrubbing: false, seq: 0 })
        return viewer.until(shown => shown.frame === frame && shown.final)
      })
    }
    await step('재생', async () => {
      await call('stage_play', { bounds: null })
      const playing = await viewer.until(shown => shown.playing)
      await call('stage_pause')
      return playing
    })
    await step('가운데 누르기', () => call('stage_pick', { x: 960, y: 540, frame: 30 }))
    await step('바깥 누르기', () => call('stage_pick', { x: -5, y: -5, frame: 30 }))
    await step('그림 하나, 온 크기', png(60, 1, true))
    await step('그림 하나, 절반', png(60, 0.5, true))
    await step('그림 하나, 재생 품질', png(60, 0.5, false))
    await step('너무 큰 배율 거절', png(60, 1.5, true), true)
    await step('없는 그림 거절', png(100000, 1, true), true)
  } finally {
    await viewer.detach()
  }
}
