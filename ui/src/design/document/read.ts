// Checks values from files, agents and panels against the tables. The first wrong value is refused with its path.
import { Refusal } from '../../native/errors'
import { max_elements, readPath } from '../picture/path'
import { design_table, max_depth, max_number, max_path_text, type Design, type Form, type Table } from './schema'
import { nextPlaces, placesOf } from './tree'

export const hints = {
  help: 'design_help에서 칸과 범위를 확인하세요.',
  list: 'design_list로 id와 부모를 확인하세요.',
  locked: '잠금을 먼저 푸세요.',
}
const rowOf = (table: Table, name: string) => (Object.hasOwn(table, name) ? table[name] : undefined)
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export function isSame(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (Array.isArray(a)) return Array.isArray(b) && a.length === b.length && a.every((item, at) => isSame(item, b[at]))
  if (!isRecord(a) || !isRecord(b)) return false
  const names = Object.keys(a)
  return (
    names.length === Object.keys(b).length && names.every(name => Object.hasOwn(b, name) && isSame(a[name], b[name]))
  )
}

function isPath(text: string) {
  if (!text) return true
  if (text.length > max_path_text || !/^M [ MLQCZ\d.-]*$/.test(text)) return false
  const path = readPath(text)
  return !!path && path.verbs.length <= max_elements && path.points.every(value => Math.abs(value) <= max_number)
}

const range = (min: number, max: number) => `${min.toLocaleString('en')}부터 ${max.toLocaleString('en')}까지`
// Describes in words what a form accepts.
export function describe(form: Form): string {
  switch (form.is) {
    case 'number':
      return `${range(form.min, form.max)}의 ${form.whole ? '정수' : '수'}`
    case 'flag':
      return 'true 또는 false'
    case 'color':
      return '색 "#rrggbbaa"(소문자)'
    case 'path':
      return '"M 0 0 L 10 0 Z" 같은 길'
    case 'id':
      return 'a-z, 0-9, _, -로 된 48자까지의 ID'
    case 'text':
      return form.like
        ? `${form.like.source}에 맞는 글`
        : `${form.min ? `${form.min}자부터 ` : ''}${form.max.toLocaleString('en')}자까지의 글`
    case 'choice':
      return `${form.of.join(', ')} 가운데 하나`
    case 'tuple':
      return `${form.or ? `${describe(form.or)} 또는 ` : ''}[${form.of.map(describe).join(', ')}]`
    case 'list':
      return `목록(${form.min ?? 0}~${form.max.toLocaleString('en')}개)`
    case 'record':
    case 'props':
      return '객체'
    case 'maybe':
      return `${describe(form.of)} 또는 null`
    case 'kinds':
      return `${form.by}가 ${Object.keys(form.of).join(', ')} 가운데 하나인 객체`
  }
}

// `file` accepts members that a newer program may have written. `command` refuses unknown members, allows nodes without
// an ID, and drops members that have their default value.
export class Reader {
  private readonly way: (string | number)[] = []
  constructor(
    private readonly from: 'file' | 'command',
    private readonly start = '',
  ) {}

  get place() {
    return this.way.reduce<string>(
      (text, step) => text + (typeof step === 'number' ? `[${step}]` : text ? `.${step}` : step),
      this.start,
    )
  }
  fail(code: 'unknown' | 'value' | 'limit', message: string): never {
    throw new Refusal(code, `${this.place}${this.place && ': '}${message}`, hints.help, { at: this.place })
  }

  in<T>(member: string, read: () => T): T {
    this.way.push(member)
    const result = read()
    this.way.pop()
    return result
  }
  value(form: Form, value: unknown): unknown {
    if (form.is === 'number' && form.held && this.from === 'file' && typeof value === 'number')
      value = Math.max(form.min, Math.min(form.max, value))
    if (this.fits(form, value)) {
      if (form.is === 'tuple') return Array.isArray(value) ? this.each(value, at => form.of[at]!) : value
      if (form.is === 'list') return this.list(form, value as unknown[])
      if (form.is === 'record') return this.record(form.of, value as Record<string, unknown>)
      if (form.is === 'kinds')
        return this.record(
          form.of[(value as Record<string, string>)[form.by]!]!,
          value as Record<string, unknown>,
          form.by,
        )
      return value
    }
    this.fail('value', `값은 ${describe(form)}입니다`)
  }

