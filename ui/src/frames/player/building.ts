// Starts a clip's module and passes it new values.
import type { Clip, Scene } from '../../timeline/scene/scene'
import { begin, failed, forgetFailure, ranTooLong, settle } from '../inside'
import { valuesAt } from './curves'
import { lineOf, makeHost, playCode } from './host'
import type { Layer } from './layer'
import { spanOf } from './moment'
import type { Media, Module, Problem } from './protocol'
import { PaneError, playTemplate } from './template/template'

export function problemOf(
  clip: Clip,
  module: Module | undefined,
  phase: Problem['phase'],
  fault: unknown,
  frame?: number,
): Problem {
  const code = (module?.format === 'html' ? module.js : module?.code_js) ?? '',
    { pane, line } = fault instanceof PaneError ? fault : { pane: 'js' as const, line: lineOf(fault, code) }
  return {
    clip: clip.id,
    phase,
    pane,
    line,
    message: String((fault as Error)?.message ?? fault).slice(0, 500),
    ...(frame !== undefined && { frame }),
    ...(ranTooLong() && { loop: true }),
  }
}

export function tellValues(layer: Layer, seconds: number) {
  const { told, values, played } = layer,
    now = valuesAt(values, seconds),
    names = Object.keys(now)
  if (told && names.length === Object.keys(told).length && names.every(name => now[name] === told[name])) return
  played!.update(now)
  layer.told = now
}

export async function buildModule(
  layer: Layer,
  module: Module,
  { fps, font_family }: Scene,
  mediaOf: (id: string) => Media | undefined,
  patience: number,
) {
  const { root, width, height, values } = layer,
    host = (layer.host = makeHost(root, width, height, fps))
  let phase: Problem['phase'] = 'mount'
  forgetFailure()
  begin(patience)
  try {
    layer.played =
      module.format === 'html'
        ? playTemplate(module, host, {
            mediaOf,
            span: () => spanOf(layer.clip, fps),
            moving: new Set(values.moving.map(({ id }) => id)),
            ...(font_family && { font: font_family }),
          })
        : playCode(module.code_js, host, valuesAt(values, 0))
    phase = 'params'
    tellValues(layer, 0)
    phase = 'mount'
    await settle() // until rejected promises are reported
    if (failed() !== undefined) throw new Error(failed())
  } catch (fault) {
    if ((fault as Error)?.name === 'SyntaxError') phase = 'syntax'
    layer.problem = problemOf(layer.clip, module, phase, fault)
  }
  forgetFailure()
}
