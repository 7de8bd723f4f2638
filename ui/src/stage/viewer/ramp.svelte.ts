// The gradient whose ends show on the picture: the one that was last used in the panel.
class Ramp {
  brush = $state<string | null>(null)
  opened = '' // its picker stays open where its field moves to another place of the panel
}
export const ramp = new Ramp()
