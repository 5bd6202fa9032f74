export type Bytes = Uint8Array<ArrayBuffer>

export interface ProtobufField {
  number: number
  /** Of a varint field. */
  whole: number
  /** Of any other field; a view of the message. */
  content: Bytes
  /** Where the key ends, and where the field does. */
  keyEnd: number
  end: number
}

const VARINT = 0
const EIGHT_BYTES = 1
const SIZED = 2
const FOUR_BYTES = 5

/** The fields of a message in their order; `kind` is what the message should be, for the failure. */
export function* readProtobuf(message: Bytes, kind: string): Generator<ProtobufField> {
  for (let at = 0; at < message.length; ) {
    const key = readVarint(message, at)
    const type = (key?.value ?? 0) % 8
    const size = type === VARINT || type === SIZED ? readVarint(message, key?.end ?? 0) : null
    const start = size?.end ?? key?.end ?? 0
    const length = { [VARINT]: 0, [EIGHT_BYTES]: 8, [SIZED]: size?.value, [FOUR_BYTES]: 4 }[type]
    if (!key || size === undefined || length === undefined || start + length > message.length) {
      throw new Error(`Not ${kind}.`)
    }
    at = start + length
    yield {
      number: Math.floor(key.value / 8),
      whole: size?.value ?? 0,
      content: message.subarray(start, at),
      keyEnd: key.end,
      end: at,
    }
  }
}

export function wholeField(field: number, value: number): Bytes {
  return joinBytes([varint(field * 8 + VARINT), varint(value)])
}

export function textField(field: number, value: string): Bytes {
  return sizedField(field, new TextEncoder().encode(value))
}

export function sizedField(field: number, content: Uint8Array): Bytes {
  return joinBytes([varint(field * 8 + SIZED), varint(content.length), content])
}

/** Seven bits a byte, the lowest first. */
export function varint(value: number): Bytes {
  const bytes: number[] = []
  let rest = value
  for (; rest > 127; rest = Math.floor(rest / 128)) bytes.push((rest % 128) + 128)
  return new Uint8Array([...bytes, rest])
}

export function joinBytes(parts: readonly Uint8Array[]): Bytes {
  const joined = new Uint8Array(parts.reduce((size, { length }) => size + length, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.length
  }
  return joined
}

function readVarint(bytes: Uint8Array, start: number): { value: number; end: number } | undefined {
  let value = 0
  for (let at = start, unit = 1; at < bytes.length; at++, unit *= 128) {
    value += (bytes[at]! % 128) * unit
    if (bytes[at]! < 128) return { value, end: at + 1 }
  }
  return undefined
}
