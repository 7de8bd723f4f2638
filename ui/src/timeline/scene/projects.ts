// Creates projects of cut films and lists them.
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import { floating } from '../../kit/floating/floating.svelte'
import { freeName } from '../../kit/names'
import { router } from '../../kit/router.svelte'
import { Pref } from '../../kit/prefs.svelte'
import type { Reel } from '../../kit/reels'
import { blank } from './opening'

// The length and small pictures of each project, by id, from when it was last open.
export const cutReels = new Pref<Record<string, Reel>>('cut-reels', {})

// Ends when the film that was left last is saved. Until then, lists show it as it was before.
export const leaving = { saved: Promise.resolve() as Promise<unknown> }

// The project that was open last, also after the program has ended.
export const lastProject = new Pref('cut-last', '')

export async function startProject(width: number, height: number) {
  try {
    const titles = (await call('editor_project_list')).map(({ title }) => title)
    const title = freeName('새 영상', titles)
    const id = await call('editor_project_create', { spec: blank(title, width, height) })
    router.go(`/editor?project=${id}`)
  } catch (failure) {
    floating.complain(refusal(failure).message)
  }
}
