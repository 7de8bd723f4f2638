// Cameras draw nothing. They move, turn and zoom the whole picture during their clip.
import type { Field } from '../../player/protocol'
import { choice, coded, number, percent, type BuiltIn } from '../module'

// Each camera's code includes the helpers that it uses, so that a copy of it works on its own.
const helpers = {
  shots: `// 한 줄에 하나: 가로, 세로, 크기
const shots = () => String(params.shots).split('\\n').map(line => line.split(/[,\\s]+/).map(Number)).filter(([x, y]) => x >= 0 && y >= 0).map(([x, y, size = 100]) => look(x, y, Math.max(1, size / 100)));`,
  look: `// 그곳을 가운데 놓되 화면 밖은 보이지 않게 한다
const look = (x, y, zoom) => {
  const from = (place, size) => clamp((0.5 - place / 100) * size * zoom, (1 - zoom) * size / 2, (zoom - 1) * size / 2);
  return { x: from(x, host.width), y: from(y, host.height), zoom };
};`,
  mix: `const mix = (a, b, k) => ({ x: a.x + (b.x - a.x) * k, y: a.y + (b.y - a.y) * k, zoom: a.zoom + (b.zoom - a.zoom) * k });`,
  toward: `// 그곳은 제자리에 두고 다가간다
const toward = zoom => ({ x: (0.5 - params.x / 100) * host.width * (zoom - 1), y: (0.5 - params.y / 100) * host.height * (zoom - 1), zoom });`,
  part: `const part = (t, at, time) => time > 0 ? clamp((t - at) / time, 0, 1) : Number(t >= at);`,
  clamp: `const clamp = (value, low, high) => Math.min(high, Math.max(low, value));`,
  pace: `const pace = k => params.pace === '고르게' ? k : params.pace === '끝에 천천히' ? 1 - (1 - k) ** 3 : k * k * (3 - 2 * k);`,
  both: `const both = k => k < 0.5 ? 8 * k ** 4 : 1 - (2 - 2 * k) ** 4 / 2;`,
  wobble: `// 주기가 다른 흔들림을 겹치면 되풀이되는 티가 나지 않는다
const wobble = (t, seed) => Math.sin(t * 1.7 + seed) * 0.5 + Math.sin(t * 3.1 + seed * 2.3) * 0.3 + Math.sin(t * 6.7 + seed * 4.1) * 0.2;`,
  unit: `const unit = Math.min(host.width, host.height) / 100;`,
}

function withHelpers(code: string): string {
  let whole = code
  for (const [name, helper] of Object.entries(helpers))
    if (new RegExp(`\\b${name}\\b`).test(whole)) whole = `${helper}\n${whole}`
  return whole
}

// `pose` is the body of a function with the parameters frame, progress, span and fps. It can also use `t` and `length`,
// which are in seconds.
export const camera = ({
  pose,
  fields,
  tags = [],
  ...module
}: Pick<BuiltIn, 'id' | 'title' | 'description' | 'visual_trigger'> & {
  pose: string
  fields: Field[]
  tags?: string[]
}): BuiltIn =>
  coded({
    ...module,
    kind: 'camera',
    tags: ['카메라', 'camera', ...tags],
    params_schema: fields,
    code_js: withHelpers(`
return {
  seek() {},
  updateParams(next) {
    params = { ...params, ...next };
  },
  dispose() {},
  camera(frame, progress, span, fps) {
    const t = frame / fps, length = span / fps;
${pose.trim().replace(/^/gm, '    ')}
  },
};`).trim(),
  })

// ---- Fields that several cameras share

export const zoom = (value: number, label = '크기') => number('zoom', label, value, [100, 400], '%')
export const point = [percent('x', '보는 곳 가로', 50), percent('y', '보는 곳 세로', 50)]
export const depth = (value = 30) => percent('depth', '깊이감', value)
export const pace = (first = '부드럽게') => choice('pace', '빠르기', ['부드럽게', '고르게', '끝에 천천히'], first)
export const seconds = (key: string, label: string, value: number) => number(key, label, value, [0, 30, 0.05], '초')
export const degrees = (key: string, label: string, value: number, most = 45) =>
  number(key, label, value, [-most, most, 0.5], '°')
