// Lists every operation of the program and where users find it. The compiler names those that are missing.
import { expect, test } from 'vitest'
import type { Command } from '../document/command'

const places: Record<Command['op'], [source: string, by: string]> = {
  annotate: ['film/edits/marks.ts', '눈금의 메뉴: 마커 넣기 · 연결: 꼬리표'],
  set_project: ['stage/inspector/FilmPanel.svelte', '아무것도 고르지 않은 속성: 영상'],
  set_optics: ['stage/inspector/FilmPanel.svelte', '아무것도 고르지 않은 속성: 마무리'],
  add_font: ['film/typed.ts', '첫 글을 쓸 때 · 자료 가져오기'],
  remove_font: ['stage/library/MediaList.svelte', '자료의 메뉴: 지우기'],
  add_media: ['film/files/imports.svelte.ts', '자료 가져오기, 끌어다 놓기'],
  set_media_path: ['stage/library/MediaList.svelte', '자료의 메뉴: 다른 파일로 바꾸기'],
  remove_media: ['stage/library/MediaList.svelte', '자료의 메뉴: 지우기'],
  add_scene: ['film/actions/actions.ts', '장면 옆의 더하기'],
  duplicate_scene: ['stage/timeline/Scenes.svelte', '장면의 메뉴: 복제, 여기서 나누기'],
  move_scene: ['film/edits/scenes.ts', '장면 끌기'],
  resize_scene: ['film/edits/scenes.ts', '장면 끝 끌기 · 속성: 길이'],
  remove_scene: ['stage/timeline/Scenes.svelte', '장면의 메뉴: 지우기'],
  rename_scene: ['stage/timeline/Scenes.svelte', '장면 두 번 누르기'],
  set_scene_artboard: ['stage/inspector/FilmPanel.svelte', '장면: 그림판'],
  add_artboard: ['stage/inspector/FilmPanel.svelte', '장면의 그림판: 새로 만들기'],
  set_artboard: ['stage/inspector/FilmPanel.svelte', '그림판: 이름, 크기'],
  remove_artboard: ['stage/inspector/FilmPanel.svelte', '그림판: 쓰지 않는 그림판 지우기'],
  add_layer: ['film/edits/groups.ts', 'Ctrl+G · 그리는 도구 · Ctrl+V'],
  duplicate_layer: ['film/actions/copies.ts', 'Ctrl+D · 여기서 나누기 · 막대를 Alt로 끌기'],
  remove_layer: ['film/edits/parents.ts', 'Delete'],
  set_layer: ['stage/inspector/LayerPanel.svelte', '섞기, 3D · 이름 두 번 누르기 · 눈'],
  set_locked: ['film/actions/actions.ts', '자물쇠'],
  set_layer_range: ['film/edits/edits.ts', '막대와 그 끝 끌기'],
  reorder_layer: ['stage/timeline/rows.ts', '이름 끌기'],
  set_parent: ['film/edits/parents.ts', '연결: 부모 · 이름을 그룹 위로 끌기'],
  set_mask: ['stage/inspector/Joins.svelte', '연결: 매트'],
  set_shape: ['stage/inspector/Joins.svelte', '연결: 모양'],
  set_layer_media: ['stage/inspector/Joins.svelte', '연결: 자료'],
  set_layer_artboard: ['stage/inspector/Joins.svelte', '연결: 그림판'],
  add_part: ['film/edits/parts.ts', '효과, 도형 옆의 더하기'],
  remove_part: ['stage/inspector/PartCard.svelte', '효과의 메뉴: 지우기'],
  move_part: ['stage/inspector/moving.svelte.ts', '효과의 손잡이 끌기'],
  duplicate_part: ['stage/inspector/PartCard.svelte', '효과의 메뉴: 복제'],
  set_part: ['stage/inspector/PartCard.svelte', '효과의 스위치 · 이름 바꾸기'],
  set_prop: ['film/edits/edits.ts', '속성의 값'],
  reset_prop: ['stage/inspector/KeyButton.svelte', '키 단추의 메뉴: 처음 값으로'],
  set_text_styles: ['stage/inspector/TextStyles.svelte', '글자마다'],
  set_key: ['film/edits/edits.ts', '키 단추 · 키가 있는 속성의 값'],
  remove_key: ['film/keys/keys.ts', '키를 고르고 Delete'],
  move_key: ['film/keys/keys.ts', '키 끌기'],
  set_key_interp: ['film/keys/keys.ts', '키의 메뉴 · 곡선 아래의 단추 · 곡선의 손잡이'],
  set_key_tangent: ['film/keys/keys.ts', '키의 메뉴: 손잡이'],
  set_channel: ['film/keys/keys.ts', '여러 키 끌기'],
  clear_channel: ['film/edits/edits.ts', '키 단추의 메뉴: 키 모두 지우기'],
  align_layers: ['film/actions/actions.ts', '맞추기 단추'],
  paste_keys: ['film/keys/keys.ts', 'Ctrl+V'],
  import_keys: ['stage/inspector/ImportKeys.svelte', '키 단추의 메뉴: 키 가져오기'],
  edit_vertex: ['stage/viewer/bending.svelte.ts', '화면에서 경로의 점 끌기'],
}

const sources = import.meta.glob<string>(['/src/**/*.{ts,svelte}', '!/src/design/**'], {
  query: '?raw',
  import: 'default',
  eager: true,
})

test('every operation can be reached by hand', () => {
  for (const [name, [source]] of Object.entries(places))
    expect(sources[`/src/${source}`], `${name} in ${source}`).toContain(`'${name}'`)
})
