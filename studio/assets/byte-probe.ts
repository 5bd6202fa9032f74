/** Reads single values of a foreign file: −1 or an empty text where it ends before them. */
export class ByteProbe {
  readonly length: number
  private readonly view: DataView

  constructor(private readonly bytes: Uint8Array) {
    this.length = bytes.length
    // The offset is needed because `bytes` may be a section of a larger buffer.
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  }

  has(offset: number, count: number): boolean {
    // Refuses negative offsets too, so a −1 from a former read can be passed on.
    return offset >= 0 && count >= 0 && offset + count <= this.length
  }

  u8(offset: number): number {
    // The numbers are read unsigned, so −1 can't be mistaken for a value.
    return this.has(offset, 1) ? this.bytes[offset]! : -1
  }

  u16be(offset: number): number {
    return this.has(offset, 2) ? this.view.getUint16(offset) : -1
  }

  u16le(offset: number): number {
    return this.has(offset, 2) ? this.view.getUint16(offset, true) : -1
  }

  u24le(offset: number): number {
    // Two bytes and a third above them: 01 02 03 gives 0x0201 + 0x30000 = 0x30201.
    return this.has(offset, 3) ? this.view.getUint16(offset, true) + this.bytes[offset + 2]! * 0x10000 : -1
  }

  u32be(offset: number): number {
    return this.has(offset, 4) ? this.view.getUint32(offset) : -1
  }

  u32le(offset: number): number {
    return this.has(offset, 4) ? this.view.getUint32(offset, true) : -1
  }

  ascii(offset: number, count: number): string {
    // The bytes become arguments of one call, so this suits short marks, not long texts.
    return this.has(offset, count) ? String.fromCharCode(...this.bytes.subarray(offset, offset + count)) : ''
  }

  startsWith(start: readonly number[]): boolean {
    return start.every((byte, at) => this.u8(at) === byte)
  }
}
