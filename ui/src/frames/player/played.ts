// What modules written in code get, and what they return.
import type * as THREE from 'three'

export interface Host {
  domLayer: HTMLElement
  threeScene: THREE.Scene
  camera: THREE.PerspectiveCamera
  width: number
  height: number
  fps: number
  cover(pose: unknown): number
}

export interface Played {
  update(params: Record<string, unknown>): void
  seek(frame: number, progress: number): void
  camera?(frame: number, progress: number, span: number, fps: number): unknown
  dispose(): void
}
