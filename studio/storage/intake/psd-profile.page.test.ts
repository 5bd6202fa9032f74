/*
 * Builds tiny ICC profiles byte by byte, wraps each in a PSD and compares what a browser canvas
 * shows with known sRGB numbers. The profile's values are linear, so the canvas must show them
 * brighter: 64 becomes 137 and 128 becomes 188, while 255 stays.
 */
import { expect, it } from 'vitest'
import { readPsdDocument } from './psd-document'
import { makePsd } from './psd-fixture'

/** An ICC profile of version 2 whose values are light itself. */
function makeLinearProfile(space: 'RGB ' | 'GRAY'): Uint8Array {
  const xyz = (...values: number[]) => [
    ...word('XYZ '),
    0,
    0,
    0,
    0,
    ...values.flatMap((value) => int(value * 65_536)),
  ]
  // A curve with a count of zero is the identity in ICC terms.
  const curve = [...word('curv'), ...int(0), ...int(0)]
  const tags: [string, number[]][] = [
    ['wtpt', xyz(0.9642, 1, 0.8249)],
    ...(space === 'GRAY'
      ? ([['kTRC', curve]] as [string, number[]][])
      : ([
          ['rXYZ', xyz(0.43607, 0.22249, 0.01392)],
          ['gXYZ', xyz(0.38515, 0.71687, 0.09708)],
          ['bXYZ', xyz(0.14307, 0.06061, 0.7141)],
          ...['rTRC', 'gTRC', 'bTRC'].map((name) => [name, curve]),
        ] as [string, number[]][])),
  ]
  // Data starts behind the header, the tag count and 12 bytes per tag: at 216 for seven RGB tags,
  // at 156 for two grey ones. Once the table is built, this has grown to the size of the whole
  // profile, which the header needs.
  let at = 128 + 4 + 12 * tags.length
  const table = tags.flatMap(([name, data]) => {
    const entry = [...word(name), ...int(at), ...int(data.length)]
    at += data.length
    return entry
  })
  const header = new Array<number>(128).fill(0)
  // Removes as many bytes as it inserts, so the header stays 128 long.
  const put = (offset: number, bytes: number[]) => header.splice(offset, bytes.length, ...bytes)
  put(0, int(at))
  put(8, [2, 0x10, 0, 0])
  put(12, [...word('mntr'), ...word(space), ...word('XYZ ')])
  put(36, word('acsp'))
  put(
    68,
    [0.9642, 1, 0.8249].flatMap((value) => int(value * 65_536)),
  )
  return new Uint8Array([...header, ...int(tags.length), ...table, ...tags.flatMap(([, data]) => data)])
}

const word = (text: string) => [...text].map((letter) => letter.charCodeAt(0))
const int = (value: number) => [24, 16, 8, 0].map((shift) => (Math.round(value) >> shift) & 255)

it.each([
  ['RGB ', 3, [64, 128, 255], [137, 188, 255, 255]],
  ['GRAY', 1, [64], [137, 137, 137, 255]],
] as const)('shows a document in the colours of its %s profile', async (space, mode, planes, expected) => {
  const layers = [
    { rgba: [planes[0], planes[1] ?? 0, planes[2] ?? 0, 255] as [number, number, number, number] },
  ]
  const profile = makeLinearProfile(space)
  const read = await readPsdDocument(makePsd({ mode, planes: [...planes], layers, profile }).buffer)
  if (!read.ok) throw new Error(read.message)
  // The flattened picture and the layer take separate paths through the reader, so both are
  // checked.
  for (const png of [read.composite, read.layers[0]!.png]) {
    const context = new OffscreenCanvas(4, 2).getContext('2d')!
    context.drawImage(await createImageBitmap(new Blob([png], { type: 'image/png' })), 0, 0)
    const pixel = [...context.getImageData(1, 1, 1, 1).data]
    // The worst channel may be off by 2, which leaves room for rounding.
    expect(Math.max(...pixel.map((value, at) => Math.abs(value - expected[at]!))), `${pixel}`).toBeLessThan(3)
  }
})
