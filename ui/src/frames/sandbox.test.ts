import { expect, test, vi } from 'vitest'
import { faultText, policy, Sandbox } from './sandbox'

test('a frame reaches pictures and films of its origins, and nothing else', () => {
  const named = (text: string, name: string) => text.match(new RegExp(`${name} ([^;]*)`))?.[1]
  const media = policy('x', ['http://127.0.0.1:4000/; connect-src *', 'http://127.0.0.1:4001'])
  expect(named(media, 'img-src')).toBe('data: blob: http://127.0.0.1:4000 http://127.0.0.1:4001')
  expect(named(media, 'media-src')).toBe('data: blob: http://127.0.0.1:4000 http://127.0.0.1:4001')
  expect(named(media, 'connect-src')).toBe("'none'")
  expect(named(policy('x'), 'img-src')).toBe('data: blob:')
  expect(named(policy('x'), 'media-src')).toBe(undefined)
})

test('a fault that a stranger tells is a short text, whatever it sends', () => {
  expect(faultText('x'.repeat(1e6))).toHaveLength(500)
  expect(faultText({ toString: 1, valueOf: 1 })).toBe('')
})

test('a closed frame refuses at once, for whoever asks waits for the answer', async () => {
  vi.stubGlobal('document', { createElement: () => ({ remove() {} }) })
  const sandbox = new Sandbox()
  sandbox.close()
  await expect(sandbox.ask({ draw: {} })).rejects.toThrow('closed')
})
