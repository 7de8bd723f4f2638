// Whether the dialog for other formats and beginnings is open.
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
