// Runs modules that consist of markup, styles, and a script that is called for each picture.
import { fxFor } from '../libs/fx'
import { mark } from '../parts'
import { compile } from '../host'
import type { Host, Played } from '../played'
import type { Field, Media, Module, Warning } from '../protocol'
import { build, namesIn, type Built, type Making } from './build'
import { cleanMarkup, cleanSheet } from './clean'
import type { Scope } from './expression'
import { fit } from './fit'
import { sizesFor } from './given'
import { looks } from './looks'
import { back, ease, inSpace, show } from './motion'

export interface Around {
  mediaOf: (id: string) => Media | undefined // files can be added while the clip is shown
  span: () => number // in frames. Changes if the clip is shortened
  font?: string // the scene's
  moving?: ReadonlySet<string> // names of values with curves
}

export class PaneError extends Error {
  constructor(
    readonly pane: Warning['pane'],
    message: string,
    readonly line: number | null,
  ) {
    super(message)
  }
}

const base = new CSSStyleSheet()
base.replaceSync(looks)

const usual = 'Pretendard, system-ui, sans-serif'

// Only fonts, colours and numbers become variables: texts must not get into style sheets.
function writeVariables({ style }: HTMLElement, fields: Field[], params: Scope, font?: string) {
  const own = font ? `"${font}", ${usual}` : usual
  for (const { key, field_type } of fields) {
    const value = params[key]
    if (field_type === 'font') style.setProperty(`--${key}`, value && value !== '시스템' ? `"${value}", ${own}` : own)
    else if (field_type === 'color' || field_type === 'number') style.setProperty(`--${key}`, `${value ?? ''}`)
  }
}

export function playTemplate(module: Module, host: Host, around: Around): Played {
  const { html = '', css = '', js = '', params_schema: fields } = module,
    { width, height, fps, domLayer } = host,
    { moving = new Set() } = around,
    unit = Math.min(width, height) / 100
  const making: Making = {
    fps,
    unit,
    picture(value) {
      const media = around.mediaOf(value)
      if (media) return media.kind === 'image' ? media.url : '' // an <img> would read a whole film into memory
      return /^(data:image\/|blob:|http:\/\/127\.0\.0\.1:)/.test(value) ? value : ''
    },
    fail(text, fault) {
      const at = html.indexOf(text)
      throw new PaneError('html', (fault as Error).message, at < 0 ? null : html.slice(0, at).split('\n').length)
    },
  }
  const content = cleanMarkup(html),
    named = namesIn(content, making),
    tree = domLayer.getRootNode() as ShadowRoot
  tree.adoptedStyleSheets = [...tree.adoptedStyleSheets, base, cleanSheet(css)]
  const root = document.createElement('div')
  const size = sizesFor(width, height, unit, fps)
  root.className = `stage ${size.wide ? 'wide' : size.tall ? 'tall' : 'square'}`
  root.setAttribute(mark, '')
  for (const [name, value] of Object.entries({ '--u': unit, '--w': width, '--h': height }))
    root.style.setProperty(name, `${value}px`)
  domLayer.append(root)

  const { fx, release } = fxFor(host)
  let params: Record<string, unknown> = {},
    text = '',
    built: Built = { movers: [], fitting: [] },
    keep = {}

  // Returns the values that require new markup when they change. All others only change variables.
  const textual = () =>
    JSON.stringify(
      Object.entries(params).filter(([name]) => !name.startsWith('el_') && (named.has(name) || !moving.has(name))),
    )

  function rebuild() {
    release()
    keep = {}
    built = build(content, root, { ...size, ...params }, making)
    for (const { element, enter, exit } of built.movers)
      if ((inSpace(enter) || inSpace(exit)) && element.parentElement)
        element.parentElement.style.perspective = `${unit * 160}px`
    for (const element of built.fitting) fit(element, unit)
  }

  const run = js.trim()
    ? compile(...'t frame fps progress params $ $$ ease back clamp u W H root keep fx'.split(' '), js)
    : undefined
  let missed = ''
  const find = (selector: string) => {
      const found = root.querySelector(selector)
      if (!found) missed = selector
      return found
    },
    findAll = (selector: string) => [...root.querySelectorAll(selector)],
    clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

  return {
    update(next) {
      params = next
      writeVariables(root, fields, params, around.font)
      const now = textual()
      if (now !== text) rebuild()
      text = now
    },
    seek(frame, progress) {
      const time = frame / fps
      missed = ''
      try {
        run?.(time, frame, fps, progress, params, find, findAll, ease, back, clamp, unit, width, height, root, keep, fx)
      } catch (fault) {
        if (missed && fault instanceof TypeError && fault.message.includes('null'))
          fault.message = `‘${missed}’에 맞는 요소가 없습니다`
        throw fault
      }
      for (const mover of built.movers) show(mover, time, around.span() / fps, unit, params.leave !== false)
    },
    dispose() {
      release()
      root.remove()
    },
  }
}
