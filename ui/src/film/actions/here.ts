// What the playhead tells edits about layers.
import type { Now } from '../edits/parents'
import { film } from '../film.svelte'
import { samples } from '../keys/samples.svelte'

export const here: Now = { find: film.layer, time: layer => samples.time(layer) }
