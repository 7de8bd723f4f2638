// Reads a frame's head, which describes the pixels that follow it.

export interface FrameHead {
  width: number
  height: number
  frame: number
  seq: number
  final: boolean
  jpeg: boolean
  playing: boolean
  dropped: number
  renderMs: number
  sent: number
}

export const headSize = 64
const mark = 0x31475453

export function readHead(packet: ArrayBuffer): FrameHead | null {
  if (packet.byteLength < headSize) return null
  const view = new DataView(packet)
  if (view.getUint32(0, true) !== mark) return null
  const flags = view.getUint32(56, true)
  return {
    width: view.getUint32(8, true),
    height: view.getUint32(12, true),
    frame: Number(view.getBigInt64(16, true)),
    sent: view.getFloat64(32, true),
    renderMs: view.getFloat32(40, true),
    seq: view.getUint32(52, true),
    final: (flags & 1) !== 0,
    jpeg: (flags & 2) !== 0,
    playing: (flags & 4) !== 0,
    dropped: view.getUint32(60, true),
  }
}
