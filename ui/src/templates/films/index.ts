// All templates, in the order of the page.
import type { Template } from '../form'
import { compare } from './compare'
import { launch } from './launch'
import { notice } from './notice'
import { numbers } from './numbers'
import { reviews } from './reviews'
import { pricing } from './pricing'
import { tips } from './tips'
import { appStory } from './app-story'

const order = 'launch numbers tips notice focus-pass app-story reviews pricing compare tutorial promo-ai'.split(' ')

export const templates: Template[] = [compare, launch, numbers, notice, reviews, pricing, tips, appStory].sort(
  (a, b) => order.indexOf(a.id) - order.indexOf(b.id),
)
