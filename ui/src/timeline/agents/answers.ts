// Answers agents' requests about the open timeline editor, except for its scene.
import { answer } from '../../native/requests'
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

// Active while the page is open.
export function answerAgents(): () => void {
  const offs = Object.entries(answers).map(([action, run]) => answer(action, run))
  return () => offs.forEach(off => off())
}
