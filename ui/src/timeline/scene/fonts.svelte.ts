// The fonts of the program and of this computer. They are only asked for once.
import { koreanNames, shippedFamilies, wearFonts } from '../../kit/fonts/shipped'
import { call } from '../../native/native'

class Fonts {
  names = $state.raw<readonly string[]>([])
  #others = $state.raw<Record<string, string>>(koreanNames) // names in other languages
  #asked = false
  read() {
    if (this.#asked) return
    this.#asked = true
    wearFonts()
    call('editor_fonts').then(
      names => (this.names = [...new Set([...shippedFamilies, ...names])].sort()),
      () => {},
    )
    call('design_fonts_list').then(
      faces => {
        const named = faces.flatMap(({ family, localizedFamily }) =>
          localizedFamily ? [[family, localizedFamily]] : [],
        )
        this.#others = { ...Object.fromEntries(named), ...koreanNames }
      },
      () => {},
    )
  }
  // How a list shows a font, and the other names by which it can be found.
  about = (name: string) => ({ font: name, also: this.#others[name] })
}
export const fonts = new Fonts()
