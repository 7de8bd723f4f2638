// What comes from other programs: files that are dropped on the page, and what was copied. The web view's own events contain
// neither files nor copied pictures.
import { call, on, shell } from '../native/native'

// Returns the paths of files, which the program then keeps for the page as if they had been dropped, or else a picture.
export async function copiedElsewhere(): Promise<{ files: string[]; picture?: File }> {
  const files = await shell<string[]>('paste_files')
  if (files.length) return { files }
  const png = await call('clipboard_picture')
  return { files, ...(png.byteLength && { picture: new File([png], '그림.png', { type: 'image/png' }) }) }
}

interface Dragged {
  kind: 'move' | 'leave' | 'drop'
  x: number
  y: number
  paths: string[]
}
// Lets an element take files: {@attach takesFiles(paths => …)}
export const takesFiles = (take: (paths: string[]) => void) => (element: HTMLElement) =>
  on('app://files', ({ kind, x, y, paths }: Dragged) => {
    const isOver = kind !== 'leave' && element.contains(document.elementFromPoint(x, y))
    element.classList.toggle('is-focus', isOver && kind === 'move')
    if (isOver && kind === 'drop') take(paths)
  })
