// What people call a clip: by the name that somebody gave it, else by the words that it shows.
import type { Module } from '../../frames/player/protocol'
import type { Clip } from './scene'

type Fields = Pick<Module, 'params_schema' | 'default_params'>

// The first words of a module that look so; texts with a description are data.
export function wordsOf(clip: Clip, module: Fields | undefined, words = /\p{L}/u) {
  for (const { key, field_type, description } of module?.params_schema ?? []) {
    if (description || (field_type !== 'string' && field_type !== 'textarea')) continue
    const text = clip.params[key] ?? module!.default_params[key]
    if (typeof text === 'string' && words.test(text)) return { key, text }
  }
  return undefined
}

export function calledBy(clip: Clip, module: (Fields & { title: string }) | undefined): string {
  if (!module || clip.label !== module.title || clip.kind === 'camera') return clip.label
  return wordsOf(clip, module, /\S/)?.text.trim().replace(/\s+/g, ' ') ?? clip.label
}
