// Whether the dialog for other formats and beginnings is open.
class FormatDialog {
  shown = $state(false)
  show = () => {
    this.shown = true
  }
  hide = () => {
    this.shown = false
  }
}
export const formatDialog = new FormatDialog()
