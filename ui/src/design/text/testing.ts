// The fonts of the pages, read from their packages.
// @ts-expect-error: tests run in Node, whose types pages don't have
import { readFile } from 'node:fs/promises'
import { bundled_fonts, Fonts } from './fonts'

const packages = new URL('../../../../node_modules/', import.meta.url)
const files = ['pretendard/dist/public/variable/PretendardVariable.ttf', 'inter-font/Inter-VariableFont_slnt,wght.ttf', '@fontsource/noto-color-emoji/files/noto-color-emoji-emoji-400-normal.woff']

// Without emoji: their package holds a packed file.
export const packagedFonts = () => new Fonts(bundled_fonts.slice(0, 2).map((font, i) => ({ ...font, bytes: () => readFile(new URL(files[i]!, packages)) })))

// Waits until all fonts that `draw` needs are there.
export async function settled<T extends { ready: boolean }>(fonts: Fonts, draw: () => T): Promise<T> {
  for (;;) {
    const changed = new Promise<void>(done => { const stop = fonts.changed(() => { stop(); done() }) })
    const drawn = draw()
    if (drawn.ready) return drawn
    await changed
  }
}
