// Names clips for people, by a name that somebody gave them or else by the text that they show.
import type { Module } from '../../frames/player/protocol'
import type { Clip } from './scene'

type Fields = Pick<Module, 'params_schema' | 'default_params'>

// Returns the first value of a module that looks like text. Values with a description are data.
export function shownText(clip: Clip, module: Fields | undefined, words = /\p{L}/u) {
  for (const { key, field_type, description } of module?.params_schema ?? []) {
    if (description || (field_type !== 'string' && field_type !== 'textarea')) continue
    const text = clip.params[key] ?? module!.default_params[key]
    if (typeof text === 'string' && words.test(text)) return { key, text }
  }
  return undefined
}

export function calledBy(clip: Clip, module: (Fields & { title: string }) | undefined): string {
  if (!module || clip.label !== module.title || clip.kind === 'camera') return clip.label
  return shownText(clip, module, /\S/)?.text.trim().replace(/\s+/g, ' ') ?? clip.label
}
