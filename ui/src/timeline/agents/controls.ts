// Features of the editor's panels that aren't in its list of actions, as commands for agents: views, panels, keys and
// cameras.
import type { Action } from '../../kit/action'
import { isMedia } from '../scene/clips'
import { fieldOf, placeOf, toggleKey, type ShownValue } from '../scene/fields'
import { playhead } from '../scene/playhead.svelte'
import { reel } from '../scene/reel.svelte'
import type { Clip, Key } from '../scene/scene'
import { selection } from '../scene/selection.svelte'
import { ui, type Left, type View } from '../scene/ui.svelte'
import { cameraWork, fitCameras } from './cameras'

const views: Record<View, string> = {
  render: '완성',
  blueprint: '설계도',
  wireframe: '뼈대',
  storyboard: '스토리보드',
}
const panels: Partial<Record<Left, string>> = {
  all: '모두',
  media: '자료',
  modules: '모듈',
  sounds: '소리',
  speech: '말',
}
const places: [Key['prop'], string][] = [
  ['x', '위치 X'],
  ['y', '위치 Y'],
  ['scale', '크기'],
  ['rotation', '회전'],
  ['opacity', '불투명도'],
  ['volume', '음량'],
]

// Works like the diamond next to a value. Lists mention the command even if no clip is selected.
const keyCommand = (clip: Clip | undefined, name: string, shown: (clip: Clip) => ShownValue): Action => ({
  name: `키프레임 찍기: ${name}`,
  run: () => clip && reel.change(`${name} 키`, toggleKey(clip, shown(clip), playhead.frame)),
  on: () => !!clip && shown(clip).here,
  enabled: () => !!clip && !clip.locked,
})
function keyCommands(clip: Clip | undefined): [string, Action][] {
  const module = clip && reel.moduleOf(clip)
  return [
    ...places
      .filter(([prop]) => prop !== 'volume' || (clip && isMedia(clip)))
      .map(([prop, name]): [string, Action] => [
        `key-${prop}`,
        keyCommand(clip, name, clip => placeOf(clip, prop, playhead.frame)),
      ]),
    ...(module?.params_schema ?? []).map((field): [string, Action] => [
      `key-value-${field.key}`,
      keyCommand(clip, field.label, clip => fieldOf(clip, module, field, playhead.frame, reel.scene.fps)),
    ]),
  ]
}

export const controls = (): Record<string, Action> => ({
  ...Object.fromEntries(
    Object.entries(views).map(([view, name]): [string, Action] => [
      `view-${view}`,
      { name: `화면 보기: ${name}`, run: () => (ui.view = view as View), on: () => ui.view === view },
    ]),
  ),
  ...Object.fromEntries(
    Object.entries(panels).map(([panel, name]): [string, Action] => [
      `panel-${panel}`,
      { name: `패널: ${name}`, run: () => ui.showLeft(panel as Left), on: () => ui.left === panel },
    ]),
  ),
  'camera-dynamic': {
    name: '자동 카메라 워크',
    run: () => reel.change('자동 카메라 워크', cameraWork(selection.ids, reel.modules)),
    enabled: () => reel.scene.tracks.length > 0,
  },
  'camera-fit': {
    name: '카메라 맞추기',
    run: () => reel.change('카메라 맞추기', fitCameras(selection.ids)),
    enabled: () => reel.scene.tracks.some(({ kind }) => kind === 'camera'),
  },
  ...Object.fromEntries(keyCommands(selection.clip)),
})
