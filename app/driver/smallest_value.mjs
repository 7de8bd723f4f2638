// Returns the smallest value that a JSON schema allows, with only the required members.
export function smallestValue(schema) {
  if ('const' in schema) return schema.const
  if (schema.enum) return schema.enum[0] ?? ''
  const choice = schema.anyOf ?? schema.oneOf
  if (choice) return smallestValue(choice[0])
  const type = [schema.type].flat()[0] ?? 'object'
  if (type === 'object') {
    return Object.fromEntries((schema.required ?? []).map(name => [name, smallestValue(schema.properties[name])]))
  }
  if (type === 'array') return Array.from({ length: schema.minItems ?? 0 }, () => smallestValue(schema.items))
  if (type === 'string') return 'x'.repeat(schema.minLength ?? 0)
  if (type === 'boolean') return false
  return type === 'null' ? null : Math.max(schema.minimum ?? 0, Math.min(schema.maximum ?? 0, 0))
}
