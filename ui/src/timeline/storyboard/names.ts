// Names of sections, and Korean names for their layouts and the transitions between them.
import type { Screen } from '../scene/scene'

// A section in which nothing has a name is called "Screen 01 · Screen 01".
export const shownName = ({ name }: Pick<Screen, 'name'>) => name.replace(/^(.+) · \1$/, '$1')

// Notes that were made for a section begin with its times, which change when it moves.
export function shownNotes({ notes, start_frame, end_frame }: Screen, fps: number) {
  const seconds = (frame: number) => `${(frame / fps).toFixed(1)}s`
  return notes.replace(/^[\d.]+s ~ [\d.]+s/, `${seconds(start_frame)} ~ ${seconds(end_frame)}`)
}

export const layouts: [Screen['layout_preset'], string][] = [
  ['hero-center', '가운데 크게'],
  ['dual-split', '둘로 나누기'],
  ['top-device-bottom-bento', '위에 하나, 아래 셋'],
  ['3d-showcase', '입체로 보여 주기'],
  ['countdown-cta', '숫자와 한마디'],
  ['custom', '빈 화면'],
]
export const screenTransitions: [Screen['transition_out'], string][] = [
  ['hard-cut', '바로 자르기'],
  ['match-cut-flip', '이어서 뒤집기'],
  ['whip-pan', '휙 넘기기'],
  ['cross-zoom', '당겨 넘기기'],
  ['iris-wipe', '동그랗게 닫기'],
]
