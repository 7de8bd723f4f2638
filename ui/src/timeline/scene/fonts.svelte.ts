// The fonts of this computer, asked for once.
import { call } from '../../native/native'

class Fonts {
  names = $state.raw<readonly string[]>([])
  #asked = false
  read() {
    if (this.#asked) return
    this.#asked = true
    call('editor_fonts').then(
      names => (this.names = names),
      () => {},
    )
  }
}
export const fonts = new Fonts()
