// The panes in which a module is edited: its code, and the values that it takes. Templates have three panes for code,
// other modules have one.
import type { Field, Module } from '../../frames/player/protocol'

export type PaneId = 'html' | 'css' | 'js'
// `fields` holds the values as JSON text, so that a draft of them is kept, tried and discarded like code.
export type Sources = Partial<Record<PaneId | 'fields', string>>

export const panes = {
  html: { name: 'HTML', kind: 'html' },
  css: { name: 'CSS', kind: 'css' },
  js: { name: 'JS', kind: 'script' },
} as const

export const codeOf = ({ format, code_js, html = '', css = '', js = '' }: Module): Partial<Record<PaneId, string>> =>
  format === 'html' ? { html, css, js } : { js: code_js }

export const sourcesOf = (module: Module): Sources => ({
  ...codeOf(module),
  fields: JSON.stringify(module.params_schema),
})
export const panesOf = (module: Module) => Object.keys(codeOf(module)) as PaneId[]
export const fieldsIn = ({ fields }: Sources): Field[] => JSON.parse(fields ?? '[]') as Field[]

// An entry of `default_params` is kept unless somebody changed its field's default value.
function withFields<T extends Module>(module: T, fields: readonly Field[]): T {
  const old = new Map(module.params_schema.map(field => [field.key, field]))
  const others = Object.entries(module.default_params).filter(([key]) => !old.has(key))
  const own = fields.map(({ key, default_value }) => {
    const kept = old.get(key)?.default_value === default_value ? module.default_params[key] : undefined
    return [key, kept ?? default_value]
  })
  return { ...module, params_schema: fields, default_params: Object.fromEntries([...others, ...own]) }
}
export function withSources<T extends Module>(module: T, { fields, ...code }: Sources): T {
  const next = module.format === 'html' ? { ...module, ...code } : { ...module, code_js: code.js ?? module.code_js }
  return fields === undefined || fields === sourcesOf(module).fields ? next : withFields(next, fieldsIn({ fields }))
}

export const sameSources = (a: Sources, b: Sources) =>
  (['html', 'css', 'js'] as const).every(pane => a[pane] === b[pane]) &&
  (a.fields === undefined || b.fields === undefined || a.fields === b.fields)
