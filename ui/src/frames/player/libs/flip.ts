// Remembers where elements are, and later animates them from there to their new places.
import { listOf, Timeline, type Surroundings } from './timeline'

interface State {
  elements: HTMLElement[]
  places: DOMRect[]
}

export const flipFor = (around: Surroundings) => ({
  getState(targets: unknown): State {
    const elements = listOf(targets, around) as HTMLElement[]
    return { elements, places: elements.map(element => element.getBoundingClientRect()) }
  },
  // Elements always keep their place in the layout, so `absolute` has no effect.
  from({ elements, places }: State, { absolute: _, scale: __, stagger, ...vars }: Record<string, any> = {}): Timeline {
    const line = new Timeline(around),
      each = typeof stagger === 'number' ? stagger : Number(stagger?.each ?? 0)
    elements.forEach((element, at) => {
      const now = element.getBoundingClientRect(),
        old = places[at]!
      if (!now.width || !old.width) return
      const from = {
        x: old.x + old.width / 2 - now.x - now.width / 2,
        y: old.y + old.height / 2 - now.y - now.height / 2,
        scaleX: old.width / now.width,
        scaleY: old.height / now.height,
      }
      line.fromTo(element, from, { x: 0, y: 0, scaleX: 1, scaleY: 1, ease: 'power1.inOut', ...vars }, at * each)
    })
    return line
  },
})
