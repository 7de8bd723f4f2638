// Answers agents' requests about the open timeline editor, except for its scene.
import { call } from '../../native/native'
import { answer } from '../../native/requests'
import { agents } from '../scene/agents.svelte'
import { checkModule } from './check'
import { elementLayers } from './elements'
import { exportFilm, exportHtml } from './export'
import { editHistory } from './history'
import { look } from './look'
import { shelf } from './shelf'
import { editorTool } from './tools'

const answers = {
  look,
  element_layers: elementLayers,
  check_module: checkModule,
  edit_history: editHistory,
  shelf,
  editor_tool: editorTool,
  export_html: exportHtml,
  export_mp4: exportFilm,
}

let opened = 0 // how often the editor has been opened

// Active while the page is open.
export function answerAgents(): () => void {
  const time = ++opened
  const offs = Object.entries(answers).map(([action, run]) => answer(action, run))
  return () => {
    offs.forEach(off => off())
    void leave(time)
  }
}
// From now on agents edit no film, since nobody would see it. What is still on its way would open it again, so that has to
// arrive first.
async function leave(time: number) {
  await agents.push().catch(() => {})
  if (time === opened) await call('editor_mcp_sync_state', { payload: { active_job_id: null } }).catch(() => {})
}
