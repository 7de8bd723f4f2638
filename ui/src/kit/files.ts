// The types of files that can be imported, for dialogs and for what is dropped on the window.
import { fileKinds } from '../native/commands'

export type FileKind = 'video' | 'image' | 'audio' | 'font'

// With `layered`, returns only those that films made of layers take.
export const extensionsOf = (kind: FileKind, layered = false): string[] =>
  fileKinds.filter(file => file.kind === kind && (file.layered || !layered)).map(({ extension }) => extension)
