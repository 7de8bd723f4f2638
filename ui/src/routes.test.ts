import { expect, test } from 'vitest'
import { routeOf } from './routes'

test('an address with a project opens the timeline, the same without one the film', () => {
  const titleOf = (address: string) => {
    const { pathname, searchParams } = new URL(address, 'app://localhost')
    return routeOf(pathname, searchParams)[0]
  }
  expect(titleOf('/editor')).toBe('영상 편집')
  expect(titleOf('/editor?project=proj_1')).toBe('컷 편집')
  expect(titleOf('/editor?other=1')).toBe('영상 편집')
  expect(titleOf('/unknown')).toBe('처음')
})
