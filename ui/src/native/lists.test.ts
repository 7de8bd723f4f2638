// Lists that pages and the program must both have, as pages can't read those in C++.
import { expect, test } from 'vitest'
import providers from '../../../app/agents/providers.h?raw'
import kinds from '../../../app/video_store/domains.cpp?raw'
import runtime from '../agents/accounts/runtime.ts?raw'
import { allDomains } from '../video/jobs'

const words = (text: string, list: RegExp, word: RegExp) =>
  [...list.exec(text)![0].matchAll(word)].map(([, found]) => found)

test('pages know all efforts of agents and all kinds of videos', () => {
  expect(words(runtime, /const effortNames.*?^]/ms, /\['(\w+)'/g)).toEqual(
    words(providers, /all_efforts\[].*?;/s, /"(\w+)"/g),
  )
  expect(Object.keys(allDomains).sort()).toEqual(words(kinds, /[^]*/, /\.id = "(\w+)"/g).sort())
})
