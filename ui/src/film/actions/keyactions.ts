// Copying, cutting, pasting and deleting keys or layers, and the menu for selected keys.
import { copiedElsewhere } from '../../kit/elsewhere'
import { floating, type MenuEntry } from '../../kit/floating/floating.svelte'
import type { EditorAction } from './action'
import { bringFiles, pasteLayers, withMembers } from '../edits/copy'
import { interps, type InterpType } from '../keys/curves'
import {
  isInSpace,
  isLayer,
  lookOf,
  partsOf,
  pathOf,
  wordOf,
  type Layer,
  type Owner,
  type Project,
} from '../document/document'
import { bringBoards } from '../edits/innerboard'
import { removeLayers } from '../edits/parents'
import { here } from './here'
import { film } from '../film.svelte'
import { imports } from '../files/imports.svelte'
import {
  canGo,
  copyKeys,
  countKeys,
  pasteKeys,
  removeKeys,
  setInterp,
  setTangent,
  waysOf,
  type Chosen,
  type CopiedKeys,
} from '../keys/keys'
import { keying } from '../keys/keying.svelte'
import { choiceLabel } from '../document/labels'
import { newId } from '../edits/ids'
import { fileNameOf } from '../edits/place'
import { lettersOf } from '../edits/styles'
import { offerBack } from '../offer.svelte'
import { player } from '../playing/player.svelte'
import { samples } from '../keys/samples.svelte'
import { selection } from '../selection.svelte'
import { tables } from '../document/tables.svelte'
import { snap } from '../document/time'
import { above, putMedia } from './putting'
import { editor } from '../ui.svelte'

// Ids only mean the same things in the film from which they come.
let copied: { keys: CopiedKeys[] } | { layers: Layer[]; from: Project; film: number } | null = null

const chosenLayers = () => {
  const layer = selection.layer
  const board = layer && film.layers.get(layer.id)?.board
  return board ? withMembers(board, selection.layers) : []
}
function copy() {
  if (keying.some) copied = { keys: copyKeys(keying.list) }
  else if (selection.layer) copied = { layers: chosenLayers(), from: film.project, film: film.first }
  else return
  // Replaces what was copied in other programs.
  const names = selection.layers.map(({ name }) => name).join('\n')
  navigator.clipboard?.writeText(names).catch(() => {})
}
async function paste() {
  const { files, picture } = await copiedElsewhere()
  if (picture || files.length) {
    const brought = await (picture ? imports.bytes([picture]) : imports.bring(files.map(fileNameOf)))
    return putMedia(brought.media, {}, brought)
  }
  if (!copied) return void floating.say('붙일 레이어나 키가 없습니다. 디자인은 “영상으로”로 보냅니다')
  if ('layers' in copied) {
    const board = film.board(player.scene)
    if (!board) return
    const kept = copied.film === film.first ? film.project.artboards : []
    const boards = bringBoards(copied.layers, copied.from, kept, newId)
    const { commands, ids } = pasteLayers(boards.layers, board, newId, above(selection.layers).index)
    const files = bringFiles([...boards.commands, ...commands], copied.from, film.project, newId)
    await selection.expect(ids, film.change('레이어 붙이기', [...files.commands, ...files.users], false))
    return
  }
  const owners: Owner[] = selection.layers.filter(layer => !layer.locked).flatMap(layer => [layer, ...partsOf(layer)])
  const first = owners[0]
  if (!first) return void floating.say('키를 붙일 레이어를 먼저 고르세요')
  const commands = pasteKeys(copied.keys, owners, snap(samples.time(first), film.project.fps), (owner, prop) =>
    isInSpace(prop)
      ? isLayer(owner) && lookOf(owner, film.project.media ?? []) !== 'sound'
      : hasLetters(owner, prop) && !!tables.def(owner, prop)?.animatable,
  )
  if (commands.length) await film.change('키 붙이기', commands)
  else floating.say('고른 레이어에는 이 키를 붙일 값이 없습니다')
}
// Returns whether there were keys to delete.
export function removeChosenKeys(): boolean {
  if (!keying.some) return false
  const count = countKeys(keying.free)
  if (count)
    film
      .change(
        '키 지우기',
        removeKeys(keying.free, ({ owner, prop, keys }) =>
          samples.value(owner, { name: prop, default: keys[0]!.value }),
        ),
      )
      .then(done => {
        if (done) offerBack(`키 ${count}개를 지웠습니다`)
      })
  return true
}

export const changeInterp = (type: InterpType, list: Chosen[] = waysOf(keying.free)) =>
  film.change(`움직임 “${choiceLabel('key.interp', type)}”`, setInterp(list, type))

export const keyMenu = (): MenuEntry[] => {
  const picked = keying.free.flatMap(one => one.picked)
  const same = <T>(read: (key: (typeof picked)[number]) => T) =>
    new Set(picked.map(read)).size === 1 ? read(picked[0]!) : null
  const types = new Set(waysOf(keying.free).flatMap(one => one.picked.map(key => key.interp.type)))
  const tangent = same(key => key.tangent ?? 'broken')
  const numbers = picked.some(key => typeof key.value === 'number')
  return [
    ...interps.map(one => ({
      name: choiceLabel('key.interp', one),
      checked: types.size === 1 && types.has(one),
      disabled: !picked.some(key => canGo(key, one)),
      run: () => changeInterp(one),
    })),
    'line',
    ...(['broken', 'aligned', 'mirrored'] as const).map(one => ({
      name: `손잡이 ${choiceLabel('key.tangent', one)}`,
      checked: one === tangent,
      disabled: !numbers,
      run: () => film.change('손잡이 묶기', setTangent(keying.free, one)),
    })),
    'line',
    { name: '복사', icon: 'copy', keys: 'Ctrl+C', run: copy },
    { name: '지우기', icon: 'trash-2', keys: 'Delete', danger: true, disabled: !picked.length, run: removeChosenKeys },
  ]
}

// Keys of single letters can only be pasted into texts that have those letters.
const hasLetters = (owner: Owner, name: string) =>
  (pathOf(owner, name).sub?.end ?? 0) <= (isLayer(owner) ? lettersOf(wordOf(owner.props?.text)).length : 0)

const some = () => keying.some || selection.ids.length > 0

export const keyActions = {
  copy: { name: '복사', area: 'timeline', keys: 'Ctrl+C', run: copy, enabled: some },
  cut: {
    name: '잘라내기',
    area: 'timeline',
    keys: 'Ctrl+X',
    enabled: some,
    run: () => {
      copy()
      if (removeChosenKeys()) return
      const layers = selection.layers.filter(layer => !layer.locked)
      const board = film.layers.get(layers[0]?.id ?? '')?.board
      if (board) film.change('레이어 잘라내기', removeLayers(board.layers, layers, here).commands)
    },
  },
  paste: { name: '붙이기', area: 'timeline', keys: 'Ctrl+V', run: paste },
  curves: {
    name: '곡선',
    area: 'timeline',
    icon: 'spline',
    keys: 'Shift+F3',
    run: () => (editor.curves = !editor.curves),
    on: () => editor.curves,
  },
} satisfies Record<string, EditorAction>
