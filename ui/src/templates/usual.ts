// How films look until somebody has a brand.
import { newKit, type Kit } from '../brand/kit'

export const usualKit: Kit = { ...newKit(), font: 'Noto Serif KR' }
