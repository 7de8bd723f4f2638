import { expect, test, vi } from 'vitest'
import type { EditorMediaEntry } from '../../native/commands'

const call = vi.hoisted(() => vi.fn(async () => Promise.reject('읽을 수 없습니다')))
vi.mock('../../native/native', () => ({ call }))
vi.stubGlobal('localStorage', { getItem: () => '["a /a.mp4"]', setItem: () => {} })
const { speech } = await import('./speech.svelte')

// Panels call this again after every attempt.
test('what was heard on another day is asked for once when it is gone', async () => {
  const media = { id: 'copy', path: '/a.mp4', name: 'a' } as EditorMediaEntry // also in a copy of the project
  for (let turn = 0; turn < 3; turn++) {
    speech.recall([media])
    await vi.waitFor(() => expect(speech.working).toEqual([]))
  }
  expect(call).toHaveBeenCalledTimes(1)
  expect(speech.fault).toBe('a: 읽을 수 없습니다')
})
