// Modules for tests, in both forms: as templates and as code.
import type { Field, Module } from './protocol'

const field = (key: string, field_type: Field['field_type'], default_value: Field['default_value']): Field => ({
  key,
  label: key,
  field_type,
  default_value,
})
const template = (id: string, html: string, css: string, js: string, params_schema: Field[]): Module => ({
  id,
  kind: 'ui-component',
  format: 'html',
  code_js: '',
  html,
  css,
  js,
  params_schema,
  default_params: {},
})
const code = (id: string, kind: string, params_schema: Field[], code_js: string): Module => ({
  id,
  kind,
  code_js,
  params_schema,
  default_params: {},
})

// Shows a card for each line, with a number that counts up and stops.
export const card = template(
  'card',
  `<div class="box" fit exit="fade 0.3s">
  <h1 if="title" enter="rise 0.5s">{{title}}</h1>
  <div class="row">
    <div class="card" each="stat in stats | rows: name, value, change | limit: 4" enter="rise 0.55s at 0.15s each 0.1s by 5u">
      <p class="card-description">{{stat.name}}</p>
      <b class="number" data-value="{{stat.value}}">{{stat.value | comma}}</b>
      <span class="badge" if="stat.change">{{stat.change}}</span>
    </div>
  </div>
</div>`,
  `.box { position: absolute; inset: 0; padding: var(--pad); display: flex; flex-direction: column; justify-content: center;
  gap: calc(4 * var(--u)); color: var(--textColor); font-family: var(--font); --rem: calc(3.2 * var(--u));
  --card: var(--bgColor); --card-foreground: var(--textColor); --primary: var(--accentColor) }
h1 { font-size: calc(6 * var(--u)) }
.row { display: flex; flex-direction: column; gap: calc(2.5 * var(--u)) }
.wide .row { flex-direction: row }
.wide .card { flex: 1 }
.number { font-size: calc(8 * var(--u)); line-height: 1.1 }`,
  `$$('.number').forEach((number, index) => {
  const k = ease(clamp(t - 0.2 - index * 0.1, 0, 1))
  number.textContent = Math.round(Number(number.dataset.value) * k).toLocaleString('ko-KR')
})`,
  [
    field('title', 'string', '한 달 성과'),
    field('stats', 'textarea', '방문 | 12840 | +12%\n주문 | 1906 | +8%\n다시 온 손님 | 731 |'),
    field('textColor', 'color', '#16171A'),
    field('bgColor', 'color', '#FFFFFF'),
    field('accentColor', 'color', '#E5484D'),
    field('font', 'font', '시스템'),
    field('leave', 'boolean', true),
  ],
)

export const letters = template(
  'letters',
  '<h1 split="chars" enter="wave 0.4s each 0.05s" class:loud="loud">{{title | upper}}</h1>',
  'h1 { position: absolute; left: 10%; top: 40%; font-size: calc(var(--size) * var(--u)) } .loud { color: #e11d48 }',
  '',
  [field('title', 'string', 'two words'), field('size', 'number', 12), field('loud', 'boolean', false)],
)

export const title = code(
  'title',
  'anim-plugin',
  [field('text', 'string', 'Hello there'), field('color', 'color', '#2563EB')],
  `const root = document.createElement('div')
root.id = 'title'
root.style.cssText = 'position: absolute; left: 8%; bottom: 10%; font: 800 60px Pretendard'
host.domLayer.append(root)
let line
const build = () => {
  root.textContent = params.text
  const { words } = new libs.SplitText('#title', { type: 'words' })
  line = libs.gsap.timeline({ paused: true })
  line.from(words, { y: 60, opacity: 0, duration: 0.5, stagger: 0.2, ease: 'back.out(2)' }).to({}, { duration: 1 })
}
build()
return {
  seek(frame, progress) {
    line.progress(progress)
    root.style.color = params.color
  },
  updateParams(next) {
    const before = params.text
    params = { ...params, ...next }
    if (params.text !== before) build()
  },
  dispose() {
    root.remove()
  },
}`,
)

export const dot = code(
  'dot',
  'anim-plugin',
  [field('size', 'number', 100)],
  `const dot = host.domLayer.appendChild(document.createElement('div'))
return {
  seek(frame, progress) {
    dot.style.cssText = \`position: absolute; width: \${params.size}px; height: \${params.size}px; background: #16a34a; left: \${progress * 500}px; top: 0\`
  },
  updateParams(next) {
    params = { ...params, ...next }
  },
  dispose() {
    dot.remove()
  },
}`,
)

export const cube = code(
  'cube',
  'three-3d',
  [field('color', 'color', '#F59E0B')],
  `const { THREE } = libs
const mesh = new THREE.Mesh(new THREE.BoxGeometry(2, 2, 2), new THREE.MeshNormalMaterial())
host.threeScene.add(mesh)
return {
  seek(frame) {
    mesh.rotation.set(0.5, frame / host.fps, 0)
  },
  updateParams() {},
  dispose() {
    mesh.geometry.dispose()
    mesh.material.dispose()
    host.threeScene.remove(mesh)
  },
}`,
)

export const glow = code(
  'glow',
  'vfx-shader',
  [field('power', 'number', 1)],
  `const flare = libs.fx.flare(host, { color: '#FFB454' })
return {
  seek(frame, progress) {
    flare.update({ t: frame / host.fps, x: 0.2 + progress * 0.6, y: 0.3, intensity: params.power })
  },
  updateParams(next) {
    params = { ...params, ...next }
  },
  dispose() {
    flare.dispose()
  },
}`,
)

export const pushIn = code(
  'push-in',
  'camera',
  [field('zoom', 'number', 2)],
  `return {
  seek() {},
  updateParams(next) {
    params = { ...params, ...next }
  },
  dispose() {},
  camera: (frame, progress) => ({ zoom: 1 + (params.zoom - 1) * progress }),
}`,
)

export const shake = code(
  'shake',
  'camera',
  [],
  `return {
  seek() {},
  updateParams() {},
  dispose() {},
  camera(frame, progress, span, fps) {
    const t = frame / fps
    return { x: Math.sin(t * 9) * 20, rz: Math.sin(t * 7), motion: 0.5, cover: host.cover({ x: 20, rz: 1 }) }
  },
}`,
)
