// Shows a component in a frame of its own.
import { componentSeconds } from '../film/edits/links'
import type { Component } from '../native/commands'
import { call } from '../native/native'
import { fontsFor } from './fonts'
import { guardScript, newQuestion } from './guard'
import { kindOf } from './particles'
import type { Anchors, ComponentDraw, Init } from './protocol'
import { openSandbox, type Sandbox } from './sandbox'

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
  #last = -1 // seconds

  private constructor(
    readonly component: Component,
    readonly sandbox: Sandbox,
  ) {}

  // Stops scripts that take longer than `patience` ms for a picture, because the whole page is blocked meanwhile.
  static async open(component: Component, holder: HTMLElement, patience = 2000): Promise<ComponentFrame> {
    const { html, css, script, width, height, mode } = component
    const given = tracksFor(html)
    given.catch(() => {}) // reported below, where it is awaited
    const sandbox = await openSandbox('html', holder)
    try {
      Object.assign(sandbox.element.style, { width: `${width}px`, height: `${height}px` })
      const still = mode === 'static',
        question = newQuestion()
      const init: Init = {
        html,
        css: (await fontsFor(html + css + script)) + css,
        still,
        script: still ? '' : guardScript(script, question),
        question,
        width,
        height,
        tracks: await given,
        duration: componentSeconds(component),
        patience,
      }
      await sandbox.ask({ init })
    } catch (error) {
      sandbox.close()
      throw error
    }
    return new ComponentFrame(component, sandbox)
  }

  // Whether the component's look depends on the background. All others are drawn without one.
  get blends() {
    const { html, css, script } = this.component
    return /mix-blend-mode|mixBlendMode/.test(html + css + script)
  }

  // Scripts can't go back in time. An earlier picture needs a new frame.
  canShow = (time: number) => time >= this.#last || !this.component.script || this.component.mode === 'static'

  async draw(
    at: number,
    { background = null, measure = false }: Partial<ComponentDraw> = {},
  ): Promise<Anchors | undefined> {
    const { mode, html, video: path } = this.component,
      time = mode === 'static' ? 0 : at
    const video = path && time !== this.#last && hasVideo(html) ? await videoFrame(path, time) : null
    const anchors = await this.sandbox.ask<Anchors | undefined>({ time, background, video, measure })
    this.#last = time
    return anchors
  }

  close = () => this.sandbox.close()
}
