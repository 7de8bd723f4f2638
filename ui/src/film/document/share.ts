// Returns the new value, but with the old objects wherever nothing has changed, so that only changes are drawn again.

export function share<T>(old: unknown, next: T): T {
  if (old === next || typeof next !== 'object' || next === null || typeof old !== 'object' || old === null) return next
  if (Array.isArray(next)) {
    if (!Array.isArray(old)) return next
    // Uses ids if there are any, because a new layer at the bottom shifts all others.
    const byId = new Map(old.filter(item => item?.id !== undefined).map(item => [item.id, item]))
    const items = next.map((item, index) => share(item?.id !== undefined ? byId.get(item.id) : old[index], item))
    return old.length === next.length && items.every((item, index) => item === old[index]) ? (old as T) : (items as T)
  }
  if (Array.isArray(old)) return next
  const from = old as Record<string, unknown>
  const names = Object.keys(next)
  const members = names.map(name => [name, share(from[name], (next as Record<string, unknown>)[name])] as const)
  const same =
    Object.keys(from).length === names.length && members.every(([name, value]) => name in from && from[name] === value)
  return same ? (old as T) : (Object.fromEntries(members) as T)
}
