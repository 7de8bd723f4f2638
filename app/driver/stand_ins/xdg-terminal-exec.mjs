// A terminal without a window, which just runs its arguments.
import { spawnSync } from 'node:child_process'

export default ([program, ...words]) => ({ status: spawnSync(program, words, { stdio: 'ignore' }).status })
