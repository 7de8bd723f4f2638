// Tells which of a brand's fonts are installed.
import { shippedFamilies } from '../kit/fonts/shipped'
import type { Kit } from './kit'

const always = [...shippedFamilies, '시스템']

// Without `installed`, all fonts count as installed.
export const hasFont = (font: string, installed?: readonly string[]) =>
  !installed || installed.includes(font) || always.includes(font)

export const lackingFonts = (kit: Pick<Kit, 'font' | 'body_font'>, installed?: readonly string[]) =>
  [...new Set([kit.font, kit.body_font])].filter(font => font && !hasFont(font, installed))
