// Lets agents see the open design and change it.
import type { Context } from '../agents/conversation.svelte'
import { answer } from '../native/requests'
import { childrenOf, titleOf } from './document/schema'
import { view } from './canvas/view.svelte'
import { desk } from './desk.svelte'
import { sendToFilm } from './handoff/send'
import { fonts } from './text/fonts'
import { nodesIn } from './document/tree'
import { runTool, type Desk } from './tools/tools'
import { ui } from './ui.svelte'

function missingFonts(): string[] {
  const wanted = new Set<string>()
  for (const node of nodesIn(desk.design)) {
    if (node.kind !== 'text') continue
    for (const style of [node.style, ...(node.ranges ?? []).map(range => range.style)])
      if (style?.['font.family']) wanted.add(style['font.family'])
  }
  return [...wanted].filter(family => fonts.isMissing(family))
}

const forAgents: Desk = {
  get name() {
    return desk.name
  },
  get dirty() {
    return desk.dirty
  },
  get selection() {
    return desk.selection
  },
  get history() {
    return desk.history
  },
  get missingFonts() {
    return missingFonts()
  },
  edit: commands => {
    desk.edit(commands, undefined, true)
  },
  undo: desk.undo,
  redo: desk.redo,
  exportVideo(settings) {
    ;[ui.video, ui.dialog] = [settings, 'export']
  },
  send: sending => sendToFilm(desk.history.design, sending),
}
// Answers agents while the page is open. The size of a text is only known once its fonts are loaded.
export const answerAgents = () =>
  answer('design_tool', async (params: { name: string; args: unknown; expires?: number }) => {
    await fonts.loaded()
    const wasEmpty = !childrenOf(desk.design).length
    const reply = await runTool(forAgents, params)
    if (wasEmpty && childrenOf(desk.design).length) view.fitAll(desk.design)
    return reply
  })

export function designContext(): Context {
  const chosen = desk.nodes.slice(0, 20).map(node => `${titleOf(node)} [${node.id}]`)
  const frames = childrenOf(desk.design)
    .slice(0, 30)
    .map(node => `${titleOf(node)} [${node.id}]`)
  return {
    prompt: [
      `열린 디자인: ${desk.name}${desk.dirty ? ' (저장하지 않은 변경 있음)' : ''}`,
      `캔버스: ${frames.join(', ') || '비어 있음'}`,
      `고른 것: ${chosen.join(', ') || '없음'}`,
    ].join('\n'),
    node: desk.selection.at(-1) ?? null,
    designFile: desk.file,
  } as Context
}
