// Pictures and repeated nodes that items are filled with.
import type { Item } from './records'

export class Pictures {
  constructor(private changed: () => void) {}
  prepare(_items: readonly Item[], _scale: number): { anew: boolean; changed: ReadonlySet<Item>; bitmaps: unknown[] } {
    void this.changed
    return { anew: false, changed: new Set(), bitmaps: [] }
  }
  sendable(item: Item): unknown { return item.parts.some(part => part.fill) ? { ...item, parts: item.parts.filter(part => !part.fill) } : item }
  close() {}
}
