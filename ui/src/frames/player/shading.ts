// Other ways to show a scene: as boxes with their sizes, or as outlines.
import type { Scene } from '../../timeline/scene/scene'
import type { Layer } from './layer'
import { boxOf } from './places'
import type { Shading } from './protocol'

const wires = new CSSStyleSheet()
wires.replaceSync(`.layer *, .layer img { background: none !important; border-color: #7dd3fc !important;
  box-shadow: none !important; color: #7dd3fc !important; outline: 1px solid rgb(125 211 252 / .45) !important }
  .layer svg * { fill: none !important; stroke: #7dd3fc !important; stroke-width: 1px !important }
  .layer img { opacity: .15 !important }`)

const plan = document.createElement('canvas')
plan.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; z-index: 100000'

// `size` is the number of display pixels per pixel of the scene.
interface Shown {
  scene: Scene
  stage: HTMLElement
  shading: Shading
}
export function shade({ scene, stage, shading }: Shown, shown: Set<Layer>, size = 1) {
  for (const { root, clip } of shown) {
    const tree = root.getRootNode() as ShadowRoot,
      lined = shading === 'wireframe' || clip.force_wireframe,
      others = tree.adoptedStyleSheets.filter(sheet => sheet !== wires)
    if (lined !== (others.length !== tree.adoptedStyleSheets.length))
      tree.adoptedStyleSheets = lined ? [...others, wires] : others
  }
  if (shading === 'render') return plan.remove()
  stage.append(plan)
  Object.assign(plan, { width: scene.width, height: scene.height })
  drawPlan(plan.getContext('2d')!, shown, Math.max(Math.min(scene.width, scene.height) / 100, readable / size))
}

const readable = 5 // display pixels; names are 11 pixels high then
function drawPlan(pen: CanvasRenderingContext2D, shown: Set<Layer>, unit: number) {
  pen.strokeStyle = pen.fillStyle = '#38bdf8'
  pen.lineWidth = unit / 6
  pen.font = `600 ${unit * 2.2}px Pretendard, sans-serif`
  pen.textBaseline = 'bottom'
  for (const layer of shown) {
    const box = boxOf(layer)
    if (!box) continue
    pen.beginPath()
    for (const [x, y] of box) pen.lineTo(x, y)
    pen.closePath()
    pen.stroke()
    const [[x, y], [right, top], , [left, bottom]] = box,
      size = [Math.hypot(right - x, top - y), Math.hypot(left - x, bottom - y)].map(Math.round).join(' × ')
    pen.fillText(`${layer.clip.label}  ${size}`, x + unit / 2, Math.max(unit * 3, y - unit / 2))
  }
}
