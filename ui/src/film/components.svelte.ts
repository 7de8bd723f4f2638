// The components of the film: their names, and the one that is open in the editor.
import type { Component } from '../native/commands'
import { floating } from '../kit/floating/floating.svelte'
import { Pref } from '../kit/prefs.svelte'
import { call, host } from '../native/native'
import type { Media } from './document/document'
import { componentId } from './edits/links'
import { fileTitle } from './edits/place'

// The component whose live preview is running. If the page had to be reopened and finds a name here, that component was
// the cause.
export const previewed = new Pref<string | null>('component preview', null)

class Components {
  // Open in the component editor. Without media it is a new one; `layer` is a layer that shows the component.
  opened = $state.raw<{ media: Media | null; layer?: string } | null>(null)
  #names = $state.raw(new Map<string, string>())
  #asked = new Set<string>()

  open = (media: Media | null = null, layer?: string) => (this.opened = { media, layer })
  read = (media: Media) => call('stage_html_source', { id: componentId(media)! }) as Promise<Component>
  #told = !host.back
  // Reports once which component caused the page to be reopened.
  tell = () => {
    if (this.#told || previewed.value === null) return
    this.#told = true
    floating.complain(
      `구성요소 ‘${previewed.value}’의 미리 보기가 메모리나 시간을 너무 많이 써서 편집기를 다시 열었습니다`,
    )
  }
  // Its file name is just a number, so the name is read from its source.
  name(media: Media): string {
    if (!this.#asked.has(media.path)) {
      this.#asked.add(media.path)
      this.read(media).then(
        ({ name }) => (this.#names = new Map(this.#names).set(media.path, name)),
        () => {},
      )
    }
    return this.#names.get(media.path) ?? 'HTML 구성요소'
  }
}
export const components = new Components()

export const titleOf = (media: Media) => (componentId(media) ? components.name(media) : fileTitle(media))
