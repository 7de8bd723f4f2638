// Adds pictures to a design from files, drops and the clipboard.
import { copiedElsewhere } from '../kit/elsewhere'
import { floating } from '../kit/floating/floating.svelte'
import { apply, invert, type Point } from '../kit/picture/geometry'
import { refusal } from '../native/errors'
import { on, shell } from '../native/native'
import { view } from './canvas/view.svelte'
import { desk } from './desk.svelte'
import type { Command } from './document/commands'
import { drawn, frameUnder } from './document/drawing'
import { boxOnCanvas, placeOnCanvas } from './document/boxes'
import { wayTo } from './document/tree'
import { files } from './files'
import { imageUrl, openPicture } from './picture/stored'
import { isWhole } from './picture/whole'

export const isPicture = (file: File) => file.type.startsWith('image/')

// Keeps a picture for the design. Refuses what nothing would be seen of.
export async function keepPicture(file: File) {
  const bytes = await file.arrayBuffer()
  const broken = `${file.name}: 파일이 중간에 끊겨 그림을 읽을 수 없습니다. 원본을 다시 받아 넣어 보세요`
  if (!isWhole(bytes)) throw broken
  const { hash } = await files.keepPicture(bytes)
  const { size } = await openPicture(await imageUrl(hash)).catch(() => Promise.reject(broken))
  const paint = { kind: 'image', asset: hash, name: file.name.replace(/\.\w+$/, '').slice(0, 200) } as const
  return { paint, size } // pictures may be stored lying on their side
}

// Adds a rectangle for each picture, in the picture's size but never larger than its frame or the visible area.
export async function putPictures(list: readonly File[], at?: Point) {
  const pictures = list.filter(isPicture)
  if (!pictures.length) return
  const { box } = view
  const middle: Point = at ?? [box.x + box.w / 2, box.y + box.h / 2]
  // Puts pictures into the selected frame, or else into the one that is visible.
  const chosen = at
    ? undefined
    : wayTo(desk.history.design, desk.selection.at(-1) ?? '').findLast(node => node.kind === 'frame')
  const parent = chosen?.id ?? frameUnder(desk.history.design, middle)
  const around = parent === null ? { ...box, w: box.w * 0.8, h: box.h * 0.8 } : boxOnCanvas(desk.history.design, parent)
  const place: Point = at ?? (parent === null ? middle : [around.x + around.w / 2, around.y + around.h / 2])
  const back = parent === null ? null : invert(placeOnCanvas(desk.history.design, parent))
  try {
    const commands: Command[] = []
    for (const [index, file] of pictures.entries()) {
      const {
        paint,
        size: [w, h],
      } = await keepPicture(file)
      const scale = Math.min(1, around.w / w, around.h / h)
      const [x, y] = back ? apply(back, place) : place
      const [dx, dy] = [(w * scale) / 2, (h * scale) / 2]
      const step = index * 24
      commands.push({
        op: 'add',
        parent,
        node: {
          ...drawn({
            tool: 'rectangle',
            from: [Math.round(x - dx) + step, Math.round(y - dy) + step],
            to: [Math.round(x + dx) + step, Math.round(y + dy) + step],
          }),
          name: paint.name,
          fills: [paint],
        } as Extract<Command, { op: 'add' }>['node'],
      })
    }
    desk.add('그림 넣기', commands)
  } catch (failure) {
    floating.complain(refusal(failure).message)
  }
}

// Reads files that the program holds for the page, after they were chosen in a dialog, dropped or pasted.
async function kept(paths: readonly string[]): Promise<File[]> {
  const made: File[] = []
  for (const [index, path] of paths.entries()) {
    const name = path.slice(path.lastIndexOf('/') + 1)
    const type = types[name.slice(name.lastIndexOf('.') + 1).toLowerCase()]
    try {
      if (/\.(ttf|otf|ttc)$/i.test(name)) throw '글꼴은 이 컴퓨터에 설치하면 글꼴 목록에 나옵니다'
      if (!type) throw '넣을 수 없는 형식입니다'
      made.push(new File([await shell<ArrayBuffer>('read_kept_file', { index })], name, { type }))
    } catch (failure) {
      floating.complain(`${name}: ${refusal(failure).message}`)
    }
  }
  return made
}
const types: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
  svg: 'image/svg+xml',
}

export async function choosePictures(many = true): Promise<File[]> {
  try {
    return await kept(
      await shell<string[]>('open_files', {
        title: '그림 넣기',
        many,
        keep: true,
        filters: [{ name: '그림', extensions: Object.keys(types) }],
      }),
    )
  } catch (failure) {
    floating.complain(refusal(failure).message)
    return []
  }
}
// Pastes what was copied in another program. Returns false if there is nothing.
export async function pasteElsewhere(): Promise<boolean> {
  const { files, picture } = await copiedElsewhere()
  putPictures(picture ? [picture] : await kept(files))
  return !!picture || files.length > 0
}
// Returns the point of the canvas, or nothing beside it: then pictures go where pasted ones do.
export const droppedAt = (clientX: number, clientY: number): Point | undefined =>
  document.elementFromPoint(clientX, clientY)?.closest('[data-area=canvas]') ? view.at({ clientX, clientY }) : undefined
// The window reports files that are dropped on it.
export const followDrops = () =>
  on('app://files', async ({ kind, x, y, names }: { kind: string; x: number; y: number; names: string[] }) => {
    if (kind !== 'drop' || document.elementFromPoint(x, y)?.closest('[data-own-files]')) return
    const at = droppedAt(x, y)
    putPictures(await kept(names), at)
  })
