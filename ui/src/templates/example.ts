// The example that a new film can start with: the first template with its own words and sounds.
import type { Ratio } from './form'
import { launch } from './films/launch'
import { makeFilm, type Made } from './make'

export const makeExample = (title = '예시', ratio?: Ratio): Promise<Made> => makeFilm(launch, { title, ratio })
