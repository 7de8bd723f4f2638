// Agents' calls as people read them.
import type { CallLogEntry } from '../native/commands'
import { refusal } from '../native/errors'
import { lengthText } from './time'

export const toolNames: Record<string, string> = {
  stage_render: '내보내기 시작', stage_render_status: '내보내기 확인', stage_render_cancel: '내보내기 취소', stage_assets: '자료 목록 읽기',
  stage_import: '자료 들이기', stage_annotations: '마커와 색 읽기', stage_summary: '영상 요약', stage_list: '저장한 영상 목록', stage_new: '새 영상',
  stage_open: '영상 열기', stage_save: '저장', stage_read: '문서 읽기', stage_get: '하나 자세히 읽기', stage_keys: '키 읽기', stage_props: '속성 정의 읽기',
  stage_help: '명령 도움말', stage_guide: '제작 안내', stage_compose: '장면 만들기', stage_cursor: '함께 그리기', stage_ui: '편집기 버튼',
  stage_screenshot: '편집기 화면 보기', stage_timeline: '타임라인 보기', stage_apply: '고치기', stage_batch: '여러 가지 고치기', stage_undo: '되돌리기',
  stage_redo: '다시 하기', stage_check: '점검', stage_frame: '프레임 보기', get_editor_status: '영상 요약',
  design_summary: '디자인 요약', design_read: '디자인 읽기', design_get: '하나 자세히 읽기', design_find: '이름으로 찾기', design_list: '레이어 목록 읽기',
  design_help: '명령 도움말', design_batch: '고치기', design_cursor: '그리기', design_undo: '되돌리기', design_redo: '다시 하기',
  design_get_motion_context: '움직임 읽기', design_motion: '움직임 고치기', design_export_video: 'MP4로 내보내기', design_to_editor: '영상으로 보내기',
}
export const toolCount = (surface: string) => Object.keys(toolNames).filter(name => name.startsWith(`${surface}_`)).length

export const failureText = (summary: string) => refusal(summary).message
export const duration = (ms: number) => (ms < 1000 ? `${ms} ms` : `${(ms / 1000).toFixed(1)}초`)

// Calls of one sitting stand together: a pause of five minutes parts them.
export function groups(calls: CallLogEntry[]): CallLogEntry[][] {
  const groups: CallLogEntry[][] = []
  calls.forEach((call, index) => {
    const before = calls[index - 1]
    if (before && before.at - call.at < 300000) groups.at(-1)!.push(call)
    else groups.push([call])
  })
  return groups
}

// What one call was for: an edit says so itself, a look has its time.
export function callLine(tool: string, args: Record<string, unknown>): string {
  const name = toolNames[tool] ?? tool
  if (typeof args.label === 'string' && args.label.trim()) return args.label.trim()
  return typeof args.time === 'number' ? `${lengthText(args.time)} ${name}` : name
}
