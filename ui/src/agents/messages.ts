// The saved form of a conversation, and the part of it that agents get.
import type { AgentSession, RuntimeModelSelection } from '../native/commands'
import { grouped, textOf, type Part } from './transcript'

export interface Attachment {
  path: string
  preview: string
} // the preview of an old message is empty
export interface Question {
  id: string
  role: 'user'
  text: string
  images: Attachment[]
  node: string | null
  prompt: string
  at: number
}
export interface Answer {
  id: string
  role: 'assistant' // has the same ID as its run
  parts: Part[]
  at: number
  status: 'running' | 'done' | 'error' | 'stopped'
  error: string | null
  model: string
  liveCursor: boolean
  review: boolean // the answer was drawn with a cursor; the agent only looked
  requested: RuntimeModelSelection | null
  usage: unknown
}
export type Message = Question | Answer
export interface ChatDocument {
  surface: string
  designFile: string | null
  session: AgentSession | null
  messages: Message[]
}

export const titleOf = (messages: Message[]): string => {
  const first = messages.find(message => message.role === 'user')
  return first ? first.text.trim().split('\n')[0]!.slice(0, 60) || '그림' : ''
}

// Returns the latest turns, as many as fit, for an agent that doesn't remember the conversation.
export function historyOf(messages: Message[], most = 12000): string {
  const turns: string[] = []
  for (const message of messages.toReversed()) {
    const text = message.role === 'user' ? `사용자: ${message.text}` : `에이전트: ${textOf(message.parts)}`
    turns.unshift(text.slice(0, most))
    if ((most -= text.length) <= 0) break
  }
  return turns.join('\n\n')
}

// Only keeps pictures that are shown, and only the latest ones of a long conversation, because each save writes them
// all.
export function withoutOldPictures(messages: Message[], most = 1500000): Message[] {
  let left = most
  const keeps = (picture: string) => (left -= picture.length) >= 0
  return messages
    .toReversed()
    .map((message): Message => {
      if (message.role === 'user') {
        if (!message.images.some(({ preview }) => preview)) return message
        return {
          ...message,
          images: message.images.map(image => (keeps(image.preview) ? image : { ...image, preview: '' })),
        }
      }
      if (!message.parts.some(part => part.type === 'tool' && part.images.length)) return message
      const shown = new Set(
        grouped(message.parts).flatMap(group =>
          group.type === 'tools' && group.image && keeps(group.image) ? [group.image] : [],
        ),
      )
      return {
        ...message,
        parts: message.parts.map(part =>
          part.type === 'tool' ? { ...part, images: part.images.filter(image => shown.has(image)) } : part,
        ),
      }
    })
    .toReversed()
}
