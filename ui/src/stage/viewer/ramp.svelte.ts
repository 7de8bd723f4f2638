// The gradient whose ends show on the picture: the one that was last used in the panel.
class Ramp {
  brush = $state<string | null>(null)
}
export const ramp = new Ramp()
