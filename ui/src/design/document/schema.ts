// Defines what a design consists of: types for the code, and tables for the reader, commands, help and panels. Members
// with their default value are left out of records, and members without a default are required. Lengths are in px,
// angles in degrees clockwise, times in ms, and colours are "#rrggbbaa".

import { limits } from '../../native/commands'

// Types. Documents never change: an edit copies the records that it changes and everything that contains them.

export type Pair = readonly [number, number]
export type Stop = readonly [offset: number, color: string]
export type Ease = 'LINEAR' | 'EASE_IN' | 'EASE_OUT' | 'EASE_IN_AND_OUT' | 'HOLD'
export type Blend = (typeof blends)[number]

interface Painted {
  opacity?: number
  off?: boolean
}
interface Ramped {
  stops?: readonly Stop[]
  from?: Pair
  to?: Pair
  focus?: Pair
  side?: number
} // positions are shares of the box
interface PaintKinds {
  solid: { color?: string }
  linear: Ramped
  radial: Ramped
  angular: Ramped
  diamond: Ramped
  // `name` is the file's. `at` is always visible.
  image: { asset: string; name?: string; fit?: 'cover' | 'contain' | 'tile'; zoom?: number; at?: Pair }
  pattern: { node: string; zoom?: number; gap?: Pair; shift?: 'none' | 'rows' | 'columns' }
}
export type Paint = { [K in keyof PaintKinds]: Readonly<{ kind: K } & Painted & PaintKinds[K]> }[keyof PaintKinds]
export type Cap =
  | 'same'
  | 'butt'
  | 'round'
  | 'square'
  | 'arrow_lines'
  | 'arrow_equilateral'
  | 'triangle_filled'
  | 'circle_filled'
  | 'diamond_filled'
interface Lined {
  width?: number
  align?: 'center' | 'inside' | 'outside'
  cap?: 'butt' | 'round' | 'square'
  join?: 'miter' | 'round' | 'bevel'
  dash?: readonly number[]
  start?: Cap
  end?: Cap
}
export type Stroke = Paint & Readonly<Lined>

export type Ramp = Readonly<{ from?: Pair; to?: Pair; radius?: number }> // ends are shares of the box; `radius` is at `from`
interface Shadow {
  x?: number
  y?: number
  blur?: number
  spread?: number
  color?: string
  blend?: Blend
  behind?: boolean
}
interface EffectKinds {
  drop_shadow: Shadow
  inner_shadow: Shadow
  blur: { radius?: number; ramp?: Ramp }
  backdrop: { radius?: number; ramp?: Ramp }
  glass: {
    radius?: number
    depth?: number
    refraction?: number
    dispersion?: number
    angle?: number
    intensity?: number
    splay?: number
  }
  noise: {
    type?: 'mono' | 'duo' | 'multi'
    size?: Pair
    color?: string
    other?: string
    opacity?: number
    density?: number
    blend?: Blend
  }
  texture: { size?: Pair; radius?: number; clip?: boolean }
  invert: { amount?: number }
}
export type Effect = {
  [K in keyof EffectKinds]: Readonly<{ kind: K; off?: boolean } & EffectKinds[K]>
}[keyof EffectKinds]

export type Key = Readonly<{ time: number; value: number; ease?: Ease }>
export type Field =
  | 'OPACITY'
  | 'TRANSLATION_X'
  | 'TRANSLATION_Y'
  | 'SCALE_X'
  | 'SCALE_Y'
  | 'ROTATION'
  | 'WIDTH'
  | 'HEIGHT'
  | 'CORNER_RADIUS'
interface Between<T> {
  from?: T
  to?: T
  ease?: Ease
}
interface PresetKinds {
  Position: Between<Pair>
  Opacity: Between<number>
  Scale: Between<Pair>
  Rotation: Between<number>
  Size: Between<Pair>
  TextStagger: Between<Pair> & { by?: 'letter' | 'word' | 'line' }
  Path: { path?: string; ease?: Ease }
}
export type Style = keyof PresetKinds
export type Preset = {
  [K in Style]: Readonly<{ style: K; start?: number; duration?: number; props?: Readonly<PresetKinds[K]> }>
}[Style]
export type Motion = Readonly<{
  tracks?: Readonly<Partial<Record<Field, readonly Key[]>>>
  presets?: readonly Preset[]
}>

