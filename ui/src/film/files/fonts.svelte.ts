// Fonts of this computer and of the program: a film that uses one gets a copy of its file.
import type { FontCatalogEntry } from '../../native/commands'
import { call } from '../../native/native'
import { film, type Outcome } from '../film.svelte'

// The face of a family that a text needs: upright, and nearest to its weight.
const faceFor = (faces: FontCatalogEntry[], weight: number): FontCatalogEntry | undefined =>
  faces.toSorted(
    (a, b) => Number(a.italic) - Number(b.italic) || Math.abs(a.weight - weight) - Math.abs(b.weight - weight),
  )[0]

const shipped: Record<string, string> = {
  Pretendard: 'design-fonts/PretendardVariable.ttf',
  Inter: 'design-fonts/Inter-3.19-roman.ttf',
}

class Installed {
  #faces = $state.raw<FontCatalogEntry[]>([])
  #asked = false
  readonly families = $derived(
    [...new Set([...Object.keys(shipped), ...this.#faces.map(face => face.family)])].sort((a, b) =>
      a.localeCompare(b, 'ko'),
    ),
  )

  load = () => {
    if (this.#asked) return
    this.#asked = true
    call('design_fonts_list').then(
      faces => (this.#faces = faces),
      () => (this.#asked = false),
    )
  }
  // Answers under which name the film has it.
  async bring(family: string, weight: number): Promise<string> {
    const face = faceFor(
      this.#faces.filter(face => face.family === family),
      weight,
    )
    const font = face || !shipped[family] ? { fontId: face?.id ?? family } : { bundled: shipped[family] }
    const reply = await film.turn(
      baseRevision => call('design_stage_put_font', { baseRevision, ...font }) as Promise<Outcome & { family: string }>,
    )
    return reply.family
  }
}
export const installed = new Installed()
