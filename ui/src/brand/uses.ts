// Tells what the colours of modules are used for. They are recognised by the keys of their fields, even in modules
// written by users.
import type { KitColors } from './kit'

// `text` is the colour of letters, and `card` that of what is behind them. `own` depends on the old colour.
export type Role = keyof KitColors | 'card' | 'own'
export interface Use {
  role: Role
  on?: string | null // key of the colour behind it; null: whatever is below the clip
  words?: boolean // letters use it too
}

// Backgrounds of text. The first one that a module has counts.
const cards = ['bgColor', 'paperColor', 'cellColor']

const usual: Record<string, Use> = {
  textColor: { role: 'text' },
  accentColor: { role: 'accent' },
  bgColor: { role: 'card' },
  paperColor: { role: 'card' },
  cellColor: { role: 'card' },
  secondColor: { role: 'second' },
  nameColor: { role: 'second', words: true },
  barColor: { role: 'second' },
  haloColor: { role: 'second' },
  lineColor: { role: 'text' },
  dotColor: { role: 'text' },
}

// Exceptions for built-in modules.
const special: Record<string, Record<string, Use>> = {
  'big-letters': { accentColor: { role: 'accent', on: null }, bgColor: { role: 'text', on: 'accentColor' } },
  button: { textColor: { role: 'text', on: 'accentColor' } },
  'typed-button': { labelColor: { role: 'text', on: 'accentColor' } },
  ticket: { accentColor: { role: 'accent', on: null } },
  field: { accentColor: { role: 'accent', on: null } },
  'notice-card': { accentColor: { role: 'accent', on: null } },
  plans: { accentColor: { role: 'accent', on: null }, bestColor: { role: 'text', on: 'accentColor' } },
  'ticket-stub': { accentColor: { role: 'background', on: null } },
  calendar: { chosenColor: { role: 'text', on: 'accentColor' } },
  'postcard-back': {
    accentColor: { role: 'accent', on: null },
    stampColor: { role: 'background', on: null },
    letterColor: { role: 'text', on: 'accentColor' },
  },
  'price-table': { bestColor: { role: 'text', on: 'accentColor' } },
  areas: {
    beforeColor: { role: 'background' },
    textColor: { role: 'text', on: 'beforeColor' },
    bgColor: { role: 'accent' },
    afterTextColor: { role: 'text', on: 'bgColor' },
    accentColor: { role: 'second' },
  },
  drawers: {
    bgColor: { role: 'background' },
    accentColor: { role: 'accent', on: null },
    secondColor: { role: 'second', on: null },
  },
  'island-map': {
    bgColor: { role: 'second' },
    textColor: { role: 'text', on: 'bgColor' },
    lineColor: { role: 'text', on: 'landColor' },
    accentColor: { role: 'accent', on: null },
  },
  logo: { letterColor: { role: 'text', on: 'accentColor' } },
  phone: { bgColor: { role: 'second' } },
  light: { bgColor: { role: 'background' } },
  'code-window': { bgColor: { role: 'background' } },
  'basic-shape': { bgColor: { role: 'own' } },
  'basic-path': { strokeColor: { role: 'accent' } },
  'basic-pattern': { color: { role: 'accent' } },
  caption: { color: { role: 'text' }, activeColor: { role: 'accent', words: true } },
}
const accentedWords = new Set('basic-text counter wheel quote repeat code-window bubble'.split(' '))

// Modules that fill the picture, so that others are on top of them, with their most visible colour.
export const grounds: Record<string, string> = {
  'big-letters': 'accentColor',
  drawers: 'bgColor',
  'island-map': 'bgColor',
  light: 'bgColor',
  areas: 'beforeColor',
}

// Returns the uses by key, with colours that are behind others first. `seen` tells whether a card is visible.
export function usesOf(module: string, keys: readonly string[], seen: boolean): [string, Use][] {
  const card = seen ? cards.find(key => keys.includes(key)) : undefined
  const uses = keys.flatMap((key): [string, Use][] => {
    const use = special[module]?.[key] ?? usual[key]
    if (!use) return []
    const words = use.words || (key === 'accentColor' && accentedWords.has(module))
    const on = use.on !== undefined ? use.on : key === card ? null : card
    return [[key, { role: use.role, ...(on && { on }), ...(words && { words }) }]]
  })
  return uses.sort(([, a], [, b]) => Number(!!a.on) - Number(!!b.on))
}

// Modules with small text, which uses the brand's second font.
export const smallWords = new Set('caption code-window checklist field calendar price-table gauge bars'.split(' '))
