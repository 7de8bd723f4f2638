// Helpers for writing built-in modules. Those have the same form as users' own, so that anyone can copy and edit them.
//
// Lengths are in percent of the picture's shorter side, so that modules fit every size and ratio.
import type { Field, Module } from '../player/protocol'

export interface BuiltIn extends Module {
  title: string
  description: string
  visual_trigger: string // when to use it
  tags: string[] // search words, in Korean and in English
}

type Common = Omit<BuiltIn, 'code_js' | 'format' | 'html' | 'css' | 'js' | 'default_params'>
export type Template = Common & { html: string; css: string; js?: string }
export type Coded = Common & { code_js: string }

const defaults = (fields: Field[]) => Object.fromEntries(fields.map(({ key, default_value }) => [key, default_value]))

export const template = ({ js = '', ...module }: Template): BuiltIn => ({
  ...module,
  format: 'html',
  js,
  code_js: '',
  default_params: defaults(module.params_schema),
})
export const coded = (module: Coded): BuiltIn => ({ ...module, default_params: defaults(module.params_schema) })

// ---- Fields

type Type = Field['field_type']
const field =
  <Value extends string | boolean>(field_type: Type) =>
  (key: string, label: string, default_value: Value): Field => ({ key, label, field_type, default_value })

export const text = field<string>('string')
export const lines = field<string>('textarea')
export const color = field<string>('color')
export const toggle = field<boolean>('boolean')
export const image = (key = 'image', label = '사진'): Field => field<string>('image')(key, label, '')
export const number = (
  key: string,
  label: string,
  default_value: number,
  [min, max, step = 1]: [min: number, max: number, step?: number],
  unit?: string,
): Field => ({ key, label, field_type: 'number', default_value, min, max, step, ...(unit && { unit }) })
export const percent = (key: string, label: string, default_value = 100, max = 100): Field =>
  number(key, label, default_value, [0, max], '%')
export const choice = (key: string, label: string, options: string[], default_value = options[0]!): Field => ({
  key,
  label,
  field_type: 'select',
  default_value,
  options,
})

// Fields that a brand can fill in
export const font = field<string>('font')('font', '글꼴', '시스템')
export const smallFont: Field = { ...font, key: 'smallFont', label: '작은 글의 글꼴' }
export const textColor = (value: string, label = '글자 색') => color('textColor', label, value)
export const bgColor = (value: string, label = '바탕색') => color('bgColor', label, value)
export const accentColor = (value: string, label = '강조색') => color('accentColor', label, value)
export const leave = toggle('leave', '끝에 사라지기', true)

export const section = (section: string, ...fields: Field[]): Field[] => fields.map(field => ({ ...field, section }))

// ---- How an element appears and disappears, chosen by the user

const kinds = {
  흐려지기: 'fade',
  떠오르기: 'rise',
  내려오기: 'drop',
  왼쪽으로: 'left',
  오른쪽으로: 'right',
  튀어나오기: 'pop',
  줄어들기: 'zoom',
  닦아내기: 'wipe',
  또렷해지기: 'blur',
}
const none = '없음'

export const coming = (enter = '떠오르기', exit = '흐려지기', enterTime = 0.6, exitTime = 0.4): Field[] =>
  section(
    '들고 남',
    choice('enterKind', '들어올 때', [none, ...Object.keys(kinds)], enter),
    number('enterTime', '들어오는 시간', enterTime, [0, 5, 0.05], '초'),
    choice('exitKind', '나갈 때', [none, ...Object.keys(kinds)], exit),
    number('exitTime', '나가는 시간', exitTime, [0, 5, 0.05], '초'),
  )

// Attributes for an element that appears and disappears in these ways. For '없음', the fade lies outside the clip.
const chosen = (key: string) =>
  Object.entries(kinds).reduceRight(
    (rest, [name, kind]) => `${key} == '${name}' ? '${kind}' : ${rest}`,
    "'fade at -9s'",
  )
export const comes = `enter="{{${chosen('enterKind')}}} {{enterTime}}s" exit="{{${chosen('exitKind')}}} {{exitTime}}s"`
