// The fonts of this computer and the program. Films get a copy of each font that they use.
import { koreanNames, shippedFamilies, shippedFonts, wearFonts } from '../../kit/fonts/shipped'
import type { FontCatalogEntry } from '../../native/commands'
import { call } from '../../native/native'
import { film, type Outcome } from '../film.svelte'

// Finds the face of a family for a text: upright if possible, with the nearest weight.
function nearest<Face extends { italic?: boolean }>(
  faces: readonly Face[],
  wanted: number,
  weights: (face: Face) => readonly [number, number],
): Face | undefined {
  const away = (face: Face) => {
    const [least, most] = weights(face)
    return Math.max(least - wanted, wanted - most, 0)
  }
  return faces.toSorted((a, b) => Number(!!a.italic) - Number(!!b.italic) || away(a) - away(b))[0]
}

// Some fonts spell their own name without spaces.
const isSame = (a: string, b: string) => a.replaceAll(' ', '') === b.replaceAll(' ', '')

class Installed {
  #faces = $state.raw<FontCatalogEntry[]>([])
  #asked = false
  readonly families = $derived(
    [...new Set([...shippedFamilies, ...this.#faces.map(face => face.family)])].sort((a, b) =>
      a.localeCompare(b, 'ko'),
    ),
  )
  // Returns the families that a film doesn't have yet.
  beside = (own: readonly string[]) => this.families.filter(family => !own.some(one => isSame(one, family)))
  // Returns the font that a list uses to show the name, and another name for the search.
  about = (family: string) => ({
    font: shippedFamilies.find(ours => isSame(ours, family)) ?? family,
    also: koreanNames[family] ?? this.#faces.find(face => face.family === family)?.localizedFamily ?? undefined,
  })

  load = () => {
    if (this.#asked) return
    this.#asked = true
    wearFonts()
    call('design_fonts_list').then(
      faces => (this.#faces = faces),
      () => (this.#asked = false),
    )
  }
  // Adds the font to the film, and returns its name there.
  async bring(family: string, weight: number): Promise<string> {
    const ours = nearest(
      shippedFonts.filter(font => font.family === family),
      weight,
      font => font.weight,
    )
    const face = nearest(
      this.#faces.filter(face => face.family === family),
      weight,
      face => [face.weight, face.weight],
    )
    const font = ours ? { bundled: ours.file } : { fontId: face?.id ?? family }
    const reply = await film.turn(
      baseRevision => call('design_stage_put_font', { baseRevision, ...font }) as Promise<Outcome & { family: string }>,
    )
    return reply.family
  }
}
export const installed = new Installed()