interface LetterStyle {
  'font.family'?: string
  'font.face'?: string
  'font.size'?: number
  'font.weight'?: number
  'font.italic'?: boolean
  'text.letter_spacing'?: number
  'text.line_height'?: number
  'text.line_height_unit'?: 'ratio' | 'px' | 'auto'
  'text.line_height_px'?: number
  'text.decoration'?: 'none' | 'underline' | 'strikethrough'
  'text.case'?: 'as_is' | 'upper' | 'lower' | 'small_caps'
  'paragraph.space_after'?: number
  'paragraph.indent'?: number
  'paragraph.level'?: number
  'list.type'?: 'none' | 'ordered' | 'unordered'
  'list.spacing'?: number
}
interface BlockStyle {
  'text.align'?: 'left' | 'center' | 'right' | 'justify'
  'text.box'?: 'auto' | 'auto_height' | 'fixed'
  'text.vertical_align'?: 'top' | 'middle' | 'bottom'
  'text.overflow'?: 'visible' | 'hidden' | 'clip' | 'ellipsis'
  'text.max_lines'?: number
  'text.trim'?: 'none' | 'cap'
  'text.direction'?: 'auto' | 'ltr' | 'rtl'
}
export type TextStyle = Readonly<LetterStyle & BlockStyle>
export type RangeStyle = Readonly<LetterStyle & { 'fill.color'?: string }>
export type TextRange = Readonly<{ start: number; end: number; style: RangeStyle }> // counted as users see letters; sorted, without overlaps

interface Common {
  id: string
  name?: string
  hidden?: boolean
  locked?: boolean
  effects?: readonly Effect[]
  motion?: Motion
  x?: number
  y?: number
  rotation?: number
  flip?: 'none' | 'x' | 'y' | 'xy'
  opacity?: number
  blend?: 'none' | Blend // without it, a group's content blends with what lies below the group
  mask?: 'none' | 'alpha' | 'luma'
  turn?: readonly [x: number, y: number, away: number]
}
interface Sized {
  w?: number
  h?: number
}
interface Filled {
  fills?: readonly Paint[]
  strokes?: readonly Stroke[]
}
export type Radius = number | readonly [number, number, number, number] // clockwise from the top left
export interface Frame extends Readonly<Common & Sized & Filled> {
  readonly kind: 'frame'
  readonly nodes?: readonly Node[]
  readonly radius?: Radius
  readonly clip?: boolean
  readonly duration?: number // only for top frames, whose time applies to everything in them
}
export interface Group extends Readonly<Common> {
  readonly kind: 'group'
  readonly nodes?: readonly Node[]
  readonly pivot?: Pair
  readonly depth?: boolean
}
export interface Shape extends Readonly<Common & Sized & Filled> {
  readonly kind: 'shape'
  readonly shape?: 'rect' | 'ellipse' | 'polygon' | 'star' | 'path'
  readonly radius?: Radius
  readonly points?: number
  readonly inner?: number
  readonly path?: string
  readonly evenodd?: boolean
}
export interface Text extends Readonly<Common & Sized & Filled> {
  readonly kind: 'text'
  readonly text?: string
  readonly style?: TextStyle
  readonly ranges?: readonly TextRange[]
}
interface NodeKinds {
  frame: Frame
  group: Group
  shape: Shape
  text: Text
}
export type Kind = keyof NodeKinds
export type Node = NodeKinds[Kind]
export type Design = Readonly<{ format: 1; id: string; next?: number; p3?: boolean; nodes?: readonly Node[] }>

// Tables

