// Imports files that are chosen in a dialog, dropped on the window, or pasted.
import { extensionsOf } from '../../kit/files'
import { floating } from '../../kit/floating/floating.svelte'
import { refusal } from '../../native/errors'
import { on, shell, upload } from '../../native/native'
import { parcel } from '../../native/parcel'
import type { Media } from '../document/document'
import type { Command } from '../document/command'
import { film, tool } from '../film.svelte'
import { newId } from '../edits/ids'
import { fileNameOf, stemOf } from '../edits/place'

const kinds = { image: '그림', video: '영상', audio: '소리', font: '글꼴' }
type Kind = keyof typeof kinds
const extensions = (kind: Kind) => extensionsOf(kind, true)
export const kindOf = (name: string): Kind | undefined => {
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  return (Object.keys(kinds) as Kind[]).find(kind => extensions(kind).includes(extension))
}
// Replaces names that the folder of films can't contain.
export function nameOfCopy(name: string): string {
  const plain = name.replace(/[\p{Cc}\\/:<>"|?*]/gu, '_').replace(/^\./, '_')
  return /^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)\p{N})\s*(\.|$)/iu.test(plain) ? `_${plain}` : plain
}
// "산.png", "산 2.png", …
const numbered = (name: string, count: number) => (count < 2 ? name : name.replace(/(\.[^.]+)$/, ` ${count}$1`))

type Reply = Awaited<ReturnType<typeof film.edit>> & { asset: { path: string } }
// The imported media, the commands that added them, the number of undo steps, and the revision after them.
export interface Brought {
  media: Media[]
  commands: Command[]
  steps: number
  revision: number
}
export interface Dropped {
  kind: 'move' | 'leave' | 'drop'
  x: number
  y: number
  names: string[]
}

class Imports {
  under = $state.raw<string[]>([]) // files that are being imported
  over = $state.raw<Dropped | null>(null) // files that are being dragged over the window

  async choose(): Promise<Brought> {
    const all = (Object.keys(kinds) as Kind[]).flatMap(extensions)
    const filters = [
      { name: '가져올 수 있는 파일', extensions: all },
      ...(Object.keys(kinds) as Kind[]).map(kind => ({ name: kinds[kind], extensions: extensions(kind) })),
    ]
    const files = await shell<string[]>('open_files', { title: '가져오기', many: true, keep: true, filters }).catch(
      failure => {
        floating.complain(refusal(failure).message)
        return []
      },
    )
    return this.bring(files.map(fileNameOf))
  }

