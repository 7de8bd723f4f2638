import { expect, test } from 'vitest'
import type { VideoJobEntry } from '../../native/commands'
import { definitionOf, readServer, selects } from './server'

const job = { id: 'a', domain: 'fashion', category: '패션 › 신발', channel_key: 'ch_1', ad: 1 } as VideoJobEntry

test.each([
  [{}, false],
  [{ videos: ['a'] }, true],
  [{ videos: ['a'], exclude: ['a'] }, false],
  [{ rule: { domains: ['fashion'] }, exclude_ads: false }, true],
  [{ rule: { domains: ['fashion'] } }, false], // it is an advertisement
  [{ rule: { categories: ['패션'] }, exclude_ads: false }, true],
  [{ rule: { categories: ['패션 › 신'] }, exclude_ads: false }, false],
  [{ rule: { domains: ['fashion'], channels: ['ch_2'] }, exclude_ads: false }, false],
])('%j selects: %s', (server, selected) => {
  expect(selects(readServer(server as never), job)).toBe(selected)
})

test('what only the service knows of a server stays', () => {
  const server = readServer({ slug: 'a', public_id: 'vmcp_1', name: 5, card: { color: 1 }, more: 2 } as never)
  const definition = definitionOf(server)
  expect(definition).toMatchObject({ name: '', card: { color: 1 }, more: 2, exclude_ads: true })
  expect(definition).not.toHaveProperty('public_id')
})
