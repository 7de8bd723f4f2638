// The code of new modules, one for each kind: short enough to read at once, and with something to see.
import type { Field } from '../../frames/player/protocol'
import type { TimelineModule } from '../scene/modules'
import type { ClipKind } from '../scene/scene'

type ModuleKind = Exclude<ClipKind, 'media' | 'audio'>
export type Starter = Pick<TimelineModule, 'params_schema'> & {
  kind: ModuleKind
  name: string // the name of the kind
  icon: string
  code_js?: string
  html?: string
  css?: string
}

const words: Field = { key: 'text', label: '글', field_type: 'string', default_value: '새 글' }
const size: Field = {
  ...{ key: 'size', label: '크기', field_type: 'number', default_value: 12 },
  ...{ min: 1, max: 60, step: 0.5, unit: '%' },
}
const color = (key: string, label: string, default_value: string): Field => ({
  key,
  label,
  field_type: 'color',
  default_value,
})

const byKind: Record<ModuleKind, Omit<Starter, 'kind'>> = {
  'ui-component': {
    name: '글과 상자',
    icon: 'component',
    params_schema: [words, size, color('textColor', '글자 색', '#FFFFFF')],
    html: `<div class="box" fit>
  <h1 enter="rise 0.5s">{{text}}</h1>
</div>`,
    css: `.box { position: absolute; inset: 0; padding: var(--pad); display: grid; place-items: center; }
h1 { margin: 0; color: var(--textColor); font-size: calc(var(--size) * var(--u)); }`,
  },
  'anim-plugin': {
    name: '움직이는 글자',
    icon: 'sparkles',
    params_schema: [words, size, color('textColor', '글자 색', '#FFFFFF')],
    code_js: `const root = document.createElement('div');
root.style.cssText = 'position: absolute; inset: 0; display: grid; place-items: center; font-weight: 800';
host.domLayer.append(root);

let letters = [];
function write() {
  const line = document.createElement('div');
  letters = [...String(params.text)].map(letter => {
    const span = document.createElement('span');
    span.style.cssText = 'display: inline-block; white-space: pre';
    span.textContent = letter;
    return span;
  });
  line.append(...letters);
  root.replaceChildren(line);
  root.style.color = params.textColor;
  root.style.fontSize = Math.min(host.width, host.height) * params.size / 100 + 'px';
}
write();

return {
  // 같은 프레임은 언제나 같은 그림이어야 합니다
  seek(frame) {
    letters.forEach((letter, at) => {
      const part = Math.max(0, Math.min(1, (frame / host.fps - at * 0.05) / 0.4));
      letter.style.opacity = part;
      letter.style.transform = 'translateY(' + (1 - part) * 0.5 + 'em)';
    });
  },
  updateParams(next) {
    params = { ...params, ...next };
    write();
  },
  dispose() {
    root.remove();
  },
};`,
  },
  'three-3d': {
    name: '3D',
    icon: 'hexagon',
    params_schema: [color('color', '색', '#7AD3B1')],
    code_js: `const { THREE } = libs;
const group = new THREE.Group();
const light = new THREE.DirectionalLight(0xffffff, 3);
light.position.set(2, 3, 4);
const box = new THREE.Mesh(new THREE.BoxGeometry(2, 2, 2), new THREE.MeshStandardMaterial());
box.material.color.set(params.color);
group.add(new THREE.AmbientLight(0xffffff, 1), light, box);
host.threeScene.add(group);

return {
  seek(frame) {
    box.rotation.set(0.5, frame / host.fps, 0);
  },
  updateParams(next) {
    params = { ...params, ...next };
    box.material.color.set(params.color);
  },
  dispose() {
    host.threeScene.remove(group);
    box.geometry.dispose();
    box.material.dispose();
  },
};`,
  },
  'vfx-shader': {
    name: '바탕과 빛',
    icon: 'palette',
    params_schema: [color('from', '가운데 색', '#7AD3B1'), color('to', '바깥 색', '#12303F')],
    code_js: `const canvas = document.createElement('canvas');
canvas.width = host.width;
canvas.height = host.height;
canvas.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%';
host.domLayer.append(canvas);
const pen = canvas.getContext('2d');

return {
  seek(frame) {
    const turn = frame / host.fps;
    const x = host.width * (0.5 + 0.3 * Math.cos(turn)), y = host.height * (0.5 + 0.3 * Math.sin(turn));
    const light = pen.createRadialGradient(x, y, 0, x, y, host.width * 0.7);
    light.addColorStop(0, params.from);
    light.addColorStop(1, params.to);
    pen.fillStyle = light;
    pen.fillRect(0, 0, host.width, host.height);
  },
  updateParams(next) {
    params = { ...params, ...next };
  },
  dispose() {
    canvas.remove();
  },
};`,
  },
  transition: {
    name: '장면 넘기기',
    icon: 'blend',
    params_schema: [color('color', '색', '#7AD3B1')],
    code_js: `const panel = document.createElement('div');
panel.style.cssText = 'position: absolute; inset: 0';
panel.style.background = params.color;
host.domLayer.append(panel);

return {
  // 반에서 화면을 다 덮습니다: 그때 아래에서 장면이 바뀌게 놓으세요
  seek(frame, progress) {
    panel.style.transform = 'translateX(' + (progress * 200 - 100) + '%)';
  },
  updateParams(next) {
    params = { ...params, ...next };
    panel.style.background = params.color;
  },
  dispose() {
    panel.remove();
  },
};`,
  },
  camera: {
    name: '카메라',
    icon: 'move',
    params_schema: [
      {
        ...{ key: 'zoom', label: '다가가기', field_type: 'number', default_value: 20 },
        ...{ min: 0, max: 200, step: 1, unit: '%' },
      },
    ],
    code_js: `return {
  seek() {},
  updateParams(next) {
    params = { ...params, ...next };
  },
  dispose() {},
  // x, y: 픽셀, zoom: 1 이 그대로, rx, ry, rz: 각도, blur: 픽셀
  camera(frame, progress) {
    return { x: 0, y: 0, zoom: 1 + params.zoom / 100 * progress };
  },
};`,
  },
}
export const starters = Object.entries(byKind).map(([kind, starter]): Starter => ({
  kind: kind as ModuleKind,
  ...starter,
}))

export const moduleFrom = ({ name: _, icon: __, code_js = '', html, css, ...starter }: Starter) => ({
  ...starter,
  ...{ description: '', visual_trigger: '', tags: [] },
  default_params: Object.fromEntries(starter.params_schema.map(field => [field.key, field.default_value])),
  ...(html ? { format: 'html' as const, html, css, js: '', code_js: '' } : { code_js }),
})
