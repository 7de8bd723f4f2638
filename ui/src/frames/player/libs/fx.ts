// Light effects and bent cards for modules. `update` sets all values of a part, and `dispose` frees its memory.
import * as THREE from 'three'
import type { Host } from '../played'

type Values = Record<string, any>
interface Part {
  update(values?: Values): void
  dispose(): void
}

const vertex = 'varying vec2 at; void main() { at = uv; gl_Position = vec4(position.xy, 0.0, 1.0); }'
// The brighter the light, the more opaque it is, so that it is also visible over a page.
const light = 'gl_FragColor = vec4(color, clamp(max(color.r, max(color.g, color.b)), 0.0, 1.0));'

// A rectangle over the whole picture, with pixels computed by a shader.
function sheet(host: Host, fragment: string, start: Values): Part {
  const uniforms: Record<string, { value: any }> = { size: { value: new THREE.Vector2(host.width, host.height) } }
  for (const [name, value] of Object.entries(start))
    uniforms[name] = { value: typeof value === 'string' ? new THREE.Color(value) : value }
  const material = new THREE.ShaderMaterial({
      uniforms,
      vertexShader: vertex,
      fragmentShader: fragment,
      transparent: true,
      depthTest: false,
      depthWrite: false,
      premultipliedAlpha: true,
      blending: THREE.CustomBlending,
      blendSrc: THREE.OneFactor,
      blendDst: THREE.OneMinusSrcAlphaFactor,
    }),
    mesh = new THREE.Mesh(new THREE.PlaneGeometry(2, 2), material)
  mesh.frustumCulled = false
  mesh.renderOrder = 1000
  host.threeScene.add(mesh)
  return {
    update(values = {}) {
      for (const [name, value] of Object.entries({ ...start, ...values })) {
        const held = uniforms[name]
        if (!held) continue
        if (held.value instanceof THREE.Color) held.value.set(value)
        else held.value = typeof value === 'boolean' ? Number(value) : value
      }
    },
    dispose() {
      host.threeScene.remove(mesh)
      mesh.geometry.dispose()
      material.dispose()
    },
  }
}

const common = `
  precision highp float;
  varying vec2 at;
  uniform vec2 size;
  uniform vec3 color, secondaryColor;
  uniform float intensity;
  float chance(float n) { return fract(sin(n * 127.1) * 43758.5453); }`

// Sizes are fractions of the picture's shorter side.
const flare = `${common}
  uniform float t, x, y, radius, streak, angle, arc, sparks;
  void main() {
    float unit = min(size.x, size.y);
    vec2 p = (at * size - vec2(x, 1.0 - y) * size) / unit;
    float c = cos(angle), s = sin(angle);
    vec2 q = vec2(c * p.x + s * p.y, -s * p.x + c * p.y);
    float far = length(p), core = radius * radius / (far * far * 14.0 + radius * radius * 0.12);
    vec3 sum = color * core * 0.16 + vec3(1.0) * exp(-far * far / (radius * radius * 0.02 + 1e-6));
    sum += secondaryColor * streak * exp(-abs(q.y) * 220.0) * exp(-abs(q.x) * 2.6) * 0.9;
    sum += color * streak * exp(-abs(q.y) * 50.0) * exp(-abs(q.x) * 5.0) * 0.25;
    float ring = abs(far - radius * 1.9), way = atan(p.y, p.x);
    sum += secondaryColor * arc * exp(-ring * 260.0) * smoothstep(0.1, 1.0, sin(way * 2.0 + t * 1.7)) * 0.6;
    for (int i = 0; i < 24; i++) {
      if (float(i) >= sparks) break;
      float n = float(i), life = fract(t * (0.35 + chance(n) * 0.5) + chance(n + 40.0));
      float turn = chance(n + 7.0) * 6.2832;
      vec2 where = vec2(cos(turn), sin(turn)) * radius * (0.3 + life * 3.2) - vec2(0.0, life * life * 0.12);
      sum += mix(color, vec3(1.0), 0.5) * (1.0 - life) * exp(-length(p - where) * 420.0) * 1.4;
    }
    vec3 color = sum * intensity;
    ${light}
  }`

// Positions are in pixels from the middle of the stage.
const borderGlow = `${common}
  uniform float x, y, width, height, radius, angle, arcLength, spread;
  void main() {
    vec2 p = at * size - size * 0.5 - vec2(x, -y), half_ = vec2(width, height) * 0.5;
    float round_ = min(radius, min(half_.x, half_.y));
    vec2 q = abs(p) - half_ + round_;
    float edge = abs(length(max(q, 0.0)) + min(max(q.x, q.y), 0.0) - round_);
    float way = atan(p.y / max(half_.y, 1.0), p.x / max(half_.x, 1.0)) + angle;
    float near = abs(mod(way + 3.14159265, 6.2831853) - 3.14159265);
    float here = smoothstep(arcLength * 3.14159265, 0.0, near);
    vec3 hue = mix(secondaryColor, color, here);
    vec3 color = hue * here * intensity * (exp(-edge * edge / 3.0) + 0.55 * exp(-edge / max(spread, 1.0)));
    ${light}
  }`

