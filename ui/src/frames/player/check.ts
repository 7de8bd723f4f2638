// Tries a module out at a few frames, without showing it, and reports errors and code that has no effect.
import type { Clip, Scene } from '../../timeline/scene/scene'
import { failed, forgetFailure, wait } from '../inside'
import type { Host } from './played'
import { threeOf } from './layer'
import { libsFor } from './libs'
import { Picture } from './picture'
import type { Check, Checked, Problem, Warning } from './protocol'
import { cleanMarkup, cleanSheet } from './template/clean'
import { strangersIn } from './template/strangers'

const usual = [0, 1, 30, 60, 120, 180] // the last frame is always tried, too
const maxFrames = 60

// Sorts the styles, because their order changes when they are set again.
const lookOf = (root: Element) =>
  root.innerHTML.replace(/ style="([^"]*)"/g, (_, style: string) => style.split(/;\s*/).sort().join(';'))

// If an unknown name is a member of `libs` or `host`, the message says so.
function plainly(message: string, host?: Host): string {
  const [, one, other] = message.match(/^(?:Can't find variable: (\w+)|(\w+) is not defined)$/) ?? []
  const name = one ?? other
  if (!name) return message
  const known = host && Object.entries({ libs: libsFor(host), host }).find(([, all]) => name in all)
  return `${name} 라는 이름이 없습니다${known ? `. ${known[0]}.${name} 로 쓰세요` : ''}`
}

export async function check(
  { module, params, frames, length = 240, at = 0 }: Check,
  beside: Picture,
): Promise<Checked> {
  const warnings: Warning[] = [],
    problems: Problem[] = []
  const warn = (warning: Warning) => void warnings.push(warning)
  const markup = module.format === 'html' ? cleanMarkup(module.html ?? '', warn) : undefined
  if (markup) cleanSheet(module.css ?? '', warn)
  const clip = { id: 'trial', label: '', module_id: module.id, kind: module.kind, layer: 2, start_frame: 0 } as Clip
  Object.assign(clip, { end_frame: length, params, keyframes: [], transform: null })
  const { scene, media, patience } = beside,
    tried: Scene = { ...scene, total_frames: length, tracks: [clip] },
    picture = new Picture({ scene: tried, modules: [module], media, shading: 'render', patience })
  picture.stage.style.opacity = '0' // not visible to the user
  const wanted = frames?.length
    ? frames.slice(0, maxFrames).map(frame => Math.min(length - 1, Math.max(0, frame)))
    : [...new Set([...usual, at].filter(frame => frame < length - 1)), length - 1].sort((a, b) => a - b)
  const looks = new Map<number, string>(),
    checked: number[] = []
  try {
    for (const frame of [...wanted, ...wanted.toReversed()]) {
      const { problems: found } = await picture.draw({ frame, speed: 0 })
      const host = module.format === 'html' ? undefined : picture.layers.get(clip.id)!.host
      for (const { clip: _, message, ...problem } of found)
        problems.push({ ...problem, message: plainly(message, host) } as Problem)
      if (!checked.includes(frame)) checked.push(frame)
      if (found.length) break
      const look = lookOf(picture.layers.get(clip.id)!.root)
      if (looks.has(frame) && looks.get(frame) !== look) {
        warn({
          pane: 'js',
          line: null,
          message: `같은 프레임(${frame})을 다시 그리면 그림이 달라요. 앞 프레임의 값에 더하지 말고 frame 으로만 계산하세요`,
        })
        break
      }
      looks.set(frame, look)
    }
    const layer = picture.layers.get(clip.id)!
    if (module.kind === 'camera' && !problems.length && (layer.root.childElementCount || threeOf(layer))) {
      const before = module.code_js.slice(0, Math.max(0, module.code_js.search(/threeScene|domLayer/)))
      problems.push({
        phase: 'camera',
        pane: 'js',
        line: before.split('\n').length,
        message:
          '카메라는 화면을 움직일 뿐 아무것도 그리지 않습니다. 여기에 넣은 것은 보이지 않으니 다른 모듈에 넣으세요',
      })
    }
    // Markup that can't be read has been reported already.
    if (markup && !problems.length) {
      const values = new Set([...module.params_schema.map(({ key }) => key), ...Object.keys(params)])
      const own = [...values].filter(name => !/^(__|el_)/.test(name))
      for (const stranger of strangersIn(markup, module.html!, own)) problems.push({ phase: 'mount', ...stranger })
    }
    // Refused network requests are only reported a moment later.
    await new Promise(done => wait(done, 60))
    if (!problems.length && failed() !== undefined)
      problems.push({ phase: 'mount', pane: 'js', line: null, message: failed()! })
  } finally {
    picture.close()
    forgetFailure()
  }
  return { problems, warnings, checked_frames: checked }
}
