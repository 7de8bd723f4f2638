// Pages can have only a few WebGL contexts. So a single one draws the objects of all clips, and the result is copied to each
// clip's own canvas.
import * as THREE from 'three'

let renderer: THREE.WebGLRenderer | undefined
const lines = new THREE.MeshBasicMaterial({ color: 0x7dd3fc, wireframe: true })

function ready(): THREE.WebGLRenderer {
  if (renderer) return renderer
  const canvas = document.createElement('canvas')
  canvas.addEventListener('webglcontextlost', () => {
    renderer?.dispose()
    renderer = undefined
  })
  try {
    renderer = new THREE.WebGLRenderer({ canvas, alpha: true, antialias: true })
  } catch {
    throw new Error('이 컴퓨터에서는 3D를 그릴 수 없습니다')
  }
  renderer.setPixelRatio(1)
  return renderer
}

// `scale` is the number of canvas pixels per pixel of the clip.
export function drawSpace(
  scene: THREE.Scene,
  camera: THREE.PerspectiveCamera,
  canvas: HTMLCanvasElement,
  { width, height, scale, wires }: { width: number; height: number; scale: number; wires: boolean },
) {
  const renderer = ready(),
    [columns, rows] = [width, height].map(side => Math.max(1, Math.round(side * scale))) as [number, number]
  if (canvas.width !== columns || canvas.height !== rows) Object.assign(canvas, { width: columns, height: rows })
  renderer.setSize(columns, rows, false)
  scene.overrideMaterial = wires ? lines : null
  renderer.setClearColor(0, 0)
  renderer.render(scene, camera)
  const pen = canvas.getContext('2d')!
  pen.clearRect(0, 0, columns, rows)
  pen.drawImage(renderer.domElement, 0, 0)
}
