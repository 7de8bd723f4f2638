// Lets layers show another medium. They keep their place, animation and effects.
import { floating } from '../../kit/floating/floating.svelte'
import { asCommand, type Command } from '../document/command'
import type { Layer, Media } from '../document/document'
import { withoutTime } from '../document/source'
import { freeName, isNameOf } from '../edits/names'
import { fileTitle, stemOf } from '../edits/place'
import { inPlaceOf } from '../edits/replacing'
import { imports } from '../files/imports.svelte'
import { mediaFacts } from '../files/media.svelte'
import { film } from '../film.svelte'

const mediaOf = (id: string | undefined) => film.project.media?.find(item => item.id === id)
const nameOf = (media: Media | undefined) => media && stemOf(fileTitle(media))

export const setMedia = (layers: Layer[], id: string): Command[] =>
  layers.flatMap(layer => [
    ...(mediaOf(id)?.kind === 'image' ? withoutTime(layer) : []),
    { op: 'set_layer_media', layer: layer.id, media: id },
  ])

// Layers that are called like their file get the name of the new one.
function renaming(layers: Layer[], id: string): Command[] {
  const name = nameOf(mediaOf(id)) ?? ''
  const taken = new Set(layers.flatMap(({ id }) => film.layers.get(id)!.board.layers.map(({ name }) => name)))
  return layers.flatMap(layer => {
    const old = nameOf(mediaOf(layer.kind.media))
    if (!name || !old || !isNameOf(layer.name, old)) return []
    taken.delete(layer.name)
    const own = freeName(name, taken)
    taken.add(own)
    return own === layer.name ? [] : asCommand({ op: 'set_layer', layer: layer.id, name: own })
  })
}
async function replacing(layers: Layer[], id: string): Promise<Command[]> {
  const factsOf = async (id: string | undefined) => {
    const media = mediaOf(id)
    return media && media.kind !== 'audio' ? mediaFacts.ask(media).catch(() => null) : null
  }
  const next = await factsOf(id)
  const places = layers.map(async layer =>
    inPlaceOf(layer, film.layers.get(layer.id)!.board, await factsOf(layer.kind.media), next),
  )
  return [...setMedia(layers, id), ...(await Promise.all(places)).flat(), ...renaming(layers, id)]
}
const label = '자료 바꾸기'
export const replaceMedia = async (layers: Layer[], id: string) => film.change(label, await replacing(layers, id))
// Asks for a file first.
export async function replaceByFile(layers: Layer[]) {
  const brought = await imports.choose()
  const [next] = brought.media
  // They may have changed while the dialog was open.
  const now = layers.flatMap(({ id }) => film.layer(id) ?? [])
  if (!next || !now.length) return
  const isSound = (media: Media | undefined) => media?.kind === 'audio'
  if (now.some(layer => isSound(mediaOf(layer.kind.media)) !== isSound(next)))
    return void floating.complain('소리와 그림은 서로 바꿀 수 없습니다')
  await imports.join(brought, label, await replacing(now, next.id))
}
