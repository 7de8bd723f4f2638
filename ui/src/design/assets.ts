// Finds pictures that an open design may still need although no saved file uses them.
import { hasCopied, copiedText } from './copy'
import { desk } from './desk.svelte'
import { assetsIn } from './document/history'
import { files } from './files'

const copied = () => (hasCopied() ? (copiedText().match(/\b[0-9a-f]{64}\b/g) ?? []) : [])

// Removes pictures that no design uses any more, including those in the trash.
export const dropUnusedAssets = () => files.collect([...new Set([...copied(), ...assetsIn(desk.history).keys()])])
