export const ascii = (text: string) => [...text].map((character) => character.charCodeAt(0))
const i32 = (value: number) => [...new Uint8Array(new Int32Array([value]).buffer)]

export interface ExrOptions {
  compression?: number
  flags?: number
  /** Left, top, right and bottom of the whole picture; that of the pixels is -3, -5, -2, -4. */
  frame?: [number, number, number, number]
  /** The first line and the data of each block. */
  blocks: [number, number[] | Uint8Array][]
}

/** 2 × 2 px of half floats; a line holds blue, green, red. */
export function exr({ compression = 0, flags = 0, frame, blocks }: ExrOptions): Uint8Array {
  const attribute = (name: string, type: string, value: number[]) => [
    ...ascii(`${name}\0${type}\0`),
    ...i32(value.length),
    ...value,
  ]
  const channel = (name: string) => [...ascii(`${name}\0`), ...i32(1), 0, 0, 0, 0, ...i32(1), ...i32(1)]
  const header = [
    ...[0x76, 0x2f, 0x31, 0x01],
    ...i32(2 + flags),
    ...attribute('channels', 'chlist', [...['B', 'G', 'R'].flatMap(channel), 0]),
    ...attribute('compression', 'compression', [compression]),
    ...attribute('dataWindow', 'box2i', [-3, -5, -2, -4].flatMap(i32)),
    ...(frame ? attribute('displayWindow', 'box2i', frame.flatMap(i32)) : []),
    0,
  ]
  let offset = header.length + blocks.length * 8
  const table = blocks.flatMap(([, data]) => {
    const entry = [...i32(offset), ...i32(0)]
    offset += 8 + data.length
    return entry
  })
  const body = blocks.flatMap(([line, data]) => [...i32(line - 5), ...i32(data.length), ...data])
  return new Uint8Array([...header, ...table, ...body])
}