  private fits(form: Form, value: unknown): boolean {
    switch (form.is) {
      case 'number':
        return (
          typeof value === 'number' &&
          value >= form.min &&
          value <= form.max &&
          (!form.whole || Number.isInteger(value))
        )
      case 'flag':
        return typeof value === 'boolean'
      case 'color':
        return typeof value === 'string' && /^#[0-9a-f]{8}$/.test(value)
      case 'path':
        return typeof value === 'string' && isPath(value)
      case 'id':
        return typeof value === 'string' && /^[a-z0-9_-]{1,48}$/.test(value)
      // Half a surrogate pair can't be saved.
      case 'text':
        return (
          typeof value === 'string' &&
          value.length >= (form.min ?? 0) &&
          value.length <= form.max &&
          (form.like ? form.like.test(value) : !/\p{Surrogate}/u.test(value))
        )
      case 'choice':
        return typeof value === 'string' && form.of.includes(value)
      case 'tuple':
        return Array.isArray(value) ? value.length === form.of.length : !!form.or && this.fits(form.or, value)
      case 'list':
        return Array.isArray(value)
      case 'record':
      case 'props':
        return isRecord(value)
      case 'maybe':
        return value === null || this.fits(form.of, value)
      case 'kinds':
        return isRecord(value) && typeof value[form.by] === 'string' && Object.hasOwn(form.of, value[form.by] as string)
    }
  }

  private list(form: Form & { is: 'list' }, value: unknown[]) {
    if (value.length < (form.min ?? 0) || value.length > form.max)
      this.fail('limit', `${form.min ?? 0}~${form.max.toLocaleString('en')}개여야 합니다`)
    const read = this.each(value, () => form.of)
    const fault = form.fault?.(read)
    if (fault) this.fail('value', fault)
    return read
  }

  // Returns the same list object unless something in it was dropped.
  private each(list: unknown[], formOf: (at: number) => Form): unknown[] {
    let read = list
    const depth = this.way.length
    if (depth > 2 * max_depth + 10) this.fail('limit', `${max_depth}단계까지 넣을 수 있습니다`)
    for (let at = 0; at < list.length; at++) {
      this.way[depth] = at
      const item = this.value(formOf(at), list[at])
      if (item === list[at]) continue
      if (read === list) read = [...list]
      read[at] = item
    }
    this.way.length = depth
    return read
  }

  record(table: Table, record: Record<string, unknown>, by?: string): Record<string, unknown> {
    let read = record
    const depth = this.way.length
    for (const name of Object.keys(record)) {
      if (name === by || record[name] === undefined) continue
      this.way[depth] = name
      const row = rowOf(table, name)
      if (!row) {
        if (this.from === 'command') this.fail('unknown', '모르는 칸입니다')
        continue
      }
      const value = this.value(row.form, record[name])
      const isDefault = this.from === 'command' && 'default' in row && isSame(value, row.default)
      if (value === record[name] && !isDefault) continue
      if (read === record) read = { ...record }
      if (isDefault) delete read[name]
      else read[name] = value
    }
    this.way.length = depth
    for (const name of neededOf(table))
      if (!Object.hasOwn(record, name) && !(this.from === 'command' && by === 'kind' && name === 'id'))
        this.fail('value', `${name} 칸이 없습니다`)
    return read
  }

  // Returns a record with some members changed. Null resets a member to its default, and records inside it are changed
  // the same way.
  patched(table: Table, record: Record<string, unknown>, patch: Record<string, unknown>): Record<string, unknown> {
    const next = { ...record }
    const depth = this.way.length
    for (const name of Object.keys(patch)) {
      this.way[depth] = name
      const row = rowOf(table, name) ?? this.fail('unknown', '모르는 칸입니다')
      const [old, given] = [record[name], patch[name]]
      if (given === undefined) continue
      if (given === null && !('default' in row)) this.fail('value', '지울 수 없습니다')
      const value =
        given === null
          ? row.default
          : row.form.is === 'record' && isRecord(given)
            ? this.patched(row.form.of, isRecord(old) ? old : {}, given)
            : this.value(row.form, given)
      if ('default' in row && isSame(value, row.default)) delete next[name]
      else next[name] = value
    }
    this.way.length = depth
    return next
  }
}

const needed = new Map<Table, string[]>()
function neededOf(table: Table): string[] {
  const names = needed.get(table) ?? Object.keys(table).filter(name => !('default' in table[name]!))
  needed.set(table, names)
  return names
}

// Numbers of automatic IDs are never reused, so the next one must be above all existing ones.
export const numberOf = (id: string) => Number(/-(\d{1,9})$/.exec(id)?.[1] ?? 0)

export function readDesign(text: string): Design {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch (failure) {
    throw new Refusal('value', `디자인 파일을 읽을 수 없습니다: ${(failure as Error).message}`)
  }
  if (isRecord(value) && typeof value.format === 'number' && value.format > 1)
    throw new Refusal('format', '더 새로운 프로그램에서 만든 디자인이라 열 수 없습니다.')
  const design = new Reader('file').value({ is: 'record', of: design_table }, value) as Design
  let next = design.next ?? 1
  for (const id of placesOf(design).keys()) next = Math.max(next, numberOf(id) + 1)
  if (next === (design.next ?? 1)) return design
  const numbered = { ...design, next }
  nextPlaces(design).keepFor(numbered)
  return numbered
}
export const emptyDesign = (): Design => ({ format: 1, id: crypto.randomUUID().replaceAll('-', '') })
export const designText = (design: Design) => JSON.stringify(design)
