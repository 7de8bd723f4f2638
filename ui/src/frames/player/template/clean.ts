// Removes everything that templates may not contain, and reports it with its line.
import type { Warning } from '../protocol'

const page =
  'div span p h1 h2 h3 h4 h5 h6 ul ol li dl dt dd table thead tbody tfoot tr td th caption img b i u s em strong small mark sub sup br hr blockquote q code pre figure figcaption section article header footer main aside nav time'
const drawing =
  'svg g path circle rect line polyline polygon ellipse defs linearGradient radialGradient stop clipPath mask text tspan'
const allowed = new Set(`${page} ${drawing}`.toLowerCase().split(' '))
const reaches = /^(src|href|xlink:href|srcset|poster|data|action|formaction|ping|background)$/i
const outside = /url\((?!\s*["']?\s*(#|data:))/i
const moving = /^(animation|transition)/

const lineAt = (source: string, at: number) => (at < 0 ? null : source.slice(0, at).split('\n').length)

// If something forbidden occurs twice, each warning gets its own line.
export function cleanMarkup(source: string, warn: (warning: Warning) => void = () => {}): DocumentFragment {
  const found = new Map<string, number>()
  const tell = (what: RegExp, message: string) => {
    const rest = found.get(what.source) ?? 0,
      at = source.slice(rest).search(what)
    found.set(what.source, at < 0 ? rest : rest + at + 1)
    warn({ pane: 'html', line: lineAt(source, at < 0 ? -1 : rest + at), message })
  }
  // Nothing in a separate document is run or loaded.
  const holder = new DOMParser()
    .parseFromString(`<template>${source}</template>`, 'text/html')
    .querySelector('template')!
  const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
  for (const element of [...holder.content.querySelectorAll('*')]) {
    const name = element.tagName.toLowerCase()
    if (!allowed.has(name)) {
      if (holder.content.contains(element))
        tell(new RegExp(`<${escaped(name)}\\b`, 'i'), `<${name}> 는 쓸 수 없어 빠졌어요`)
      element.remove()
      continue
    }
    for (const { name, value } of [...element.attributes]) {
      const out = reaches.test(name) && !/^\s*({{[^}]*}}\s*$|#)/.test(value)
      if (!/^on/i.test(name) && !out && !outside.test(value)) continue
      element.removeAttribute(name)
      tell(
        new RegExp(`\\s${escaped(name)}\\s*=`, 'i'),
        out ? `${name} 에 바깥 주소는 쓸 수 없어요` : `${name} 는 쓸 수 없어 빠졌어요`,
      )
    }
  }
  return holder.content
}

export function cleanStyle({ style }: { style: CSSStyleDeclaration }): string[] {
  const dropped = [...style].filter(name => moving.test(name) || outside.test(style.getPropertyValue(name)))
  for (const name of dropped) style.removeProperty(name)
  return dropped
}

export function cleanSheet(source: string, warn: (warning: Warning) => void = () => {}): CSSStyleSheet {
  const sheet = new CSSStyleSheet(),
    plain = source.replace(/\/\*[\s\S]*?(\*\/|$)/g, comment => comment.replace(/[^\n]/g, ' '))
  for (const [, name] of plain.matchAll(/@(import|font-face|(?:-webkit-)?keyframes)\b/g))
    warn({ pane: 'css', line: lineAt(plain, plain.indexOf(`@${name}`)), message: `@${name} 은 쓸 수 없어 빠졌어요` })
  const found = plain.matchAll(/(?:^|[;{\s])((?:-webkit-)?(?:animation|transition)[\w-]*|[\w-]+)\s*:([^;{}]*)/g)
  for (const { 1: name, 2: value, index } of found) {
    const moves = moving.test(name!.replace('-webkit-', ''))
    if (moves || outside.test(value!))
      warn({
        pane: 'css',
        line: lineAt(plain, index + 1),
        message: moves
          ? `${name} 은 쓸 수 없어 빠졌어요. enter · exit 를 쓰세요`
          : `${name} 에 바깥 주소는 쓸 수 없어요`,
      })
  }
  sheet.replaceSync(plain.replace(/@import[^;]*;?/g, ''))
  cleanRules(sheet)
  return sheet
}

function cleanRules(holder: { cssRules: CSSRuleList; deleteRule(at: number): void }) {
  for (let at = holder.cssRules.length - 1; at >= 0; at--) {
    const rule = holder.cssRules[at]!
    if (rule instanceof CSSKeyframesRule || rule instanceof CSSFontFaceRule || rule instanceof CSSImportRule)
      holder.deleteRule(at)
    else {
      if ('style' in rule) cleanStyle(rule as CSSStyleRule)
      if ('cssRules' in rule) cleanRules(rule as CSSGroupingRule)
    }
  }
}
