// Pictures as files, for every dialog that saves them.
import { upload } from '../../native/native'

export const pictureTypes = [
  ['png', 'PNG'],
  ['jpeg', 'JPEG'],
  ['webp', 'WebP'],
] as const
export type PictureType = (typeof pictureTypes)[number][0]
export const pictureEnd = (type: PictureType) => (type === 'jpeg' ? '.jpg' : `.${type}`)

export async function bytesOf(canvas: OffscreenCanvas, type: string, quality = 0.94): Promise<ArrayBuffer> {
  const { width, height } = canvas
  // The web view can't encode these formats.
  if (type === 'webp')
    return upload('design_webp', canvas.getContext('2d')!.getImageData(0, 0, width, height).data.buffer, {
      width,
      height,
      quality: Math.round(quality * 100),
    })
  const file = await canvas.convertToBlob({ type: `image/${type}`, quality })
  if (file.type !== `image/${type}`) throw new Error(`${type.toUpperCase()} 그림은 여기서 만들 수 없습니다`)
  return file.arrayBuffer()
}

// Converts a picture that the program has drawn to another format.
export async function converted(png: ArrayBuffer, type: PictureType): Promise<ArrayBuffer> {
  if (type === 'png') return png
  const bitmap = await createImageBitmap(new Blob([png], { type: 'image/png' }))
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0)
  bitmap.close()
  return bytesOf(canvas, type)
}

// Asks the user where to save it, starting in `folder`. Returns false if they cancel.
export const savePicture = (name: string, bytes: ArrayBuffer, dialog: { title?: string; folder?: string } = {}) =>
  upload<boolean>('design_export_save', bytes, { name, ...dialog })
