import { expect, test } from 'vitest'
import forwarded from '../../../../app/editor_mcp/tools/forwarded.cpp?raw'
import page from './tools.ts?raw'

test('the page has every tool that the program forwards to it', () => {
  const names = (text: string, table: RegExp, row: RegExp) =>
    [...table.exec(text)![0].matchAll(row)].map(([, name]) => name).sort()
  expect(names(page, /const tools.*?^}/ms, /^ {2}(\w+):/gm)).toEqual(
    names(forwarded, /Forwarded tools.*?^};/ms, /^ {4}\{"(\w+)"/gm),
  )
})
