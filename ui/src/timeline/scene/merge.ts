// A scene that was changed in two places at once. What only one of them changed is taken over from it.
import type { Clip, Scene } from './scene'

export const same = (a: unknown, b: unknown): boolean => {
  if (a === b) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b || Array.isArray(a) !== Array.isArray(b)) return false
  const [left, right] = [a as Record<string, unknown>, b as Record<string, unknown>]
  const names = Object.keys(left).filter(name => left[name] !== undefined)
  return (
    names.length === Object.keys(right).filter(name => right[name] !== undefined).length &&
    names.every(name => same(left[name], right[name]))
  )
}

// `theirs` was made out of `base`, `mine` too. Where both changed one thing, theirs holds: it is the newer one.
export function merged({ mine, base, theirs }: { mine: Scene; base: Scene; theirs: Scene }): Scene {
  const next: Record<string, unknown> = { ...mine }
  for (const name of new Set([...Object.keys(base), ...Object.keys(theirs)]) as Set<keyof Scene>)
    if (name !== 'tracks' && !same(base[name], theirs[name])) next[name] = theirs[name]

  const byId = (scene: Scene) => new Map(scene.tracks.map(clip => [clip.id, clip]))
  const [own, before, after] = [byId(mine), byId(base), byId(theirs)]
  const taken = (clip: Clip): Clip[] => {
    const [is, was] = [own.get(clip.id), before.get(clip.id)]
    if (!is) return was && same(was, clip) ? [] : [clip] // gone here, unless they worked on it
    return [was && same(was, clip) ? is : same(is, clip) ? is : clip]
  }
  const added = mine.tracks.filter(clip => !after.has(clip.id) && !before.has(clip.id))
  // Their order holds only where they changed it: else the own one would be lost.
  const order = base.tracks.map(({ id }) => id).join('\n') === theirs.tracks.map(({ id }) => id).join('\n')
  const tracks = order
    ? mine.tracks.flatMap(clip => (after.has(clip.id) ? taken(after.get(clip.id)!) : before.has(clip.id) ? [] : [clip]))
    : [...theirs.tracks.flatMap(taken), ...added]
  next.tracks =
    tracks.length === mine.tracks.length && tracks.every((clip, at) => clip === mine.tracks[at]) ? mine.tracks : tracks
  return next as unknown as Scene
}
