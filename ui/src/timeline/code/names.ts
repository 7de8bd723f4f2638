// The names that a module's code can use, for each pane.
import type { Host } from '../../frames/player/played'
import type { libsFor } from '../../frames/player/libs'
import type { Field, Module } from '../../frames/player/protocol'
import type { sizesFor } from '../../frames/player/template/given'
import type { PaneId } from './panes'

export type Name = readonly [name: string, meaning: string]
export interface Names {
  title: string
  names: readonly Name[]
}

// The types make sure that no name is missing here.
const sizes: Record<keyof ReturnType<typeof sizesFor>, string> = {
  wide: '화면이 가로로 길면 참',
  tall: '세로로 길면 참',
  square: '정사각형이면 참',
  W: '화면의 너비, 픽셀',
  H: '화면의 높이, 픽셀',
  u: '짧은 변의 1%, 픽셀',
  fps: '1초의 프레임 수',
}
const markup: Name[] = [
  ['each="line in text | lines"', '줄마다 하나씩'],
  ['if="text"', '참일 때만 보이기'],
  ['class:on="text"', '참일 때만 클래스 붙이기'],
  ['enter="rise 0.5s"', '나타나기: fade rise drop left right pop zoom wipe blur'],
  ['exit="fade 0.3s"', '끝에 사라지기'],
  ['split="chars"', '글자(chars)나 낱말(words)로 나누어 차례로'],
  ['fit', '넘치면 줄이기'],
]
const sheet: Name[] = [
  ['var(--u)', '짧은 변의 1%. 길이는 모두 이것으로'],
  ['var(--pad)', '가장자리에서 떨어질 만큼'],
  ['var(--w)', '화면의 너비'],
  ['var(--h)', '화면의 높이'],
  ['.wide', '가로 화면에서만'],
  ['.tall', '세로 화면에서만'],
]
const moment: Name[] = [
  ['t', '클립이 시작된 뒤의 초'],
  ['frame', '클립 안의 프레임'],
  ['progress', '0에서 1까지'],
  ['fps', sizes.fps],
]
const script: Name[] = [
  ['$(".name")', '요소 하나'],
  ['$$(".name")', '요소 모두'],
  ['ease(t)', '0에서 1까지 부드럽게'],
  ['back(t)', '조금 지나쳤다 돌아오게'],
  ['clamp(t, 0, 1)', '두 값 사이로'],
  ['u', sizes.u],
  ['W', sizes.W],
  ['H', sizes.H],
  ['root', '무대 요소'],
  ['keep', '값이 바뀔 때까지 남는 빈 객체'],
  ['fx', '빛: flare, borderGlow, warpCard'],
]
const host: Record<keyof Host, string> = {
  domLayer: 'HTML 요소를 넣을 곳',
  threeScene: '3D를 넣을 곳',
  camera: '3D를 보는 카메라',
  width: '화면의 너비, 픽셀',
  height: '화면의 높이, 픽셀',
  fps: '1초의 프레임 수',
  cover: '기울여도 가장자리가 비지 않을 크기',
}
const libs: Record<keyof ReturnType<typeof libsFor>, string> = {
  THREE: '3D',
  gsap: '타임라인: timeline, to, from, fromTo, set',
  SplitText: '글을 글자와 낱말로 나누기',
  Flip: '자리 바꿈 잇기',
  DrawSVGPlugin: '선 그리기',
  MorphSVGPlugin: '모양 바꾸기',
  CustomEase: '직접 그린 빠르기',
  fx: '빛: flare, borderGlow, warpCard',
}
const { cover, ...stage } = host
const membersOf = (object: string, members: Record<string, string>) =>
  Object.entries(members).map(([name, meaning]): Name => [`${object}.${name}`, meaning])
const answers: Name[] = [
  ['seek(frame, progress)', '그 프레임의 그림'],
  ['updateParams(next)', '값이 바뀌었을 때'],
  ['dispose()', '치울 때'],
]
const camera: Name[] = [
  ['camera(frame, progress, span, fps)', '{ x, y, zoom, rx, ry, rz, blur, depth, motion, cover }'],
  ['host.cover(pose)', cover],
  ['host.width', host.width],
  ['host.height', host.height],
]

const valuesIn = (pane: PaneId, fields: readonly Field[]): Name[] =>
  fields.flatMap(({ key, label, field_type }): Name[] => {
    if (pane === 'html') return [[`{{${key}}}`, label]]
    if (pane === 'js') return [[`params.${key}`, label]]
    return /^(color|number|font)$/.test(field_type) ? [[`var(--${key})`, label]] : []
  })

export function namesFor({ kind, format }: Pick<Module, 'kind' | 'format'>, pane: PaneId, fields: readonly Field[]) {
  const groups: Names[] = [{ title: '이 모듈의 값', names: valuesIn(pane, fields) }]
  if (pane === 'html') groups.push({ title: '속성', names: markup }, { title: '화면', names: Object.entries(sizes) })
  else if (pane === 'css') groups.push({ title: '화면', names: sheet })
  else if (format === 'html') groups.push({ title: '때', names: moment }, { title: '그 밖에', names: script })
  else if (kind === 'camera') groups.push({ title: '카메라', names: camera })
  else
    groups.push(
      { title: '돌려줄 것', names: answers },
      { title: '무대', names: membersOf('host', stage) },
      { title: '도구', names: membersOf('libs', libs) },
    )
  return groups.filter(({ names }) => names.length)
}