export type Unit = 'px' | 'deg' | 'ms' | 'share'
export type Form =
  | { is: 'number'; min: number; max: number; unit?: Unit; whole?: boolean; held?: boolean } // `held`: files may exceed the limits, and the nearest value counts
  | { is: 'flag' | 'color' | 'path' | 'id' }
  | { is: 'text'; min?: number; max: number; like?: RegExp }
  | { is: 'choice'; of: readonly string[] }
  | { is: 'tuple'; of: readonly Form[]; or?: Form } // `or`: a single value that stands for all
  | { is: 'list'; of: Form; min?: number; max: number; fault?: (items: readonly any[]) => string | undefined } // `fault`: a check of all items
  | { is: 'record'; of: Table }
  | { is: 'maybe'; of: Form } // or null
  | { is: 'props' } // members of any kind of node
  | { is: 'kinds'; by: string; of: Readonly<Record<string, Table>> } // the member `by` says which table applies
export interface Row<T = unknown> {
  label: string
  form: Form
  default?: T
} // without `default`, the member is required
export type Table = Readonly<Record<string, Row>>
// Has a row for every member of T and for nothing else. If one is forgotten, the code doesn't compile.
type TableOf<T> = { readonly [K in keyof T as Exclude<K, 'kind'>]-?: Row<T[K]> }
type TablesOf<Kinds, Shared = {}> = { readonly [K in keyof Kinds]: TableOf<Kinds[K] & Shared> }

export const max_nodes = 20_000
export const max_depth = 24 // groups of the picture can't be nested any deeper
export const max_letters = 100_000
export const max_number = limits.max_length
const max_duration = 300_000
export const max_shadows = limits.max_shadows // for one node; the same limit applies to noises
export const max_reach = limits.max_effect_length // px that an effect may blur or shift
export const { max_path_text } = limits

// The same names as in the picture, but in lower case.
export const blends = [
  'normal',
  'multiply',
  'screen',
  'overlay',
  'darken',
  'lighten',
  'color_dodge',
  'color_burn',
  'hard_light',
  'soft_light',
  'difference',
  'exclusion',
  'hue',
  'saturation',
  'color',
  'luminosity',
  'linear_burn',
  'linear_dodge',
] as const
export const eases = ['LINEAR', 'EASE_IN', 'EASE_OUT', 'EASE_IN_AND_OUT', 'HOLD'] as const

const row = <T>(label: string, form: Form, ...start: [NoInfer<T>?]): Row<T> => ({
  label,
  form,
  ...(start.length && { default: start[0] }),
})
const number = (min: number, max: number, unit?: Unit): Form => ({ is: 'number', min, max, unit })
const whole = (min: number, max: number): Form => ({ is: 'number', min, max, whole: true })
const choice = (...of: readonly string[]): Form => ({ is: 'choice', of })
const words = (max: number): Form => ({ is: 'text', max })
const pair = (of: Form): Form => ({ is: 'tuple', of: [of, of] })
const list = (of: Form, max: number, min = 0, fault?: (items: readonly any[]) => string | undefined): Form => ({
  is: 'list',
  of,
  max,
  min,
  fault,
})
const flag: Form = { is: 'flag' }
const color: Form = { is: 'color' }
const path: Form = { is: 'path' }
const id: Form = { is: 'id' }
const px = number(-max_number, max_number, 'px')
const length = number(0, max_number, 'px')
const reach = number(0, max_reach, 'px')
const shift = number(-max_reach, max_reach, 'px')
export const share = { is: 'number', min: 0, max: 1, unit: 'share' } as const satisfies Form
const angle = number(-max_number, max_number, 'deg')
const factor = number(-max_number, max_number, 'share')
const place = pair(factor)
const ease = choice(...eases)

