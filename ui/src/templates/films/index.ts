// All templates, in the order of the page.
import type { Template } from '../form'
import { launch } from './launch'
import { notice } from './notice'

export const templates: Template[] = [launch, notice]
