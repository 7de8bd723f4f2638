// Which of a brand's fonts this computer has.
import { shippedFamilies } from '../kit/fonts/shipped'
import type { Kit } from './kit'

const always = [...shippedFamilies, '시스템']

// `installed`: not given, all count as such.
export const hasFont = (font: string, installed?: readonly string[]) =>
  !installed || installed.includes(font) || always.includes(font)

export const lackingFonts = (kit: Pick<Kit, 'font' | 'body_font'>, installed?: readonly string[]) =>
  [...new Set([kit.font, kit.body_font])].filter(font => font && !hasFont(font, installed))
