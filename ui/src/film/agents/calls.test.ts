import { expect, test } from 'vitest'
import design from '../../../../app/editor_mcp/design_tools.json?raw'
import stage from '../../../../app/stage_mcp/catalogue.json?raw'
import { toolNames } from '../../native/commands'
import { toolCount } from './calls'

test('people read what every tool does', () => {
  const tools = [
    ...new Set([...(stage + design).matchAll(/"name": ?"((?:stage|design)_\w+)"/g)].map(([, name]) => name!)),
  ]
  expect(tools.filter(name => !toolNames[name])).toEqual([])
  expect(tools).toHaveLength(toolCount('stage') + toolCount('design'))
})
