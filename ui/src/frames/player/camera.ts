// Cameras draw nothing: they say how the whole picture lies, is turned and blurred.

export interface Pose {
  x: number // pixels that the picture is moved by
  y: number
  zoom: number
  rx: number // degrees
  ry: number
  rz: number
  blur: number // pixels
  depth: number // 0 to 1: how much further what lies above moves
  motion: number // 0 to 1: how much moving blurs
  cover: number // scale at which no edge shows
}
const still: Pose = { x: 0, y: 0, zoom: 1, rx: 0, ry: 0, rz: 0, blur: 0, depth: 0, motion: 0, cover: 1 }

// Each has what it moves, and the rest from `still`.
export function readPose(given: unknown): Pose {
  const pose = { ...still }
  for (const name of Object.keys(pose) as (keyof Pose)[]) {
    const value = Number((given as Partial<Pose> | undefined)?.[name] ?? pose[name])
    if (Number.isFinite(value)) pose[name] = value
  }
  return pose
}

export function joinPoses(poses: Pose[]): Pose {
  const all = { ...still }
  for (const pose of poses) {
    for (const name of ['x', 'y', 'rx', 'ry', 'rz', 'blur'] as const) all[name] += pose[name]
    all.zoom *= pose.zoom
    for (const name of ['depth', 'motion', 'cover'] as const) all[name] = Math.max(all[name], pose[name])
  }
  return all
}

const eye = (width: number, height: number) => 1.4 * Math.max(width, height)
const radians = Math.PI / 180

// The scale at which the picture, so turned and moved, still fills the canvas; also when it moves the other way.
export function cover(width: number, height: number, given: unknown): number {
  const { x, y, zoom, rx, ry, rz } = readPose(given),
    distance = eye(width, height)
  let needed = zoom
  for (let signs = 0; signs < 32; signs++) {
    const [tx, ty, ax, ay, az] = [x, y, rx, ry, rz].map((value, bit) => ((signs >> bit) & 1 ? -value : value)) as [
      number,
      number,
      number,
      number,
      number,
    ]
    const [sx, cx, sy, cy, sz, cz] = [ax, ay, az].flatMap(angle => [
      Math.sin(angle * radians),
      Math.cos(angle * radians),
    ]) as [number, number, number, number, number, number]
    // Where the picture's own axes go to.
    const right = [cy * cz, cx * sz + sx * sy * cz, sx * sz - cx * sy * cz] as const,
      down = [-cy * sz, cx * cz - sx * sy * sz, sx * cz + cx * sy * sz] as const
    for (const [px, py] of [
      [width / 2, height / 2],
      [width / 2, -height / 2],
    ] as const) {
      const a = right[0] + (px * right[2]) / distance,
        b = down[0] + (px * down[2]) / distance,
        c = right[1] + (py * right[2]) / distance,
        d = down[1] + (py * down[2]) / distance
      const whole = a * d - b * c
      const u = (d * (px - tx) - b * (py - ty)) / whole,
        v = (a * (py - ty) - c * (px - tx)) / whole
      needed = Math.max(needed, (2 * Math.abs(u)) / width, (2 * Math.abs(v)) / height)
    }
  }
  return needed / zoom
}

// ---- As style sheets say it

export function poseTransform({ x, y, zoom, rx, ry, rz, cover }: Pose, width: number, height: number): string {
  if (!x && !y && !rx && !ry && !rz && zoom * cover === 1) return ''
  const turned = rx || ry ? `perspective(${eye(width, height)}px) ` : ''
  return `${turned}translate(${x}px, ${y}px) rotateX(${rx}deg) rotateY(${ry}deg) rotateZ(${rz}deg) scale(${zoom * cover})`
}

// Of one layer, beyond what the whole picture does. What lies below the main layers moves less than it.
export function parallax({ x, y, zoom, depth }: Pose, layer: number): string {
  const more = depth * Math.min(1, Math.max(-0.5, (layer - 2) / 4))
  return more && (x || y || zoom !== 1) ? `translate(${x * more}px, ${y * more}px) scale(${zoom ** more})` : ''
}

// How far the picture moves while the shutter is open, in each direction.
export const smear = (before: Pose, after: Pose): [x: number, y: number] => {
  const size = ({ motion }: Pose, way: number) => Math.min(60, (motion * Math.abs(way)) / 2)
  return [size(after, after.x - before.x), size(after, after.y - before.y)]
}
