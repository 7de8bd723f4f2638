// Pictures in conversations. Small versions are saved with the text, while agents get the original files.

export const pictureTypes: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
}
export const typeOf = (name: string) => pictureTypes[name.slice(name.lastIndexOf('.') + 1).toLowerCase()]

export const dataUrl = (blob: Blob): Promise<string> =>
  new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(reader.result as string)
    reader.onerror = () => fail(new Error('그림을 읽지 못했습니다'))
    reader.readAsDataURL(blob)
  })

export const smaller = (url: string, longest: number): Promise<string> =>
  new Promise((done, fail) => {
    const image = new Image()
    image.onerror = () => fail(new Error('그림을 읽지 못했습니다'))
    image.onload = () => {
      const by = Math.min(1, longest / Math.max(image.naturalWidth, image.naturalHeight))
      const canvas = document.createElement('canvas')
      ;[canvas.width, canvas.height] = [
        Math.max(1, Math.round(image.naturalWidth * by)),
        Math.max(1, Math.round(image.naturalHeight * by)),
      ]
      const pen = canvas.getContext('2d')!
      pen.fillStyle = '#fff' // JPEG has no transparency
      pen.fillRect(0, 0, canvas.width, canvas.height)
      pen.drawImage(image, 0, 0, canvas.width, canvas.height)
      done(canvas.toDataURL('image/jpeg', 0.78))
    }
    image.src = url
  })
