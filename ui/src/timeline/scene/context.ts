// Tells an agent what "this" and "here" mean in a message.
import type { Context } from '../../agents/conversation.svelte'
import { playhead } from './playhead.svelte'
import { reel } from './reel.svelte'
import { selection } from './selection.svelte'

export function agentContext(): Context {
  const { title, width, height, fps, total_frames } = reel.scene
  const clips = selection.clips.slice(0, 20).map(({ label, id }) => `${label} [${id}]`)
  return {
    prompt: [
      `열린 컷 편집: ${title} [${reel.id}] (${width} × ${height}, ${fps}fps, ${total_frames}프레임)`,
      `재생 위치: ${playhead.frame}프레임`,
      `고른 클립: ${clips.join(', ') || '없음'}`,
    ].join('\n'),
    node: selection.clip?.id ?? null,
  }
}
