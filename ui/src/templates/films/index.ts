// All templates, in the order of the page.
import type { Template } from '../form'
import { compare } from './compare'
import { focusPass } from './focus-pass'
import { launch } from './launch'
import { notice } from './notice'
import { numbers } from './numbers'
import { promoAi } from './promo-ai'
import { reviews } from './reviews'
import { pricing } from './pricing'
import { tips } from './tips'
import { appStory } from './app-story'
import { tutorial } from './tutorial'

const order = 'launch numbers tips notice focus-pass app-story reviews pricing compare tutorial promo-ai'.split(' ')

export const templates: Template[] = [
  compare,
  focusPass,
  launch,
  numbers,
  notice,
  reviews,
  pricing,
  promoAi,
  tips,
  appStory,
  tutorial,
].sort((a, b) => order.indexOf(a.id) - order.indexOf(b.id))
