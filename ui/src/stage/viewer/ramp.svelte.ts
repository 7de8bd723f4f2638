// The gradient whose ends are shown on the picture: the last one that was used in the panel.
class Ramp {
  brush = $state<string | null>(null)
  opened = '' // keeps the picker open if its field moves to another place in the panel
}
export const shownGradient = new Ramp()
