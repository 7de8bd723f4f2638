// Checks the answers of frames that run foreign code. Modules can change everything in there, so only members of a
// known type and size are accepted. All others are left out.
import {
  maxRows,
  type Box,
  type Checked,
  type Drawn,
  type ElementDetail,
  type ElementPage,
  type ElementRow,
  type Field,
  type Point,
  type Problem,
  type Spot,
  type Warning,
} from './player/protocol'

const maxText = 500 // characters
const maxList = 500

type Form<T> = (value: any) => T | undefined

const text: Form<string> = value => (typeof value === 'string' ? value.slice(0, maxText) : undefined)
const number: Form<number> = value => (Number.isFinite(value) ? value : undefined)
const oneOf =
  <T extends string>(...names: T[]): Form<T> =>
  value =>
    names.find(name => name === value)
const list =
  <T>(form: Form<T>, most = maxList): Form<T[]> =>
  value =>
    Array.isArray(value)
      ? value
          .slice(0, most)
          .map(form)
          .filter(one => one !== undefined)
      : undefined

// Rejects the whole record if a needed member is missing or invalid.
function record<T extends object>(
  needed: { [K in keyof T]?: Form<T[K]> },
  more: { [K in keyof T]?: Form<T[K]> } = {},
): Form<T> {
  return value => {
    if (typeof value !== 'object' || !value) return undefined
    const made: Partial<T> = {}
    for (const [name, form] of Object.entries({ ...needed, ...more }) as [keyof T, Form<T[keyof T]>][]) {
      const member = form(value[name])
      if (member !== undefined) made[name] = member
      else if (name in needed) return undefined
    }
    return made as T
  }
}

const line: Form<number | null> = value => (Number.isInteger(value) && value > 0 ? value : null)
const pane = oneOf('html', 'css', 'js')
const warning = record<Warning>({ pane, line, message: text })
const problem = record<Problem>(
  { pane, line, message: text, phase: oneOf('syntax', 'mount', 'params', 'seek', 'camera') },
  { clip: text, frame: number, loop: value => (value === true ? true : undefined) },
)
const spot = record<Spot>({ clip: text }, { element: text })

const plain: Form<number | boolean | string> = value =>
  typeof value === 'boolean' ? value : (number(value) ?? text(value))
const field = record<Field>(
  {
    key: text,
    label: text,
    field_type: oneOf('string', 'textarea', 'number', 'color', 'boolean', 'select', 'font', 'image'),
  },
  { default_value: plain, min: number, max: number, step: number, options: list(text) },
)
const row = record<ElementRow>({ id: text, label: text, tag: text, kind: text, depth: number })
const page = record<ElementPage>({
  at: number,
  rows: list(row, maxRows),
  total: number,
  next_offset: value => number(value) ?? null,
})
const detail = record<ElementDetail>({ id: text, label: text, kind: text, at: number, fields: list(field) })

const point: Form<Point> = value => {
  const [x, y] = [number(value?.[0]), number(value?.[1])]
  return x === undefined || y === undefined ? undefined : [x, y]
}
const box: Form<Box> = value => {
  const corners = list(point, 4)(value)
  return corners?.length === 4 ? (corners as Box) : undefined
}

const unreadable = () => new Error('장면의 답을 읽을 수 없습니다')
function must<T>(value: T | undefined): T {
  if (value === undefined) throw unreadable()
  return value
}

export const drawn = (answer: unknown): Drawn => must(record<Drawn>({ problems: list(problem), frame: number })(answer))
export const problems = (answer: unknown): Problem[] => must(list(problem)(answer))
export const spots = (answer: unknown): Spot[] => must(list(spot)(answer))
export function boxes(answer: unknown, count: number): (Box | null)[] {
  if (!Array.isArray(answer)) throw unreadable()
  return Array.from({ length: count }, (_, at) => box(answer[at]) ?? null)
}
export const elements = (answer: unknown): ElementPage | ElementDetail | Field[] =>
  must(Array.isArray(answer) ? list(field)(answer) : (detail(answer) ?? page(answer)))
export const checked = (answer: unknown): Checked =>
  must(record<Checked>({ problems: list(problem), warnings: list(warning), checked_frames: list(number) })(answer))
