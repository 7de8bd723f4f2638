// Makes random edits in untidy scenes, and checks after each that the film is still in order and can be undone.
//
// Longer runs, and others: EDITS_SEED=1000 EDITS_SCENES=5000 EDITS_LENGTH=60 npx vitest run --root ui random
import { expect, test, vi } from 'vitest'

vi.stubGlobal('location', new URL('http://localhost/editor'))
vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
vi.stubGlobal('document', { hidden: false, querySelector: () => null })
vi.stubGlobal('addEventListener', () => {})
vi.stubGlobal('navigator', {})
let made = 0
vi.stubGlobal('crypto', { randomUUID: () => `${(made++).toString(16).padStart(8, '0')}-0000` })
vi.mock('../../../native/native', () => ({
  on: () => () => {},
  shell: async () => [],
  upload: async () => '',
  call: async (name: string) => (name === 'clipboard_picture' ? new ArrayBuffer(0) : []),
}))
const { floating } = await import('../../../kit/floating/floating.svelte')
const { reel } = await import('../reel.svelte')
const { copyClips } = await import('../copy')
const { lengthOf } = await import('../media')
const { same } = await import('../merge')
const { selection } = await import('../selection.svelte')
const { edit } = await import('./hand')
const { broken } = await import('./rules')
const { dice, untidy } = await import('./scenes')
const { fromTemplate, story } = await import('./stories')

const { EDITS_SEED = '1', EDITS_SCENES = '150', EDITS_LENGTH = '25' } = import.meta.env

interface Fault {
  what: string
  edits: string[]
}
function begin(seed: number) {
  made = 0
  floating.toasts = []
  const { scene, media } = [untidy, story, untidy, fromTemplate][seed % 4]!(seed)
  reel.media = media
  reel.known = new Map(media.map(item => [item.id, item]))
  reel.show(scene)
  selection.clear()
  copyClips() // forgets what was copied in another scene
}
// Returns the first rule that one of the edits breaks.
async function played(seed: number, edits: readonly number[]): Promise<Fault | null> {
  begin(seed)
  const told: string[] = []
  const fault = (what: string) => ({ what, edits: told })
  for (const one of edits) {
    const [before, at] = [reel.scene, reel.at]
    const text = JSON.stringify(before)
    try {
      const done = await edit(one)
      told.push(done.told)
      const after = reel.scene
      if (after === before) continue
      const rule = broken({ before, after, lengthOf, ...done }).next()
      if (!rule.done) return fault(rule.value)
      reel.jump(at)
      if (JSON.stringify(reel.scene) !== text) return fault('undo makes another scene')
      reel.redo()
    } catch (failure) {
      if (!/[가-힣]/.test(`${failure}`)) return fault(`${(failure as Error).stack}`) // refusals are for people
    }
    const broke = floating.toasts.find(({ text }) => !/[가-힣]/.test(text))
    if (broke) return fault(broke.text)
    floating.toasts = []
  }
  return null
}
// Leaves out all edits without which a rule is broken as well.
async function shortest(seed: number, edits: readonly number[]): Promise<Fault> {
  let [left, fault] = [edits, (await played(seed, edits))!]
  left = left.slice(0, fault.edits.length)
  for (let size = Math.ceil(left.length / 2); size >= 1; size = size > 1 ? Math.ceil(size / 2) : 0)
    for (let at = 0; at < left.length;) {
      const fewer = left.filter((_, index) => index < at || index >= at + size)
      const still = await played(seed, fewer)
      if (still) [left, fault] = [fewer, still]
      else at += size
    }
  return fault
}

test('after any edits the film is in order, and can be undone', async () => {
  const faults: string[] = []
  for (let seed = Number(EDITS_SEED), end = seed + Number(EDITS_SCENES); seed < end && faults.length < 3; seed++) {
    const edits = Array.from({ length: Number(EDITS_LENGTH) }, (_, at) => seed * 1000 + at)
    if (!(await played(seed, edits))) continue
    const { what, edits: told } = await shortest(seed, edits)
    faults.push(`scene ${seed}: ${what}, after\n  ${told.join('\n  ')}`)
  }
  expect(faults.join('\n')).toBe('')
}, 1e9)

test("without an agent's work, the film is in order, and can be brought back", async () => {
  const faults: string[] = []
  for (let seed = Number(EDITS_SEED), end = seed + Number(EDITS_SCENES); seed < end; seed++) {
    begin(seed)
    const first = reel.scene
    const roll = dice(seed)
    const isAlone = roll.chance(0.2)
    for (let at = 0; at < 8; at++) {
      reel.byAgent = isAlone || roll.chance(0.5)
      await edit(seed * 1000 + at).catch(() => {}) // refusals are for people
    }
    reel.byAgent = false
    const before = reel.scene
    if (!reel.undoAi()) continue
    if (isAlone && !same(reel.scene, first)) faults.push(`scene ${seed}: something of the agent is left`)
    // Sounds may be out of time if an agent had removed their pictures.
    const rule = broken({ before: first, after: reel.scene, lengthOf, unlocks: true, joins: true, links: true }).next()
    if (!rule.done) faults.push(`scene ${seed}: ${rule.value}`)
    reel.undo()
    if (!same(reel.scene, before)) faults.push(`scene ${seed}: undo makes another scene`)
  }
  expect(faults).toEqual([])
}, 1e9)