const painted: TableOf<Painted> = { opacity: row('불투명도', share, 1), off: row('끄기', flag, false) }
const ramped = (from: Pair, to: Pair): TableOf<Ramped & Painted> => ({
  stops: row('색', list({ is: 'tuple', of: [share, color] }, 256, 2), [
    [0, '#000000ff'],
    [1, '#ffffffff'],
  ]),
  from: row('시작점', place, from),
  to: row('끝점', place, to),
  focus: row('초점. 없으면 시작점', place, undefined),
  side: row('둘째 반지름의 배율', number(0.001, 1000, 'share'), 1),
  ...painted,
})
const middle: Pair = [0.5, 0.5]
export const paints: TablesOf<PaintKinds, Painted> = {
  solid: { color: row('색', color, '#000000ff'), ...painted },
  linear: ramped([0.5, 0], [0.5, 1]),
  radial: ramped(middle, [1, 0.5]),
  angular: ramped(middle, [1, 0.5]),
  diamond: ramped(middle, [1, 0.5]),
  image: {
    asset: row('이미지 해시', { is: 'text', max: 64, like: /^[0-9a-f]{64}$/ }),
    name: row('파일 이름', words(200), ''),
    fit: row('맞춤', choice('cover', 'contain', 'tile'), 'cover'),
    zoom: row('배율', number(0.001, 1000, 'share'), 1),
    at: row('보이는 점', pair(share), middle),
    ...painted,
  },
  pattern: {
    node: row('반복할 노드', id),
    zoom: row('배율', number(0.001, 1000, 'share'), 1),
    gap: row('간격', pair(px), [0, 0]),
    shift: row('엇갈림', choice('none', 'rows', 'columns'), 'none'),
    ...painted,
  },
}
const caps = ['butt', 'round', 'square'] as const
const any_cap = choice(
  'same',
  ...caps,
  'arrow_lines',
  'arrow_equilateral',
  'triangle_filled',
  'circle_filled',
  'diamond_filled',
)
// The members that a stroke has besides its paint.
export const lined: TableOf<Lined> = {
  width: row('굵기', length, 1),
  align: row('위치. 프레임은 기본 "inside"', choice('center', 'inside', 'outside'), 'center'),
  cap: row('끝', choice(...caps), 'butt'),
  join: row('이음', choice('miter', 'round', 'bevel'), 'miter'),
  dash: row('대시', list(length, 32), []),
  start: row('시작 모양', any_cap, 'same'),
  end: row('끝 모양', any_cap, 'same'),
}
// Pictures of a frame end at its edge, so its lines lie inside unless somebody wants them elsewhere.
const frame_lined: TableOf<Lined> = { ...lined, align: { ...lined.align, default: 'inside' } }
const linesOf = (line: Table) =>
  row<readonly Stroke[] | undefined>(
    '선',
    list(
      {
        is: 'kinds',
        by: 'kind',
        of: Object.fromEntries(Object.entries(paints).map(([kind, table]) => [kind, { ...table, ...line }])),
      },
      64,
    ),
    [],
  )

const off = { off: row<boolean | undefined>('끄기', flag, false) }
const blend = choice(...blends)
const shadow: TableOf<Shadow & { off?: boolean }> = {
  x: row('가로', shift, 0),
  y: row('세로', shift, 0),
  blur: row('흐림', reach, 8),
  spread: row('확산', shift, 0),
  color: row('색', color, '#00000040'),
  blend: row('혼합', blend, 'normal'),
  behind: row('비치는 곳에도 그리기', flag, false),
  ...off,
}
const ramp: Form = {
  is: 'record',
  of: {
    from: row('시작점', place, [0.5, 0]),
    to: row('끝점', place, [0.5, 1]),
    radius: row('시작 흐림', reach, 0),
  } satisfies TableOf<Ramp>,
}
const blurred = {
  radius: row<number | undefined>('흐림', reach, 8),
  ramp: row<Ramp | undefined>('점진 흐림', ramp, undefined),
  ...off,
}
export const effects: TablesOf<EffectKinds, { off?: boolean }> = {
  drop_shadow: shadow,
  inner_shadow: shadow,
  blur: blurred,
  backdrop: blurred,
  glass: {
    radius: row('흐림', reach, 8),
    depth: row('깊이', number(1, max_reach, 'px'), 16),
    refraction: row('굴절', share, 0.5),
    dispersion: row('분산', share, 0),
    angle: row('빛 각도', angle, 45),
    intensity: row('빛 세기', share, 0.5),
    splay: row('번짐', share, 0),
    ...off,
  },
  noise: {
    type: row('종류', choice('mono', 'duo', 'multi'), 'mono'),
    size: row('입자 크기', pair(number(0.05, 1000, 'px')), [0.5, 0.5]),
    color: row('색', color, '#00000040'),
    other: row('둘째 색', color, '#ffffff40'),
    opacity: row('불투명도', share, 1),
    density: row('밀도', share, 0.5),
    blend: row('혼합', blend, 'normal'),
    ...off,
  },
  texture: {
    size: row('입자 크기', pair(number(0.05, 1000, 'px')), [4, 4]),
    radius: row('반경', reach, 4),
    clip: row('모양 안에만', flag, true),
    ...off,
  },
  invert: { amount: row('세기', share, 1), ...off },
}

