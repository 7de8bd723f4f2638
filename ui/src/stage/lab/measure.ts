// Measures how fast frames reach the page in each way, with the moving test picture.
import type { ViewerConfig } from '../../native/commands'
import { readHead, headSize, type FrameHead } from '../../native/frames'
import { call, closeChannel, openChannel, shell } from '../../native/native'

export interface Way {
  name: string
  transport: ViewerConfig['transport']
  beneath?: boolean
}
export interface Row {
  way: string
  fps: number
  skipped: number
  late: number
  scrub: number
}
type Event = { kind: 'frame' } | { kind: 'error'; message: string } | { kind: 'state' | 'info' }
type Shown = FrameHead & { at: number }
export interface Screen {
  show(pixels: ArrayBuffer, head: FrameHead): unknown
  place(channel: { channel: number }): unknown // for pictures that the program draws beneath the page
}

const size = { projectWidth: 1920, projectHeight: 1080 }
const settings = {
  source: 'pattern',
  ...size,
  draftScale: 1,
  playFinal: true,
  freeRun: false,
  maxInflight: 2,
  jpegQuality: 80,
} as const
const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

export const median = (numbers: number[]) => [...numbers].sort((a, b) => a - b)[numbers.length >> 1] ?? NaN

async function fetchFrame({ transport }: Way): Promise<ArrayBuffer> {
  if (transport !== 'protocol') return call('stage_take_frame')
  return (await fetch('stage://localhost/frame')).arrayBuffer()
}

// Opens a viewer that shows frames sent in one way, and records when each arrives.
export async function attach(way: Way, screen: Screen) {
  const shown: Shown[] = []
  let failure: Error | null = null
  let busy = Promise.resolve()
  async function take(packet: ArrayBuffer) {
    const head = readHead(packet)
    if (!head) return
    if (!way.beneath) await screen.show(packet.slice(headSize), head)
    shown.push({ ...head, at: Date.now() })
    call('stage_ack').catch(() => {})
  }
  const next = (packet: () => Promise<ArrayBuffer> | ArrayBuffer) => {
    busy = busy
      .then(async () => take(await packet()))
      .catch(reason => {
        failure = reason
      })
  }
  const events = openChannel((event: Event) => {
    if (event.kind === 'frame') next(() => fetchFrame(way))
    else if (event.kind === 'error') failure = new Error(event.message)
  })
  const frames = openChannel((packet: ArrayBuffer) => next(() => packet))
  const configure = (more: Partial<ViewerConfig> = {}) =>
    call('stage_configure', { config: { ...settings, transport: way.transport, ...more } })
  // Returns the first frame that fits, or throws the error that arrives instead.
  async function until(fits: (frame: Shown) => boolean, limit = 5000) {
    for (const end = Date.now() + limit; Date.now() < end; await wait(2)) {
      if (failure) throw failure
      const found = shown.find(fits)
      if (found) return found
    }
    throw new Error('그림이 오지 않았습니다')
  }
  await configure()
  if (way.beneath) await screen.place(frames)
  await call('stage_attach', { events, frames })
  return {
    shown,
    until,
    configure,
    async detach() {
      await call('stage_pause')
      closeChannel(events)
      closeChannel(frames)
      if (way.beneath) await shell('remove_picture', frames)
    },
  }
}

export async function measure(way: Way, screen: Screen, time = 2000): Promise<Row> {
  const viewer = await attach(way, screen)
  const { shown, until, configure } = viewer
  const play = async () => {
    shown.length = 0
    await call('stage_play', { bounds: null })
    await wait(time)
    await call('stage_pause')
    return shown.filter(frame => frame.playing)
  }
  try {
    await until(() => true)
    await configure({ freeRun: true })
    const free = await play()
    await configure()
    const timed = await play()
    const answers: number[] = []
    for (let seq = 1; seq <= 12; ++seq) {
      const asked = Date.now()
      await call('stage_seek', {
        seconds: ((seq * 37) % 100) / 10,
        scrubbing: true,
        seq: (Math.floor(asked / 1000) % 1e6) * 100 + seq,
      })
      answers.push((await until(frame => frame.at >= asked && frame.seq % 100 === seq)).at - asked)
    }
    return {
      way: way.name,
      fps: (free.length / time) * 1000,
      skipped: timed.at(-1)?.dropped ?? 0,
      late: median(timed.map(frame => frame.at - frame.sent)),
      scrub: median(answers),
    }
  } finally {
    await viewer.detach()
  }
}
