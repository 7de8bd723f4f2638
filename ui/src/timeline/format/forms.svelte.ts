// The dialog of other forms and beginnings.
class Forms {
  shown = $state(false)
  show = () => {
    this.shown = true
  }
  hide = () => {
    this.shown = false
  }
}
export const forms = new Forms()
