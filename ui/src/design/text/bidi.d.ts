declare module 'bidi-js' {
  interface Levels {
    levels: Uint8Array
    paragraphs: { start: number; end: number; level: number }[]
  }
  export default function (): { getEmbeddingLevels(text: string, direction?: 'ltr' | 'rtl' | 'auto'): Levels }
}
