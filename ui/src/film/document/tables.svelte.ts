// The properties of layers and parts with their units, ranges and choices, read once from the program.
import { tool } from '../film.svelte'
import { isLayer, pathOf, type Owner, type Value } from './document'
import { namePartProps } from './labels'

export interface Def {
  name: string
  label: string
  kind: 'bool' | 'number' | 'color' | 'text' | 'path' | 'gradient'
  unit: 'none' | 'pixels' | 'degrees' | 'seconds' | 'ratio'
  default: Value
  range: [number | null, number | null] | null
  animatable: boolean
  choices?: string[]
}
export interface PartDef {
  kind: string
  label: string
  lists: string[]
  layers: string[]
  children: boolean
  props: Def[]
}
type Page = Record<string, Def[]> & { parts?: PartDef[]; next_offset?: number | null }

// All layers in space have these properties, whatever their kind.
const space: Def[] = (['position', 'scale', 'rotation', 'anchor', 'orientation'] as const).flatMap(name =>
  ['x', 'y', 'z'].map(axis => ({
    name: `transform_3d.${name}.${axis}`,
    label: '',
    kind: 'number',
    unit: name === 'scale' ? 'ratio' : name === 'rotation' || name === 'orientation' ? 'degrees' : 'pixels',
    default: name === 'scale' ? 1 : 0,
    range: null,
    animatable: true,
  })),
)

class Tables {
  layers = $state.raw<Record<string, Def[]>>({})
  parts = $state.raw(new Map<string, PartDef>())
  #asked: Promise<void> | null = null

  load = () =>
    (this.#asked ??= this.#read().catch(failure => {
      this.#asked = null
      throw failure
    }))
  async #read() {
    const parts: PartDef[] = []
    let page = await tool<Page>('stage_props')
    const { parts: first = [], next_offset: next, ...layers } = page
    this.layers = layers as Record<string, Def[]>
    parts.push(...first)
    // Long lists come in several pages.
    for (let offset = next; offset; offset = page.next_offset) {
      page = await tool<Page>('stage_props', { kind: 'parts', offset })
      parts.push(...(page.parts ?? []))
    }
    namePartProps(parts)
    this.parts = new Map(parts.map(part => [part.kind, part]))
  }
  get textStyles(): Def[] {
    return this.layers.text_styles ?? []
  }
  get letters(): Def[] {
    return this.layers.chars ?? []
  }
  of(owner: Owner): Def[] {
    if (!isLayer(owner)) return this.parts.get(owner.kind)?.props ?? []
    const own = this.layers[owner.kind.type] ?? []
    return owner.transform_3d ? [...own, ...space] : own
  }
  // Returns the definition of one property, which may belong to single letters.
  def(owner: Owner, name: string): Def | undefined {
    const { prop, sub } = pathOf(owner, name)
    return (sub ? this.letters : this.of(owner)).find(def => def.name === prop)
  }
}
export const tables = new Tables()
