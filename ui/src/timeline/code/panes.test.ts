import { expect, test } from 'vitest'
import template from '../../frames/player/template/template.ts?raw'
import { namesFor } from './names'
import { sourcesOf, withSources } from './panes'
import { moduleFrom, starters } from './starters'

test('a module keeps what was chosen for a value that stays, and begins with what a new one says', () => {
  const begun = { id: 'm', ...moduleFrom(starters[0]!) }
  const chosen = { ...begun, default_params: { ...begun.default_params, text: 'mine', __mivexMotion: 1 } }
  expect(withSources(chosen, sourcesOf(chosen))).toEqual(chosen)
  const [text, size] = chosen.params_schema
  const fields = JSON.stringify([text, { ...size, default_value: 20 }, { ...text, key: 'more', default_value: 'new' }])
  expect(withSources(chosen, { fields }).default_params).toEqual({
    ...{ text: 'mine', size: 20, more: 'new' },
    __mivexMotion: 1,
  })
})

test('all that the script of a module may use is told beside it', () => {
  const told = namesFor({ kind: 'ui-component', format: 'html' }, 'js', []).flatMap(({ names }) => names)
  const given = template.match(/'(t frame [^']+)'\.split/)![1]!.split(' ')
  expect(['params', ...told.map(([name]) => name.split('(')[0])]).toEqual(expect.arrayContaining(given))
})
