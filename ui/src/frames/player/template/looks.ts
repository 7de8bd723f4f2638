// The style sheet of all templates, with ready-made classes. Sizes depend on --rem, colours on the variables below.
export const looks = `
.stage { position: absolute; inset: 0; overflow: hidden; line-height: 1.35; word-break: keep-all; overflow-wrap: break-word;
  -webkit-font-smoothing: antialiased; color: var(--foreground); font-size: var(--text-base);
  --pad: calc(6 * var(--u)); --pad-x: var(--pad); --pad-top: var(--pad); --pad-bottom: var(--pad);
  --rem: calc(4 * var(--u)); --radius: calc(0.75 * var(--rem));
  --card: #ffffff; --card-foreground: #18181b; --foreground: #18181b; --muted: #f4f4f5; --muted-foreground: #71717a;
  --primary: #18181b; --primary-foreground: #fafafa; --secondary: #f4f4f5; --border: #e4e4e7 }
.stage.tall { --pad-top: calc(12 * var(--u)); --pad-bottom: calc(18 * var(--u)) }
.stage * {
  --text-xs: calc(0.75 * var(--rem)); --text-sm: calc(0.875 * var(--rem)); --text-base: var(--rem);
  --text-lg: calc(1.125 * var(--rem)); --text-xl: calc(1.25 * var(--rem)); --text-2xl: calc(1.5 * var(--rem));
  --text-4xl: calc(2.25 * var(--rem)); --text-6xl: calc(3.75 * var(--rem)) }
:where(.stage, .stage *) { box-sizing: border-box }
:where(h1, h2, h3, h4, h5, h6, p, ul, ol, dl, dd, figure, blockquote, pre, hr) { margin: 0; padding: 0 }
:where(h1, h2, h3, h4, h5, h6) { font-size: inherit; font-weight: 700 }
:where(ul, ol) { list-style: none }
:where(img, svg) { display: block; max-width: 100% }
:where(img:not([src])) { visibility: hidden } /* else a browser marks it as broken */
:where(svg) { overflow: visible }
:where(table) { border-collapse: collapse; width: 100% }
:where(th) { text-align: inherit }
.mvt-word { display: inline-block; white-space: nowrap }
.mvt-piece { display: inline-block; white-space: pre }

.card { display: flex; flex-direction: column; gap: calc(0.75 * var(--rem)); padding: calc(1.5 * var(--rem));
  border-radius: calc(1.2 * var(--radius)); background: var(--card); color: var(--card-foreground);
  box-shadow: 0 0 0 calc(0.06 * var(--rem)) var(--border), 0 calc(0.3 * var(--rem)) calc(1 * var(--rem)) rgb(0 0 0 / 0.08) }
.card-header { display: grid; grid-template-columns: 1fr; gap: calc(0.35 * var(--rem)) }
.card-header > * { grid-column: 1 }
.card-title { font-size: var(--text-lg); font-weight: 700; line-height: 1.2 }
.card-description { font-size: var(--text-sm); color: var(--muted-foreground) }
.card-action { grid-column: 2; grid-row: 1 / span 2; align-self: start }
.card-content { min-width: 0 }
.card-footer { display: flex; align-items: center; gap: calc(0.5 * var(--rem)) }
.glass, .glass-dark { border-radius: calc(1.5 * var(--radius)); backdrop-filter: blur(calc(1 * var(--rem)));
  -webkit-backdrop-filter: blur(calc(1 * var(--rem))); background: rgb(255 255 255 / 0.22);
  box-shadow: inset 0 0 0 calc(0.06 * var(--rem)) rgb(255 255 255 / 0.35), 0 calc(0.5 * var(--rem)) calc(2 * var(--rem)) rgb(0 0 0 / 0.12) }
.glass-dark { background: rgb(10 12 20 / 0.42); color: #fff;
  box-shadow: inset 0 0 0 calc(0.06 * var(--rem)) rgb(255 255 255 / 0.14), 0 calc(0.5 * var(--rem)) calc(2 * var(--rem)) rgb(0 0 0 / 0.3) }
.badge { display: inline-flex; align-items: center; align-self: flex-start; width: fit-content; white-space: nowrap;
  gap: calc(0.3 * var(--rem)); padding: calc(0.15 * var(--rem)) calc(0.6 * var(--rem)); border-radius: 99em;
  font-size: var(--text-xs); font-weight: 600; line-height: 1.5; background: var(--primary); color: var(--primary-foreground) }
.badge.secondary, .button.secondary { background: var(--secondary); color: var(--card-foreground) }
.badge.outline, .button.outline { background: none; color: inherit; box-shadow: inset 0 0 0 calc(0.07 * var(--rem)) var(--border) }
.badge.destructive { background: #dc2626; color: #fff }
.button { display: inline-flex; align-items: center; justify-content: center; width: fit-content; white-space: nowrap;
  gap: calc(0.5 * var(--rem)); height: calc(2.4 * var(--rem)); padding: 0 calc(1.1 * var(--rem)); border-radius: var(--radius);
  font-size: var(--text-sm); font-weight: 600; background: var(--primary); color: var(--primary-foreground) }
.button.ghost { background: none; color: inherit }
.button.sm { height: calc(2 * var(--rem)); padding: 0 calc(0.8 * var(--rem)); font-size: var(--text-xs) }
.button.lg { height: calc(3 * var(--rem)); padding: 0 calc(1.6 * var(--rem)); font-size: var(--text-base) }
.separator { flex: none; width: 100%; height: calc(0.07 * var(--rem)); background: var(--border); border: 0 }
.separator.vertical { width: calc(0.07 * var(--rem)); height: auto; align-self: stretch }
.table { font-size: var(--text-sm) }
.table-header, .table-row { border-bottom: calc(0.07 * var(--rem)) solid var(--border) }
.table-body .table-row:last-child { border-bottom: 0 }
.table-head { padding: calc(0.7 * var(--rem)); font-weight: 600; color: var(--muted-foreground); text-align: left }
.table-cell { padding: calc(0.7 * var(--rem)) }
.table-caption { padding-top: calc(0.8 * var(--rem)); caption-side: bottom; color: var(--muted-foreground) }
.table-footer { font-weight: 600; background: var(--muted) }
.progress { position: relative; overflow: hidden; width: 100%; height: calc(0.6 * var(--rem)); border-radius: 99em; background: var(--muted) }
.progress-indicator { height: 100%; border-radius: inherit; background: var(--primary) }
.kbd { display: inline-grid; place-items: center; min-width: calc(1.6 * var(--rem)); height: calc(1.6 * var(--rem));
  padding: 0 calc(0.4 * var(--rem)); border-radius: calc(0.4 * var(--rem)); font-size: var(--text-sm); font-weight: 600;
  background: var(--muted); box-shadow: inset 0 calc(-0.12 * var(--rem)) 0 rgb(0 0 0 / 0.12) }
.avatar { position: relative; display: grid; place-items: center; flex: none; overflow: hidden; width: calc(2.5 * var(--rem));
  height: calc(2.5 * var(--rem)); border-radius: 50%; background: var(--muted); color: var(--muted-foreground); font-weight: 600 }
.avatar.lg { width: calc(4 * var(--rem)); height: calc(4 * var(--rem)); font-size: var(--text-xl) }
.avatar-image { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: cover }
.avatar-fallback { font-size: inherit }
.text-muted { color: var(--muted-foreground) }
${['sm', 'lg', 'xl', '2xl', '4xl', '6xl'].map(size => `.text-${size} { font-size: var(--text-${size}) }`).join('\n')}
.text-4xl, .text-6xl { line-height: 1.1; font-weight: 800 }
`
