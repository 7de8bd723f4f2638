// The names that panels use for kinds and choices, and the icons of nodes in lists.
import { choiceLabel as filmLabel } from '../../film/document/labels'
import { isMask, type Ease, type Effect, type Node, type Paint, type Style } from '../document/schema'

export const paintLabels: Record<Paint['kind'], string> = {
  solid: '단색',
  linear: '선형',
  radial: '방사형',
  angular: '원뿔형',
  diamond: '마름모',
  image: '그림',
  pattern: '무늬',
}
export const effectLabels: Record<Effect['kind'], string> = {
  drop_shadow: '그림자',
  inner_shadow: '안쪽 그림자',
  blur: '흐림',
  backdrop: '배경 흐림',
  glass: '유리',
  noise: '노이즈',
  texture: '질감',
  invert: '반전',
}
export const presetLabels: Record<Style, string> = {
  Position: '떠오르기',
  Rotation: '돌기',
  Opacity: '나타나기',
  Scale: '자라기',
  Size: '펼치기',
  TextStagger: '글자 차례로',
  Path: '길 따라',
}
export const easeLabels: Record<Ease, string> = {
  LINEAR: '일정하게',
  EASE_IN: '천천히 시작',
  EASE_OUT: '천천히 멈추기',
  EASE_IN_AND_OUT: '천천히 시작하고 멈추기',
  HOLD: '멈춤',
}

const choices: Record<string, string> = {
  none: '없음',
  center: '가운데',
  inside: '안쪽',
  outside: '바깥쪽',
  butt: '평평하게',
  round: '둥글게',
  square: '네모나게',
  miter: '뾰족하게',
  bevel: '깎아서',
  same: '끝 모양대로',
  arrow_lines: '화살표',
  arrow_equilateral: '세모 화살표',
  triangle_filled: '세모',
  circle_filled: '동그라미',
  diamond_filled: '마름모',
  cover: '채우기',
  contain: '맞추기',
  tile: '반복',
  rows: '줄마다 엇갈림',
  columns: '칸마다 엇갈림',
  mono: '한 색',
  duo: '두 색',
  multi: '여러 색',
  alpha: '투명도로',
  luma: '밝기로',
  letter: '글자마다',
  word: '낱말마다',
  line: '줄마다',
  rect: '사각형',
  ellipse: '타원',
  polygon: '다각형',
  star: '별',
  path: '길',
  auto: '자동',
  as_is: '그대로',
}
export const choiceName = (member: string, choice: string) => {
  const known = filmLabel(member, choice)
  return known === choice || member === 'align' || member === 'mask' ? (choices[choice] ?? known) : known
}

// Short names of members. The longer labels from the tables are shown as tips.
const members: Record<string, string> = {
  x: '가로',
  y: '세로',
  blur: '흐림',
  spread: '번짐',
  color: '색',
  other: '둘째 색',
  blend: '섞기',
  behind: '뒤에도',
  radius: '크기',
  depth: '깊이',
  refraction: '굴절',
  dispersion: '분산',
  angle: '빛 각도',
  intensity: '빛 세기',
  splay: '퍼짐',
  type: '종류',
  size: '입자',
  opacity: '불투명도',
  density: '빽빽함',
  clip: '모양 안만',
  amount: '세기',
  width: '굵기',
  align: '자리',
  cap: '끝',
  join: '모서리',
  start: '시작 끝',
  end: '마지막 끝',
  dash: '대시',
  from: '처음',
  to: '나중',
  ease: '빠르기',
  by: '차례',
  path: '길',
  fit: '맞춤',
  zoom: '배율',
  gap: '간격',
  shift: '엇갈림',
  node: '모양',
  at: '보이는 점',
  focus: '초점',
  side: '납작함',
  ramp: '점점 흐리게',
}
export const memberLabel = (member: string) => members[member] ?? member

export function lookOf(node: Node): { icon: string; color: string } {
  if (isMask(node)) return { icon: 'circle-dashed', color: 'html-ink' }
  if (node.kind === 'shape' && node.fills?.some(paint => paint.kind === 'image'))
    return { icon: 'image', color: 'media-ink' }
  return {
    frame: { icon: 'frame', color: 'artboard-ink' },
    group: { icon: 'group', color: 'solid-ink' },
    shape: { icon: 'shapes', color: 'shape-ink' },
    text: { icon: 'type', color: 'text-ink' },
  }[node.kind]
}