function effectsFault(all: readonly Effect[]) {
  const count = (...kinds: Effect['kind'][]) => all.filter(({ kind }) => kinds.includes(kind)).length
  if (count('drop_shadow', 'inner_shadow') > max_shadows || count('noise') > max_shadows)
    return `그림자와 노이즈는 각각 ${max_shadows}개까지입니다`
  if (count('blur') > 1 || count('texture') > 1 || count('invert') > 1 || count('backdrop', 'glass') > 1)
    return '흐림, 텍스처, 반전과 배경 흐림 또는 유리는 하나씩입니다'
  return undefined
}

const time = number(0, max_duration, 'ms')
const keysFault = (keys: readonly Key[]) =>
  keys.some(({ time }, at) => at && time <= keys[at - 1]!.time) ? '키는 시각 순서이고 한 시각에 하나입니다' : undefined
const key = (value: Form): TableOf<Key> => ({
  time: row('시각', time),
  value: row('값', value),
  ease: row('다음 키까지', ease, 'LINEAR'),
})
const keys = (label: string, value = number(-max_number, max_number)): Row<readonly Key[] | undefined> =>
  row(label, list({ is: 'record', of: key(value) }, 500, 1, keysFault), undefined)
export const tracks: TableOf<NonNullable<Motion['tracks']>> = {
  OPACITY: keys('불투명도. 곱한다', { ...share, held: true }),
  TRANSLATION_X: keys('가로 이동. 더한다'),
  TRANSLATION_Y: keys('세로 이동. 더한다'),
  SCALE_X: keys('가로 배율. 곱한다'),
  SCALE_Y: keys('세로 배율. 곱한다'),
  ROTATION: keys('회전. 더한다'),
  WIDTH: keys('너비'),
  HEIGHT: keys('높이'),
  CORNER_RADIUS: keys('모서리 반지름'),
}
const between = <T>(of: Form, from: T, to: T) => ({
  from: row<T | undefined>('처음', of, from),
  to: row<T | undefined>('나중', of, to),
  ease: row<Ease | undefined>('이징', ease, 'EASE_OUT'),
})
export const presets: TablesOf<PresetKinds> = {
  Position: between<Pair>(pair(px), [0, 40], [0, 0]),
  Opacity: between(share, 0, 1),
  Scale: between<Pair>(pair(factor), [0.8, 0.8], [1, 1]),
  Rotation: between(angle, -15, 0),
  Size: between<Pair>(pair(number(0, 1000, 'share')), [0, 1], [1, 1]),
  TextStagger: {
    ...between<Pair>(pair(px), [0, 40], [0, 0]),
    by: row('차례', choice('letter', 'word', 'line'), 'letter'),
  },
  Path: { path: row('제자리에서 지나갈 길', path, ''), ease: row('이징', ease, 'EASE_OUT') },
}
const preset = (props: Table) => ({
  start: row('시작', time, 0),
  duration: row('길이', number(1, max_duration, 'ms'), 500),
  props: row('값', { is: 'record', of: props }, {}),
})
const preset_tables = Object.fromEntries(Object.entries(presets).map(([style, props]) => [style, preset(props)]))

