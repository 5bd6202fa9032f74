import { throwReaderError } from '@/assets/bounded-reading'

/** Reads big-endian numbers one after another; what lies past the end throws `ReaderError`. */
export class PsdReader {
  private readonly view: DataView
  private at = 0

  constructor(private readonly bytes: Uint8Array) {
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  }

  get left(): number {
    return this.bytes.length - this.at
  }

  uint8(): number {
    return this.view.getUint8(this.pass(1))
  }

  uint16(): number {
    return this.view.getUint16(this.pass(2))
  }

  int16(): number {
    return this.view.getInt16(this.pass(2))
  }

  uint32(): number {
    return this.view.getUint32(this.pass(4))
  }

  int32(): number {
    return this.view.getInt32(this.pass(4))
  }

  /** The bytes themselves, no copy. */
  take(length: number): Uint8Array {
    const start = this.pass(length)
    return this.bytes.subarray(start, start + length)
  }

  /** A signature or key of four characters. */
  key(): string {
    return String.fromCharCode(...this.take(4))
  }

  /** A block behind its 32-bit length, to be read by itself. */
  block(): PsdReader {
    return new PsdReader(this.take(this.uint32()))
  }

  skipZeros(): void {
    while (this.bytes[this.at] === 0) this.at++
  }

  private pass(length: number): number {
    if (length > this.left) throwReaderError('malformed', 'The PSD file ends early.')
    const start = this.at
    this.at += length
    return start
  }
}
