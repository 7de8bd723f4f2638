// The colours of code, made from the page's own.
import { HighlightStyle, syntaxHighlighting } from '@codemirror/language'
import { EditorView } from '@codemirror/view'
import { tags } from '@lezer/highlight'

const colors = syntaxHighlighting(
  HighlightStyle.define([
    { tag: [tags.tagName, tags.keyword, tags.controlKeyword, tags.moduleKeyword], color: 'var(--shape-ink)' },
    { tag: [tags.attributeName, tags.propertyName, tags.definition(tags.propertyName)], color: 'var(--sound-ink)' },
    { tag: [tags.string, tags.attributeValue, tags.color], color: 'var(--media-ink)' },
    { tag: [tags.number, tags.unit, tags.bool, tags.null, tags.atom], color: 'var(--html-ink)' },
    {
      tag: [tags.className, tags.function(tags.variableName), tags.function(tags.propertyName)],
      color: 'var(--artboard-ink)',
    },
    { tag: tags.comment, color: 'var(--text-3)' },
    { tag: [tags.angleBracket, tags.punctuation, tags.operator], color: 'var(--text-2)' },
  ]),
)

const look = EditorView.theme({
  '&': { height: '100%', fontSize: 'var(--t-body)', backgroundColor: 'inherit', color: 'var(--text)' },
  '&.cm-focused': { outline: 'none' },
  // Opaque, because long lines scroll beneath the line numbers.
  '.cm-scroller, .cm-gutters': { backgroundColor: 'inherit' },
  '.cm-scroller': { fontFamily: 'var(--mono)', fontVariantLigatures: 'none', lineHeight: '19px' },
  '.cm-content': { boxShadow: 'none', caretColor: 'var(--text)', padding: '10px 0' },
  '.cm-gutters': { color: 'var(--text-3)', border: 'none' },
  '.cm-lineNumbers .cm-gutterElement': { padding: '0 10px 0 12px' },
  '.cm-activeLine, .cm-activeLineGutter': { backgroundColor: 'var(--range)' },
  '.cm-cursor': { borderLeftColor: 'var(--text)' },
  '&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, .cm-selectionBackground': {
    backgroundColor: 'var(--selected)',
  },
  '.cm-matchingBracket, &.cm-focused .cm-matchingBracket': { backgroundColor: 'var(--press)', outline: 'none' },
  '.cm-tooltip': {
    border: 'none',
    borderRadius: 'var(--r2)',
    backgroundColor: 'var(--raised)',
    boxShadow: 'var(--shadow-menu)',
  },
  '.cm-tooltip-autocomplete > ul > li[aria-selected]': { backgroundColor: 'var(--accent)', color: 'var(--on-accent)' },
  '.cm-panels': { backgroundColor: 'var(--raised)', color: 'var(--text)' },
})

export const codeLook = [look, colors]
