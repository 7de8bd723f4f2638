import { expect, test } from 'vitest'
import { ended, grouped, take, textOf, type ChatEvent, type Part } from './transcript'

const event = (kind: string, more: object = {}) => ({ run_id: 'r', kind, ...more }) as ChatEvent
function all(events: ChatEvent[], live = true) {
  const parts: Part[] = []
  events.forEach((each, index) => take(parts, each, live ? index * 1000 : undefined))
  return parts
}

test('thoughts, tools and texts come in their order, with the time they took', () => {
  const parts = all([
    event('start'),
    event('thinking_start'),
    event('thinking', { delta: 'a' }),
    event('thinking', { delta: 'b' }),
    event('thinking_tokens', { tokens: 5 }),
    event('tool', { id: '1', name: 'stage_batch', args: null }),
    event('tool', {
      id: '1',
      name: 'stage_batch',
      args: { label: '불 켜기', commands: [1, 2], text: 'x'.repeat(300) },
    }),
    event('tool_done', { id: '1', ok: true, text: 'long', images: ['one', 'two'] }),
    event('tool_done', { id: 'unknown', ok: true, text: '', images: [] }),
    event('text', { delta: 'Do' }),
    event('text', { delta: 'ne' }),
    event('text_start'),
    event('text', { delta: 'More' }),
  ])
  expect(parts).toEqual([
    { type: 'thought', text: 'ab', tokens: 5, seconds: 4 },
    {
      type: 'tool',
      id: '1',
      name: 'stage_batch',
      args: { label: '불 켜기' },
      ok: true,
      why: '',
      images: ['one', 'two'],
      seconds: 2,
    },
    { type: 'text', text: 'Done' },
    { type: 'text', text: 'More' },
  ])
  expect(textOf(parts)).toBe('Done\n\nMore')
  expect(grouped(parts)[1]).toMatchObject({ type: 'tools', image: 'two' })
})

test('another account begins without the thoughts of the one that failed', () => {
  expect(
    all(
      [event('start'), event('thinking', { delta: 'a' }), event('start'), event('thought', { text: 'b', tokens: 0 })],
      false,
    ),
  ).toEqual([{ type: 'thought', text: 'b', tokens: 0 }])
})

test('what was broken off is at work no longer', () => {
  const parts = ended(
    all([event('tool', { id: '1', name: 'look', args: {} }), event('text', { delta: ' \n' }), event('thinking_start')]),
    5000,
  )
  expect(parts).toEqual([
    { type: 'tool', id: '1', name: 'look', args: {}, ok: false, why: '', images: [] },
    { type: 'thought', text: '', tokens: 0, seconds: 3 },
  ])
})
