// Something from the library on its way to the viewer or the timeline.

export interface Carried { name: string; icon: string; x: number; y: number }

class Carrying {
  it = $state.raw<Carried | null>(null)
  over = $state<string | null>(null)  // the layer that would take it
}
export const carried = new Carrying()
