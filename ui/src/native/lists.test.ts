// Lists and limits that pages and the program must both have, as pages can't read those in C++.
import { expect, test } from 'vitest'
import providers from '../../../app/agents/providers.h?raw'
import calls from '../../../app/editor_mcp/state.h?raw'
import builtin from '../../../app/editor_sound/builtin.cpp?raw'
import upload from '../../../app/video_jobs/dataset/upload.cpp?raw'
import kinds from '../../../app/video_store/domains.cpp?raw'
import runtime from '../agents/accounts/runtime.ts?raw'
import servers from '../pages/Mcp.svelte?raw'
import sounds from '../sound/sounds.ts?raw'
import dataset from '../video/dataset/dataset.svelte.ts?raw'
import { allDomains } from '../video/jobs'

const numberIn = (text: string, name: string) => {
  const found = new RegExp(`\\b${name} = (\\d+)`).exec(text)
  if (!found) throw new Error(`there is no ${name}`)
  return Number(found[1])
}
const words = (text: string, list: RegExp, word: RegExp) =>
  [...list.exec(text)![0].matchAll(word)].map(([, found]) => found)

test('pages have the limits of the program', () => {
  expect(numberIn(servers, 'most')).toBe(numberIn(calls, 'max_recent_calls'))
  expect(numberIn(sounds, 'longest')).toBe(numberIn(builtin, 'longest_music'))
  expect(numberIn(dataset, 'uploadVersion')).toBe(numberIn(upload, 'record_version'))
})

test('pages know all efforts of agents and all kinds of videos', () => {
  expect(words(runtime, /const effortNames.*?^]/ms, /\['(\w+)'/g)).toEqual(
    words(providers, /all_efforts\[].*?;/s, /"(\w+)"/g),
  )
  expect(Object.keys(allDomains).sort()).toEqual(words(kinds, /[^]*/, /\.id = "(\w+)"/g).sort())
})
