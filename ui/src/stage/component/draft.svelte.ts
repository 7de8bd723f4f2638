// The component that is being edited. It is stored until it is in the film, because its script may crash the page.
import type { EditorState } from '@codemirror/state'
import type { Component, ComponentEvent } from '../../native/commands'
import { call, closeChannel, openChannel } from '../../native/native'
import { ComponentFrame } from '../../frames/frame'
import { keepWritten, Pref, readWritten, store } from '../../kit/prefs.svelte'

export type Source = Required<Component>
export const newNumber = () => crypto.randomUUID().replaceAll('-', '')

export const begun = (project: { width: number; height: number; fps: Component['fps'] }): Source => ({
  name: 'HTML 구성요소',
  html: '<h1>안녕하세요</h1>\n',
  css: `body {
  display: grid;
  place-items: center;
  font-family: "Pretendard Variable", sans-serif;
  color: white;
}
h1 {
  font-size: 120px;
  animation: rise 1s ease-out both;
}
@keyframes rise {
  from { opacity: 0; transform: translateY(60px); }
}
`,
  script: '',
  video: null,
  width: project.width,
  height: project.height,
  fps: project.fps,
  frames: Math.max(1, Math.round((3 * project.fps.num) / project.fps.den)),
  motion_blur: { enabled: false, samples: 4, angle: 180 },
  mode: 'animated',
  events: [],
})

const complete = (source: Component): Source => ({
  video: null,
  motion_blur: { enabled: false, samples: 4, angle: 180 },
  mode: 'animated',
  events: [],
  ...source,
})

export class Draft {
  source = $state.raw<Source>() as Source
  states = new Map<string, EditorState>() // the undo steps of its code
  #saved: string
  #key: string
  readonly changed = $derived.by(() => JSON.stringify(this.source) !== this.#saved)

  constructor(source: Component, key: string) {
    const whole = complete(source)
    this.#saved = JSON.stringify(whole)
    this.#key = `component ${key}`
    const kept = readWritten<Component>(this.#key) ?? this.#keptBefore()
    this.source = kept ? complete(kept) : whole
  }
  // Earlier versions of this program kept it under another name.
  #keptBefore(): Component | null {
    const kept = new Pref<Component | null>(this.#key, null).value
    if (kept) keepWritten(this.#key, kept)
    store(this.#key, null)
    return kept
  }
  set(change: Partial<Source>) {
    this.source = { ...this.source, ...change }
    keepWritten(this.#key, this.source)
  }
  reset() {
    this.source = JSON.parse(this.#saved) as Source
    this.forget()
  }
  forget = () => keepWritten(this.#key, null)
}

// Measures the position of each event's element at the time of the event.
export async function measureEvents(source: Component, holder: HTMLElement): Promise<ComponentEvent[]> {
  const events = source.events ?? []
  if (source.mode !== 'linked' || !events.length) return events
  const { fps } = source,
    last = source.frames - 1
  const frame = await ComponentFrame.open(source, holder)
  try {
    const measured = new Map<string, ComponentEvent>()
    for (const event of [...events].sort((a, b) => a.time - b.time)) {
      const index = Math.min(last, Math.round((event.time * fps.num) / fps.den)),
        time = (index * fps.den) / fps.num
      const anchors = await frame.draw(time, { measure: true })
      const point = anchors?.[event.anchor]
      if (!point) throw new Error(`‘${event.name}’ 이벤트의 요소가 HTML에 하나만 있어야 합니다`)
      measured.set(event.id, { ...event, time, point })
    }
    return events.map(event => measured.get(event.id)!)
  } finally {
    frame.close()
  }
}

// Returns the path of the component's film. `progress` gets the share that has been drawn.
export async function render(source: Component, id: string, progress: (share: number) => void): Promise<string> {
  const channel = openChannel(frames => progress(Number(frames) / source.frames))
  try {
    return await call('stage_html_render', { source, id, progress: channel })
  } finally {
    closeChannel(channel)
  }
}