const letter_style: TableOf<LetterStyle> = {
  'font.family': row('글꼴', words(200), 'Pretendard'),
  'font.face': row('굵기와 기울임으로 못 고르는 면의 이름', words(200), ''),
  'font.size': row('글자 크기', number(1, 4000, 'px'), 64),
  'font.weight': row('굵기', number(1, 1000), 400),
  'font.italic': row('기울임', flag, false),
  'text.letter_spacing': row('자간', number(-100_000, 100_000, 'px'), 0),
  'text.line_height': row('줄 높이 배율', number(0.1, 10, 'share'), 1.2),
  'text.line_height_unit': row('줄 높이 단위', choice('ratio', 'px', 'auto'), 'ratio'),
  'text.line_height_px': row('줄 높이', number(0, 100_000, 'px'), 0),
  'text.decoration': row('줄 긋기', choice('none', 'underline', 'strikethrough'), 'none'),
  'text.case': row('대소문자', choice('as_is', 'upper', 'lower', 'small_caps'), 'as_is'),
  'paragraph.space_after': row('문단 뒤 간격', number(0, 100_000, 'px'), 0),
  'paragraph.indent': row('첫 줄 들여쓰기', number(-100_000, 100_000, 'px'), 0),
  'paragraph.level': row('들여쓰기 단계', whole(0, 5), 0),
  'list.type': row('목록', choice('none', 'ordered', 'unordered'), 'none'),
  'list.spacing': row('목록 간격', number(0, 100_000, 'px'), 0),
}
export const text_style: TableOf<TextStyle> = {
  ...letter_style,
  'text.align': row('정렬', choice('left', 'center', 'right', 'justify'), 'left'),
  'text.box': row('글 상자. auto와 auto_height는 글에 맞춘다', choice('auto', 'auto_height', 'fixed'), 'auto'),
  'text.vertical_align': row('세로 정렬', choice('top', 'middle', 'bottom'), 'top'),
  'text.overflow': row('넘친 글', choice('visible', 'hidden', 'clip', 'ellipsis'), 'visible'),
  'text.max_lines': row('최대 줄 수. 0은 제한 없음', whole(0, 100_000), 0),
  'text.trim': row('세로 다듬기', choice('none', 'cap'), 'none'),
  'text.direction': row('방향', choice('auto', 'ltr', 'rtl'), 'auto'),
}
export const range_style: TableOf<RangeStyle> = {
  ...letter_style,
  'fill.color': row('글자 색. 없으면 채우기', color, undefined),
}
const rangesFault = (ranges: readonly TextRange[]) =>
  ranges.some(({ start, end }, at) => start >= end || (at && start < ranges[at - 1]!.end))
    ? '글자 범위는 순서대로이고 겹치지 않습니다'
    : undefined
const range: TableOf<TextRange> = {
  start: row('첫 글자', whole(0, max_letters)),
  end: row('끝 글자 다음', whole(1, max_letters)),
  style: row('모양', { is: 'record', of: range_style }),
}

