// Tools that the page runs for agents, as its own buttons would. Each has a file.
import { manageBrand } from './brand'
import { manageCaptions } from './captions'
import { editModuleCode } from './code'
import { runCommand } from './commands'
import { renderVideo } from './films'
import { manageMedia } from './media'
import { manageProject } from './project'
import { manageSound } from './sound'
import { useTemplate } from './templates'
import { editTimeline } from './timeline'
import { makeVersions } from './versions'

const tools: Record<string, (args: any) => unknown> = {
  manage_brand: manageBrand,
  make_versions: makeVersions,
  run_command: runCommand,
  edit_module_code: editModuleCode,
  edit_timeline: editTimeline,
  manage_media: manageMedia,
  manage_project: manageProject,
  manage_captions: manageCaptions,
  manage_sound: manageSound,
  render_video: renderVideo,
  use_template: useTemplate,
}

export function editorTool({ tool, args }: { tool: string; args: unknown }) {
  const run = Object.hasOwn(tools, tool) && tools[tool]
  if (!run) throw new Error(`이 화면에서는 할 수 없는 도구예요: ${tool}`)
  return run(args ?? {})
}
