// Reads and writes design files and pictures through the program.
import { call, upload } from '../native/native'
import { emptyDesign } from './document/read'

export type { DesignFileInfo as DesignFile, TrashEntry as Lost } from '../native/commands'

export const files = {
  list: () => call('design_files_list'),
  rename: (from: string, to: string) => call('design_files_rename', { from, to }),
  remove: (name: string) => call('design_files_delete', { name }),
  lost: () => call('design_trash_list'),
  restore: (id: string) => call('design_trash_restore', { id }),
  empty: () => call('design_trash_empty'),

  // The reply holds the document, then its file data as JSON, and then the length of that JSON.
  async read(name: string): Promise<{ text: string; hash: string }> {
    const bytes = await call('design_files_read', { name })
    const end = bytes.byteLength - 4
    const start = end - new DataView(bytes).getUint32(end, true)
    const text = (from: number, to: number) => new TextDecoder().decode(new Uint8Array(bytes, from, to - from))
    return { text: text(0, start), hash: (JSON.parse(text(start, end)) as { hash: string }).hash }
  },
  // Gives the copy its own ID, because films must be able to tell designs apart.
  async duplicate(name: string) {
    const copy = await call('design_files_duplicate', { name })
    const { text, hash } = await this.read(copy.name)
    const design = JSON.parse(text)
    if (typeof design?.id === 'string')
      await this.write(copy.name, JSON.stringify({ ...design, id: emptyDesign().id }), hash)
  },
  // Only replaces the version with this hash. Without a hash, the name must not be taken.
  write: (name: string, text: string, baseHash: string | null) =>
    upload<{ hash: string }>('design_files_write', new TextEncoder().encode(text).buffer, { name, baseHash }),

  async thumbnail(name: string): Promise<Blob | null> {
    const bytes = await call('design_thumbnail_read', { name })
    return bytes.byteLength ? new Blob([bytes], { type: 'image/png' }) : null
  },
  keepThumbnail: (name: string, png: ArrayBuffer) => upload<null>('design_thumbnail_write', png, { name }),
  collect: (keep: string[]) => call('design_assets_gc', { keep }),
  keepPicture: (bytes: ArrayBuffer) => upload<{ hash: string }>('design_asset_put', bytes),
}

// Turns a title into a file name, because the program refuses some characters and limits the number of bytes.
export function nameOf(title: string): string {
  const letters = [...title.replace(/[\\/:*?"<>|\p{Cc}]/gu, ' ')].slice(0, 80)
  while (new TextEncoder().encode(letters.join('')).length > 160) letters.pop()
  return letters.join('').replace(/^[\s.]+|[\s.]+$/g, '') || '디자인'
}