const common: TableOf<Common> = {
  id: row('ID', id),
  name: row('이름', words(200), ''),
  hidden: row('숨김', flag, false),
  locked: row('잠금', flag, false),
  effects: row('효과', list({ is: 'kinds', by: 'kind', of: effects }, 2 * max_shadows + 4, 0, effectsFault), []),
  motion: row(
    '모션',
    {
      is: 'record',
      of: {
        tracks: row('키', { is: 'record', of: tracks }, {}),
        presets: row('프리셋', list({ is: 'kinds', by: 'style', of: preset_tables }, 100), []),
      } satisfies TableOf<Motion>,
    },
    {},
  ),
  x: row('가로 위치', px, 0),
  y: row('세로 위치', px, 0),
  rotation: row('회전', angle, 0),
  flip: row('뒤집기', choice('none', 'x', 'y', 'xy'), 'none'),
  opacity: row('불투명도', share, 1),
  blend: row('혼합', choice('none', ...blends), 'none'),
  mask: row('뒤따르는 형제를 자르는 마스크', choice('none', 'alpha', 'luma'), 'none'),
  turn: row('3D 회전 x, y와 멀어지는 거리', { is: 'tuple', of: [angle, angle, px] }, [0, 0, 0]),
}
const sized: TableOf<Sized> = { w: row('너비', length, 100), h: row('높이', length, 100) }
const filled: TableOf<Filled> = {
  fills: row('채우기', list({ is: 'kinds', by: 'kind', of: paints }, 64), []),
  strokes: linesOf(lined),
}
const radius: Row<Radius | undefined> = row(
  '모서리 반지름. 하나 또는 왼쪽 위부터 넷',
  { is: 'tuple', of: [length, length, length, length], or: length },
  0,
)
// The tables of nodes contain each other, so the list for `nodes` is filled in below.
const node_tables: Record<string, Table> = {}
const nodes: Row<readonly Node[] | undefined> = row(
  '아래에서 위로 놓인 노드',
  list({ is: 'kinds', by: 'kind', of: node_tables }, max_nodes),
  [],
)
export const node_kinds: TablesOf<NodeKinds> = {
  frame: {
    ...common,
    ...sized,
    ...filled,
    strokes: linesOf(frame_lined),
    nodes,
    radius,
    clip: row('내용 자르기', flag, true),
    duration: row('길이. 맨 위 프레임만', number(1, max_duration, 'ms'), 4000),
  },
  group: {
    ...common,
    nodes,
    pivot: row('회전 중심', pair(px), [0, 0]),
    depth: row('돌린 자식끼리 파고들기', flag, false),
  },
  shape: {
    ...common,
    ...sized,
    ...filled,
    shape: row('모양', choice('rect', 'ellipse', 'polygon', 'star', 'path'), 'rect'),
    radius,
    points: row('꼭짓점 수', whole(3, 200), 5),
    inner: row('별의 안쪽 반지름 배율', share, 0.4),
    path: row('길. M L Q C Z와 좌표를 빈칸 하나로. 상자에 맞춰 늘인다', path, ''),
    evenodd: row('겹친 곳 비우기', flag, false),
  },
  text: {
    ...common,
    ...sized,
    ...filled,
    text: row('글', words(max_letters), ''),
    style: row('모양', { is: 'record', of: text_style }, {}),
    ranges: row('글자 범위의 모양', list({ is: 'record', of: range }, 10_000, 0, rangesFault), []),
  },
}
Object.assign(node_tables, node_kinds)
export const design_table: TableOf<Design> = {
  format: row('형식', whole(1, 1)),
  id: row('문서', { is: 'text', max: 32, like: /^[0-9a-f]{32}$/ }),
  next: row('다음 자동 ID 번호', whole(1, Number.MAX_SAFE_INTEGER), 1),
  p3: row('Display P3 색', flag, false),
  nodes,
}
export const kind_labels: Readonly<Record<Kind, string>> = { frame: '프레임', group: '그룹', shape: '도형', text: '글' }
const shape_labels = { rect: '사각형', ellipse: '타원', polygon: '다각형', star: '별', path: '패스' }
export const isLine = (node: Node) => node.kind === 'shape' && node.shape === 'path' && valueOf(node, 'h') === 0
const shapeTitle = (node: Shape) => {
  if (!isLine(node)) return shape_labels[node.shape ?? 'rect']
  return node.strokes?.some(({ end }) => end?.startsWith('arrow')) ? '화살표' : '선'
}
// The title shown for a node, even if it has no name.
export const titleOf = (node: Node): string =>
  node.name ||
  (node.kind === 'text' && node.text?.trim().split('\n')[0]!.slice(0, 60)) ||
  (node.kind === 'shape' ? shapeTitle(node) : kind_labels[node.kind])

export const alignOf = (node: Node, { align }: Pick<Stroke, 'align'>): NonNullable<Stroke['align']> =>
  align ?? (node.kind === 'frame' ? frame_lined : lined).align.default!
// Returns a member's value or its default.
export function valueOf<N extends Node, K extends keyof N & string>(node: N, member: K): NonNullable<N[K]> {
  return (node[member] ?? (node_kinds[node.kind] as Table)[member]?.default) as NonNullable<N[K]>
}
// Does the same for all members of a paint, an effect or any other record with a table.
export const filledIn = <T extends object>(record: T, table: Table): Required<T> =>
  ({
    ...Object.fromEntries(
      Object.entries(table).flatMap(([name, { default: start }]) => (start === undefined ? [] : [[name, start]])),
    ),
    ...record,
  }) as Required<T>
// A mask applies to the siblings after it, up to the next mask.
export const isMask = (node: Node) => !!node.mask && node.mask !== 'none'
export const childrenOf = (node: Node | Design): readonly Node[] => ('nodes' in node && node.nodes) || []
