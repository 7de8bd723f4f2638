// Cameras draw nothing. They move, turn and blur the whole picture.

export interface Pose {
  x: number // pixels
  y: number
  zoom: number
  rx: number // degrees
  ry: number
  rz: number
  blur: number // pixels
  depth: number // 0 to 1: how much more the layers in front move
  motion: number // 0 to 1: strength of the motion blur
  cover: number // scale at which no edge of the picture is visible
}
const still: Pose = { x: 0, y: 0, zoom: 1, rx: 0, ry: 0, rz: 0, blur: 0, depth: 0, motion: 0, cover: 1 }

// Values that a camera doesn't set are taken from `still`.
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

// Returns the scale at which the picture still fills the canvas in this pose, and in poses that move it the other way.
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
    // The directions of the picture's own axes.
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

// ---- As styles

export function poseTransform({ x, y, zoom, rx, ry, rz, cover }: Pose, width: number, height: number): string {
  if (!x && !y && !rx && !ry && !rz && zoom * cover === 1) return ''
  const place = `translate(${x}px, ${y}px)`,
    size = `scale(${zoom * cover})`
  // Anything in space becomes a layer of its own, even if it isn't turned.
  if (!rx && !ry) return `${place} rotate(${rz}deg) ${size}`
  return `perspective(${eye(width, height)}px) ${place} rotateX(${rx}deg) rotateY(${ry}deg) rotateZ(${rz}deg) ${size}`
}

// Moves a single layer in addition to the whole picture. Layers below the main ones move less than the picture.
export function parallax({ x, y, zoom, depth }: Pose, layer: number): string {
  const more = depth * Math.min(1, Math.max(-0.5, (layer - 2) / 4))
  return more && (x || y || zoom !== 1) ? `translate(${x * more}px, ${y * more}px) scale(${zoom ** more})` : ''
}

// Returns how far the picture moves in each direction while the shutter is open.
export const smear = (before: Pose, after: Pose): [x: number, y: number] => {
  const size = ({ motion }: Pose, way: number) => Math.min(60, (motion * Math.abs(way)) / 2)
  return [size(after, after.x - before.x), size(after, after.y - before.y)]
}
