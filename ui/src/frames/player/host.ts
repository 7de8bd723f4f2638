// Makes the objects that modules written in code get, and runs them.
import * as THREE from 'three'
import { compile, lineOf } from '../inside'
import { cover } from './camera'
import { libsFor } from './libs'
import type { Host, Played } from './played'

export { compile, lineOf }

export function makeHost(domLayer: HTMLElement, width: number, height: number, fps: number): Host {
  const camera = new THREE.PerspectiveCamera(50, width / height, 0.05, 2000)
  camera.position.z = 6
  return {
    domLayer,
    threeScene: new THREE.Scene(),
    camera,
    width,
    height,
    fps,
    cover: pose => cover(width, height, pose),
  }
}

// Each clip has its own shadow tree, so that names and styles of different clips don't conflict. Code that searches the
// document only finds elements of its own clip.
function ownDocument(layer: HTMLElement): Document {
  const root = layer.getRootNode() as ShadowRoot
  const own: Record<PropertyKey, unknown> = {
    body: layer,
    head: layer,
    getElementById: (id: string) => root.getElementById(id),
    querySelector: (selector: string) => root.querySelector(selector),
    querySelectorAll: (selector: string) => root.querySelectorAll(selector),
    getElementsByClassName: (names: string) => root.querySelectorAll(names.trim().replace(/^|\s+/g, '.')),
    getElementsByTagName: (name: string) => root.querySelectorAll(name),
  }
  return new Proxy(document, {
    get(target, name) {
      if (Object.hasOwn(own, name)) return own[name]
      const value: unknown = Reflect.get(target, name)
      return typeof value === 'function' ? value.bind(target) : value
    },
    set: (target, name, value) => Reflect.set(target, name, value),
  })
}

export function playCode(code: string, host: Host, params: Record<string, unknown>): Played {
  const run = compile('host', 'params', 'libs', 'document', code)
  const played = run(host, { ...params }, libsFor(host), ownDocument(host.domLayer))
  if (typeof played?.seek !== 'function') throw new Error('코드 끝에서 { seek, updateParams, dispose } 를 돌려주세요')
  return {
    update: params => played.updateParams?.({ ...params }),
    seek: (frame, progress) => played.seek(frame, progress),
    ...(played.camera && {
      camera: (frame: number, progress: number, span: number, fps: number) => played.camera(frame, progress, span, fps),
    }),
    dispose: () => played.dispose?.(),
  }
}
