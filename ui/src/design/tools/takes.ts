// What each tool takes, as the program's catalogue tells agents.
import catalogue from '../../../../app/editor_mcp/design_tools.json'
import { max_number, type Form, type Table } from '../document/schema'

interface Schema {
  type?: string
  const?: string
  enum?: readonly string[]
  minimum?: number
  exclusiveMinimum?: number
  maximum?: number
  minLength?: number
  maxLength?: number
  minItems?: number
  maxItems?: number
  items?: Schema
  prefixItems?: readonly Schema[]
  properties?: Readonly<Record<string, Schema>>
  required?: readonly string[]
  anyOf?: readonly Schema[]
  default?: unknown
}

const tableOf = ({ properties = {}, required = [] }: Schema): Table =>
  Object.fromEntries(
    Object.entries(properties).map(([name, schema]) => [
      name,
      { label: '', form: formOf(schema), ...(!required.includes(name) && { default: schema.default }) },
    ]),
  )
// Everything has a limit, even where the catalogue names none.
function formOf(schema: Schema): Form {
  const { exclusiveMinimum, minimum = -max_number, maximum = max_number } = schema
  const { minLength, maxLength = 256, minItems, maxItems = schema.prefixItems?.length ?? 1000 } = schema
  if (schema.anyOf) {
    const kinds = schema.anyOf.map(kind => [kind.properties!.type!.const!, tableOf(kind)])
    return { is: 'kinds', by: 'type', of: Object.fromEntries(kinds) }
  }
  if (schema.enum) return { is: 'choice', of: schema.enum }
  switch (schema.type) {
    case 'boolean':
      return { is: 'flag' }
    case 'string':
      return { is: 'text', min: minLength, max: maxLength }
    case 'array':
      return { is: 'list', of: formOf(schema.items ?? schema.prefixItems![0]!), min: minItems, max: maxItems }
    case 'object':
      return schema.properties ? { is: 'record', of: tableOf(schema) } : { is: 'props' }
    default:
      return {
        is: 'number',
        min: exclusiveMinimum === undefined ? minimum : exclusiveMinimum + 0.001,
        max: maximum,
        whole: schema.type === 'integer',
      }
  }
}

export const takes: ReadonlyMap<string, Table> = new Map(
  catalogue.map(({ name, inputSchema }) => [name, tableOf(inputSchema as object)]),
)
