// The code of a module in its panes. Templates have three, functions one.
import type { Module } from '../../frames/player/protocol'

export type PaneId = 'html' | 'css' | 'js'
export type Sources = Partial<Record<PaneId, string>>

export const panes = {
  html: { name: 'HTML', kind: 'html' },
  css: { name: 'CSS', kind: 'css' },
  js: { name: 'JS', kind: 'script' },
} as const

export const sourcesOf = ({ format, code_js, html = '', css = '', js = '' }: Module): Sources =>
  format === 'html' ? { html, css, js } : { js: code_js }

export const panesOf = (module: Module) => Object.keys(sourcesOf(module)) as PaneId[]

export const withSources = <T extends Module>(module: T, sources: Sources): T =>
  module.format === 'html' ? { ...module, ...sources } : { ...module, code_js: sources.js ?? module.code_js }

export const sameSources = (a: Sources, b: Sources) => panesOfAll.every(pane => a[pane] === b[pane])
const panesOfAll = Object.keys(panes) as PaneId[]
