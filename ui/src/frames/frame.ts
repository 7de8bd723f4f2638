// A component as a page shows it: in a frame that has no origin, no network, and nothing of the page but a port.
import { secondsOf } from '../film/links'
import type { Component } from '../native/commands'
import { call } from '../native/native'
import { fontsFor } from './fonts'
import { guardScript } from './guard'
import { kindOf } from './particles'
import type { Anchors, Draw, Init, Reply } from './protocol'

const maxWait = 15000

let runtime: Promise<{ text: string; hash: string }> | undefined
const loadRuntime = () =>
  (runtime ??= (async () => {
    const text = await (await fetch('/stage/html.js')).text()
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
    return { text, hash: btoa(String.fromCharCode(...new Uint8Array(digest))) }
  })())

// Everything that isn't named is refused, the network before all.
const policy = (hash: string) =>
  `default-src 'none'; script-src 'sha256-${hash}' 'unsafe-eval'; style-src 'unsafe-inline'; img-src data: blob:; font-src data: blob:; connect-src 'none'; worker-src 'none'; form-action 'none'; base-uri 'none'`

const tracks = new Map<string, Promise<Float32Array>>()
async function tracksFor(html: string): Promise<Record<string, Float32Array>> {
  const kinds = new Set([...html.matchAll(/data-particles\s*=\s*["']?([\w-]+)/g)].map(([, name]) => kindOf(name!)))
  return Object.fromEntries(
    await Promise.all(
      [...kinds].map(async kind => {
        if (!tracks.has(kind))
          tracks.set(
            kind,
            call('stage_html_particles', { kind }).then(bytes => new Float32Array(bytes)),
          )
        return [kind, await tracks.get(kind)!] as const
      }),
    ),
  )
}

export const hasVideo = (html: string) => /<video\b|\bdata-video\b/i.test(html)

async function videoFrame(path: string, seconds: number): Promise<ImageData> {
  const bytes = await call('stage_html_video', { path, seconds })
  const [width, height] = new Uint32Array(bytes, 0, 2) as unknown as [number, number]
  return new ImageData(new Uint8ClampedArray(bytes, 8), width, height)
}

export class ComponentFrame {
  readonly element = document.createElement('iframe')
  #port = new MessageChannel().port1
  #last = -1 // seconds
  #refuse = (_: Error) => {} // what is still being drawn

  private constructor(readonly component: Component) {}

  // A script that takes longer than `patience` for a picture is stopped: the page around it stands still meanwhile.
  static async open(component: Component, holder: HTMLElement, patience = 2000): Promise<ComponentFrame> {
    const frame = new ComponentFrame(component)
    try {
      await frame.#load(holder, patience)
    } catch (error) {
      frame.close()
      throw error
    }
    return frame
  }

  async #load(holder: HTMLElement, patience: number) {
    const { html, css, script, width, height, mode } = this.component
    const [{ text, hash }, given] = await Promise.all([loadRuntime(), tracksFor(html)])
    const { element } = this,
      { port1, port2 } = new MessageChannel()
    element.sandbox.add('allow-scripts')
    element.allow = "camera 'none'; microphone 'none'; geolocation 'none'; display-capture 'none'"
    element.inert = true
    element.style.cssText = `display: block; width: ${width}px; height: ${height}px; border: 0; background: none; color-scheme: light`
    element.srcdoc = `<!doctype html><html lang="ko"><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy(hash)}"></head><body><script>${text}</script></body></html>`
    await new Promise<unknown>(done => {
      element.onload = done
      holder.append(element)
    })
    element.contentWindow!.postMessage('html-port', '*', [port2])
    this.#port = port1
    const still = mode === 'static'
    const question = `goOn${crypto.randomUUID().replaceAll('-', '')}` // a name that the script can't take for itself
    const init: Init = {
      html,
      css: (await fontsFor(html + css + script)) + css,
      still,
      script: still ? '' : guardScript(script, question),
      question,
      width,
      height,
      tracks: given,
      duration: secondsOf(this.component),
      patience,
    }
    await this.#ask({ init })
  }

  #ask(message: { init: Init } | Draw): Promise<Anchors | undefined> {
    return new Promise((done, refuse) => {
      this.#refuse = refuse
      const late = setTimeout(() => refuse(new Error('HTML 프레임 응답 시간이 초과되었습니다')), maxWait)
      this.#port.onmessage = ({ data }: MessageEvent<Reply>) => {
        clearTimeout(late)
        'error' in data ? refuse(new Error(data.error)) : done(data.anchors)
      }
      this.#port.postMessage(message)
    })
  }

  // Then it looks another way over another background. All others are drawn over none.
  get blends() {
    const { html, css, script } = this.component
    return /mix-blend-mode|mixBlendMode/.test(html + css + script)
  }

  // Scripts can't go back: then a new frame is needed.
  canShow = (time: number) => time >= this.#last || !this.component.script || this.component.mode === 'static'

  async draw(at: number, { background = null, measure = false }: Partial<Draw> = {}): Promise<Anchors | undefined> {
    const { mode, html, video: path } = this.component,
      time = mode === 'static' ? 0 : at
    const video = path && time !== this.#last && hasVideo(html) ? await videoFrame(path, time) : null
    const anchors = await this.#ask({ time, background, video, measure })
    this.#last = time
    return anchors
  }

  close() {
    this.#refuse(new Error('closed'))
    this.#port.close()
    this.element.remove()
  }
}