const bent = `
  uniform float bend, twist, barrel, jelly, time;
  varying vec2 at;
  void main() {
    at = uv;
    vec3 p = position;
    vec2 q = uv - 0.5;
    p.xy *= 1.0 + barrel * dot(q, q) * 2.0;
    p.z += bend * (0.25 - q.x * q.x) * 2.0 + jelly * 0.12 * sin(q.x * 7.0 + time * 5.0) * cos(q.y * 6.0 + time * 4.0);
    p.x += jelly * 0.04 * sin(q.y * 8.0 + time * 6.0);
    float turn = twist * q.x * 2.0, c = cos(turn), s = sin(turn);
    p.yz = vec2(c * p.y - s * p.z, s * p.y + c * p.z);
    gl_Position = projectionMatrix * modelViewMatrix * vec4(p, 1.0);
  }`
const seen = `
  precision highp float;
  uniform sampler2D card;
  uniform float opacity, ca;
  varying vec2 at;
  void main() {
    vec2 off = (at - 0.5) * ca * 0.03;
    vec4 mid = texture2D(card, at);
    vec4 found = vec4(texture2D(card, at + off).r, mid.g, texture2D(card, at - off).b, mid.a);
    gl_FragColor = vec4(found.rgb, found.a) * opacity;
  }`

// A card that is drawn on a canvas and bent in space. `x` and `y` are in pixels from the middle of the stage.
function warpCard(host: Host, { width = 640, height = 400 }: Values = {}) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height }),
    texture = new THREE.CanvasTexture(canvas)
  texture.premultiplyAlpha = true
  // The size of a pixel of the stage, at the distance that the camera has at first.
  const pixel = (2 * 6 * Math.tan(THREE.MathUtils.degToRad(25))) / host.height
  const start = { bend: 0, twist: 0, barrel: 0, ca: 0, jelly: 0, time: 0, opacity: 1 },
    uniforms: Record<string, { value: any }> = { card: { value: texture } }
  for (const [name, value] of Object.entries(start)) uniforms[name] = { value }
  const material = new THREE.ShaderMaterial({
      uniforms,
      vertexShader: bent,
      fragmentShader: seen,
      transparent: true,
      premultipliedAlpha: true,
      side: THREE.DoubleSide,
    }),
    mesh = new THREE.Mesh(new THREE.PlaneGeometry(width * pixel, height * pixel, 48, 32), material)
  mesh.frustumCulled = false
  host.threeScene.add(mesh)
  const card = {
    mesh,
    draw(paint: (pen: CanvasRenderingContext2D, width: number, height: number) => void) {
      const pen = canvas.getContext('2d')!
      pen.clearRect(0, 0, width, height)
      paint(pen, width, height)
      card.needsUpdate()
    },
    needsUpdate() {
      texture.needsUpdate = true
    },
    update({ x = 0, y = 0, scale = 1, rx = 0, ry = 0, rz = 0, ...values }: Values = {}) {
      mesh.position.set(x * pixel, -y * pixel, 0)
      mesh.scale.setScalar(scale)
      mesh.rotation.set(...([rx, ry, -rz].map(THREE.MathUtils.degToRad) as [number, number, number]))
      for (const [name, value] of Object.entries({ ...start, ...values }))
        if (uniforms[name]) uniforms[name]!.value = value
    },
    dispose() {
      host.threeScene.remove(mesh)
      mesh.geometry.dispose()
      material.dispose()
      texture.dispose()
    },
  }
  return card
}

const flareStart = {
  t: 0,
  intensity: 1,
  x: 0.5,
  y: 0.5,
  color: '#FFD9A0',
  secondaryColor: '#7FB2FF',
  radius: 0.12,
  streak: 1,
  angle: 0,
  arc: 0.5,
  sparks: 8,
}
const glowStart = {
  x: 0,
  y: 0,
  width: 600,
  height: 360,
  radius: 32,
  angle: 0,
  arcLength: 0.35,
  intensity: 1,
  spread: 24,
  color: '#FFFFFF',
  secondaryColor: '#7FB2FF',
}

export const fx = {
  flare: (host: Host, options?: Values) => sheet(host, flare, { ...flareStart, ...options }),
  borderGlow: (host: Host, options?: Values) => sheet(host, borderGlow, { ...glowStart, ...options }),
  warpCard,
}

// For scripts of templates, which don't have a host and don't free anything themselves.
export function fxFor(host: Host) {
  const taken = new Set<Part>()
  const keep = <Made extends Part>(part: Made): Made => {
    taken.add(part)
    return part
  }
  return {
    fx: {
      flare: (options?: Values) => keep(fx.flare(host, options)),
      borderGlow: (options?: Values) => keep(fx.borderGlow(host, options)),
      warpCard: (options?: Values) => keep(fx.warpCard(host, options)),
    },
    release() {
      for (const part of taken) part.dispose()
      taken.clear()
    },
  }
}
