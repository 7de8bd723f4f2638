// The design of films as long as there is no brand.
import { newKit, type Kit } from '../brand/kit'

export const usualKit: Kit = { ...newKit(), font: 'Noto Serif KR' }
