// The fonts of the program and of this computer, asked for once.
import { ownFonts } from '../../frames/fonts'
import { call } from '../../native/native'

class Fonts {
  names = $state.raw<readonly string[]>([])
  #asked = false
  read() {
    if (this.#asked) return
    this.#asked = true
    call('editor_fonts').then(
      names => (this.names = [...new Set([...ownFonts, ...names])].sort()),
      () => {},
    )
  }
}
export const fonts = new Fonts()
