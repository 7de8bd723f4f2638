// Dragging a part by its grip: before, behind or into another part of the same list.
import { listOf, partsIn, type Layer, type Part, type PartList } from '../../film/document/document'
import { film } from '../../film/film.svelte'
import { childKinds } from '../../film/document/nesting'
import { drag } from '../../kit/picture/drag'

type Where = 'before' | 'behind' | 'into'
class Moving {
  to = $state.raw<{ id: string; where: Where } | null>(null)

  grip(event: PointerEvent, layer: Layer, list: PartList, part: Part, name: string) {
    if (event.button || layer.locked) return
    event.stopPropagation()
    const parents = new Map<string, Part | null>(listOf(layer, list).map(one => [one.id, null]))
    for (const one of partsIn(listOf(layer, list))) for (const child of one.children ?? []) parents.set(child.id, one)
    const own = new Set([...partsIn([part])].map(one => one.id))
    const holds = (parent: Part | null) =>
      parent === parents.get(part.id) ||
      (parent
        ? childKinds(parent.kind).includes(part.kind)
        : list !== 'shapes' || ['shape', 'shape_group', 'shape_clip'].includes(part.kind))

    drag(
      event,
      event => {
        this.to = null
        for (const head of document.querySelectorAll<HTMLElement>(`[data-parts="${layer.id} ${list}"]`)) {
          const { top, bottom } = head.getBoundingClientRect()
          const id = head.dataset.part!
          if (event.clientY < top || event.clientY > bottom || own.has(id)) continue
          const target = [...partsIn(listOf(layer, list))].find(one => one.id === id)!
          const at = (event.clientY - top) / (bottom - top)
          if (at > 0.3 && at < 0.7 && childKinds(target.kind).includes(part.kind)) this.to = { id, where: 'into' }
          else if (holds(parents.get(id) ?? null)) this.to = { id, where: at < 0.5 ? 'before' : 'behind' }
        }
      },
      stays => {
        const to = this.to
        this.to = null
        if (!stays || !to) return
        const parent = to.where === 'into' ? to.id : (parents.get(to.id)?.id ?? null)
        const siblings = (
          parent
            ? ([...partsIn(listOf(layer, list))].find(one => one.id === parent)!.children ?? [])
            : listOf(layer, list)
        ).filter(one => one !== part)
        const index =
          to.where === 'into'
            ? siblings.length
            : siblings.findIndex(one => one.id === to.id) + (to.where === 'behind' ? 1 : 0)
        const before = parents.get(part.id)
        if ((before?.id ?? null) === parent && (before?.children ?? listOf(layer, list)).indexOf(part) === index) return
        film.change(`${name} 옮기기`, [{ op: 'move_part', part: part.id, parent, index }])
      },
    )
  }
}
export const moving = new Moving()
