// All templates, in the order in which the page shows them.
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

export const templates: Template[] = [
  launch,
  numbers,
  tips,
  notice,
  focusPass,
  appStory,
  reviews,
  pricing,
  compare,
  tutorial,
  promoAi,
]
