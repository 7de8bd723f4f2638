// Loads the pages' fonts from the folder that serves them.
// @ts-expect-error: tests run in Node, whose types pages don't have
import { existsSync } from 'node:fs'
// @ts-expect-error
import { readFile } from 'node:fs/promises'
import { bundled_fonts, Fonts, type Known } from './fonts'

const folder = new URL('../../../static/', import.meta.url)
if (!existsSync(new URL('design-fonts', folder))) throw new Error('the fonts are missing: run tools/build-pages first')
export const packaged: readonly Known[] = bundled_fonts.map(font => ({
  ...font,
  bytes: () => readFile(new URL((font.source as { bundled: string }).bundled, folder)),
}))
export const packagedFonts = () => new Fonts(packaged)

// Waits until all fonts that `draw` needs are loaded.
export async function settled<T extends { ready: boolean }>(fonts: Fonts, draw: () => T): Promise<T> {
  for (;;) {
    const changed = new Promise<void>(done => {
      const stop = fonts.changed(() => {
        stop()
        done()
      })
    })
    const drawn = draw()
    if (drawn.ready) return drawn
    await changed
  }
}
