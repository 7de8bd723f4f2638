// Tools that open a film themselves or need none. Agents can use them on any page.
import { conversationOf } from '../../agents/conversation.svelte'
import { ui } from '../scene/ui.svelte'
import { editorTool } from './tools'

const actions: Record<string, readonly string[]> = {
  manage_brand: ['list', 'save', 'remove'],
  manage_project: ['list', 'create', 'open'],
  render_video: ['list', 'cancel', 'clear'], // exports continue in the background
  use_template: ['list', 'create'],
}

export function toolAnywhere({ tool, args }: { tool: string; args: { action?: string } | null }) {
  if (!actions[tool]?.includes(args?.action ?? ''))
    throw new Error("컷 편집으로 작업하려면 manage_project 의 action='open' 이나 'create' 로 영상을 먼저 여세요.")
  // The user continues the conversation next to the new film.
  if (conversationOf('app').running && /create|open/.test(args!.action!)) ui.agent.value = true
  return editorTool({ tool, args })
}