  // Imports files by their index in the program's list, which the next choice of files replaces. They become one undo
  // step, or if something else is done meanwhile, those after it do.
  #kept: string[] = []
  async bring(names: string[]): Promise<Brought> {
    this.#kept = names
    const media: Media[] = []
    let commands: Command[] = []
    let last = -1
    this.under = names
    for (const [index, name] of names.entries()) {
      try {
        const { asset, revision } = await this.#one(names, index)
        const { path } = asset
        const [item, font] = [
          film.project.media?.find(media => media.path === path),
          film.project.fonts?.find(font => font.path === path),
        ]
        if (item) media.push(item)
        if (revision !== last + 1) commands = []
        last = revision
        commands.push(item ? { op: 'add_media', ...item } : { op: 'add_font', ...font! })
      } catch (failure) {
        floating.complain(`${name}: ${refusal(failure).message}`)
      }
      if (this.#kept === names) this.under = names.slice(index + 1)
    }
    const brought = { media, commands, steps: commands.length, revision: last }
    const joined = commands.length > 1 && (await this.join(brought, `${commands.length}개 가져오기`, []))
    return joined ? { ...brought, steps: 1, revision: joined.revision } : brought
  }

  // Combines an import and the commands that use it into one undo step, unless something else has happened since.
  async join({ commands: brought, steps, revision }: Brought, label: string, commands: Command[]) {
    const { at } = film
    const back = (base_revision: number) => {
      if (base_revision !== revision) throw new Error()
      return tool<Reply>('stage_seek_history', { base_revision, index: at - steps })
    }
    if (!(await film.turn(back).catch(() => null))) return commands.length ? film.change(label, commands) : null
    const done = await film.change(label, [...brought, ...commands])
    if (!done) await film.move('stage_seek_history', { index: at })
    return done
  }
  async #one(names: string[], index: number): Promise<Reply> {
    const name = names[index]!
    const kind = kindOf(name)
    if (!kind) throw '가져올 수 없는 형식입니다'
    // Another film may already have a file with this name.
    for (let count = 1; ; count++) {
      const args = {
        pick: true,
        name: numbered(nameOfCopy(name), count),
        ...(kind === 'font' ? { family: this.family(name) } : { id: newId(kind) }),
      }
      try {
        return await film.turn(async base_revision => {
          if (this.#kept !== names) throw '그사이 다른 파일을 가져왔습니다. 다시 넣으세요'
          await shell('offer_file', { index })
          return tool<Reply>('stage_import', { base_revision, ...args })
        })
      } catch (failure) {
        if (refusal(failure).code !== 'copy_failed' || count > 200) throw failure
      }
    }
  }
  family(name: string): string {
    const [stem, taken] = [stemOf(name).replace(/[-_]+/g, ' '), new Set(film.project.fonts?.map(font => font.family))]
    for (let count = 1; ; count++)
      if (!taken.has(count < 2 ? stem : `${stem} ${count}`)) return count < 2 ? stem : `${stem} ${count}`
  }

  // Imports files whose bytes are in the page.
  async bytes(files: File[]): Promise<Brought> {
    const none: Brought = { media: [], commands: [], steps: 0, revision: -1 }
    const known = files.filter(file => kindOf(file.name))
    for (const file of files) if (!known.includes(file)) floating.complain(`${file.name}: 가져올 수 없는 형식입니다`)
    if (!known.length) return none
    this.under = known.map(file => file.name)
    try {
      const parts = await Promise.all(
        known.map(async file => {
          const [kind, bytes] = [kindOf(file.name)!, new Uint8Array(await file.arrayBuffer())]
          const id = newId(kind)
          const path = `${kind === 'font' ? 'fonts' : 'assets'}/${stemOf(nameOfCopy(file.name))}-${id.split('-')[1]}${file.name.slice(file.name.lastIndexOf('.'))}`
          const command: Command =
            kind === 'font'
              ? { op: 'add_font', family: this.family(file.name), path }
              : { op: 'add_media', id, kind, path }
          return { kind, bytes, id, path, command }
        }),
      )
      const media = parts.flatMap(({ kind, id, path }): Media[] => (kind === 'font' ? [] : [{ id, kind, path }]))
      const commands = parts.map(({ command }) => command)
      const list = parts.map(({ path, bytes }) => ({ path, size: bytes.length }))
      const { revision } = await film.turn(base_revision =>
        upload<Reply>(
          'stage_import_batch',
          parcel(
            { base_revision, label: '가져오기', commands, files: list },
            parts.map(({ bytes }) => bytes),
          ),
        ),
      )
      return { media, commands, steps: 1, revision }
    } catch (failure) {
      floating.complain(refusal(failure).message)
      return none
    } finally {
      this.under = []
    }
  }

  // Listens to the window's events about dragged files.
  follow(dropped: (brought: Brought, x: number, y: number) => void): () => void {
    return on('app://files', async (event: Dropped) => {
      // Conversations handle their own files.
      if (event.kind !== 'leave' && document.elementFromPoint(event.x, event.y)?.closest('[data-own-files]'))
        return void (this.over = null)
      this.over = event.kind === 'move' ? event : null
      if (event.kind === 'drop') dropped(await this.bring(event.names), event.x, event.y)
    })
  }
}
export const imports = new Imports()
