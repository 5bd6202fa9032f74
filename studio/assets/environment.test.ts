/*
 * Checks the HDR and EXR readers, the shared entry point and the half-float conversion on tiny
 * files built in memory. Expected pixels are flat lists of red, green and blue, which `lightsOf`
 * takes from the result. Refusals are matched by their message, so a changed text fails here too.
 */
import { zlibSync } from 'fflate'
import { describe, expect, it } from 'vitest'
import { ascii, type ExrOptions, exr } from './exr-fixture'
import { halfToFloat, lightToHalf } from './half-float'
import { readOpenExr } from './open-exr'
import { readRadianceHdr } from './radiance-hdr'
import { readEnvironmentFile } from './read-environment'

function lightsOf({ data }: { data: Uint16Array }): number[] {
  // Drops each fourth value, the alpha.
  return [...data].filter((_, at) => at % 4 !== 3).map(halfToFloat)
}

function hdr(lines: number[], { header = '', resolution = '-Y 2 +X 1' } = {}): Uint8Array {
  return new Uint8Array([...ascii(`#?RADIANCE\n${header}\n${resolution}\n`), ...lines])
}

describe('readRadianceHdr', () => {
  // The last byte is a shared exponent: 128 × 2^(129 - 136) = 1, and the 64 of `blue` gives 0.5.
  const red = [128, 0, 0, 129]
  const blue = [0, 0, 64, 129]

  it('reads top down and bottom up', () => {
    const topDown = hdr([...red, ...blue], { header: 'FORMAT=32-bit_rle_rgbe\n' })
    expect(lightsOf(readRadianceHdr(topDown))).toEqual([1, 0, 0, 0, 0, 0.5])
    expect(lightsOf(readRadianceHdr(hdr([...blue, ...red], { resolution: '+Y 2 +X 1' })))).toEqual([
      ...[1, 0, 0, 0, 0, 0.5],
    ])
  })

  it('reads run lengths by plane', () => {
    // After the four bytes that give the width of 8 come the planes. A count above 128 repeats the
    // next byte count - 128 times, others stand before plain bytes: red is 8 × 128, green four
    // zeros and 4 × 64, blue 8 × 0, the exponent 8 × 129.
    const line = [2, 2, 0, 8, 136, 128, 4, 0, 0, 0, 0, 132, 64, 136, 0, 136, 129]
    const image = readRadianceHdr(hdr(line, { resolution: '-Y 1 +X 8' }))
    // Pixels 3 and 4, on both sides of the place where green changes from plain bytes to a run.
    expect(lightsOf(image).slice(9, 15)).toEqual([1, 0, 0, 1, 0.5, 0])
  })

  it.each([
    ['Only RGBE HDR files are read (not XYZE).', hdr([], { header: 'FORMAT=32-bit_rle_xyze\n' })],
    ['Old-style run lengths in HDR files are not read.', hdr([1, 1, 1, 5])],
    ['The HDR file ends inside a scanline.', hdr([...red, 1])],
    ['HDR images may be at most 32768 pixels a side.', hdr([], { resolution: '-Y 1 +X 999999999' })],
  ])('refuses: %s', (message, bytes) => {
    expect(() => readRadianceHdr(bytes)).toThrow(message)
  })
})

const line = (...values: number[]) => [...new Uint8Array(Uint16Array.from(values, lightToHalf).buffer)]
/** As the format stores compressed lines: even bytes before odd ones, each as a difference. */
function predict(bytes: number[]): Uint8Array {
  const parted = [...bytes.filter((_, at) => at % 2 === 0), ...bytes.filter((_, at) => at % 2 === 1)]
  // The first byte stays as it is, and the array wraps the rest to 0–255: 10 then 12 is stored as
  // 10, 130.
  return Uint8Array.from(parted, (byte, at) => (at === 0 ? byte : byte - parted[at - 1]! + 128))
}

describe('readOpenExr', () => {
  // Two pixels by channel: blue 0.5 and 0, green 2 and 0, red 1 and 8. As pixels that is (1, 2,
  // 0.5) and (8, 0, 0), as `lights` begins.
  const first = line(0.5, 0, 2, 0, 1, 8)
  const second = line(0, 0, 0, 0, 0.25, 0.25)
  const lights = [1, 2, 0.5, 8, 0, 0, 0.25, 0, 0, 0.25, 0, 0]
  const uncompressed: ExrOptions['blocks'] = [
    [0, first],
    [1, second],
  ]
  // One block holds both lines, so the differences run on from the first into the second.
  const zipped = zlibSync(predict([...first, ...second]))

  // In the run-length case each line has 12 bytes; 256 - 12 = 244 reads as -12 in a signed byte,
  // which announces 12 plain bytes.
  it.each<[string, ExrOptions]>([
    ['uncompressed', { blocks: uncompressed }],
    [
      'with its lines in another order',
      {
        blocks: [
          [1, second],
          [0, first],
        ],
      },
    ],
    ['zipped', { compression: 3, blocks: [[0, zipped]] }],
    [
      'in run lengths',
      {
        compression: 1,
        blocks: [first, second].map((bytes, at) => [at, [256 - bytes.length, ...predict(bytes)]]),
      },
    ],
  ])('reads a picture %s', (_, options) => {
    const image = readOpenExr(exr(options))
    expect(lightsOf(image)).toEqual(lights)
    expect(image.peak).toBeCloseTo(0.2126 * 8)
  })

  // The pixels lie at -3 to -2 across and -5 to -4 down. The first frame starts one pixel further
  // left and up, which adds an empty row and column; the second keeps only the last pixel and
  // leaves two empty ones beside it.
  it.each<[string, ExrOptions['frame'], number[], number[]]>([
    [
      'around them',
      [-4, -6, -2, -4],
      [3, 3],
      [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, ...lights.slice(0, 6), 0, 0, 0, ...lights.slice(6)],
    ],
    ['that cuts them', [-2, -4, 0, -4], [3, 1], [0.25, 0, 0, 0, 0, 0, 0, 0, 0]],
  ])('puts the pixels where they lie in a frame %s', (_, frame, size, expected) => {
    const image = readOpenExr(exr({ frame, blocks: uncompressed }))
    expect([image.width, image.height]).toEqual(size)
    expect(lightsOf(image)).toEqual(expected)
  })

  // The damaged zip blocks each break one thing: a flipped bit in the trailing checksum, a stray
  // byte just before that checksum, and 100,000 bytes where the lines need 24.
  it.each<[string, ExrOptions]>([
    [
      'Tiled, deep and multi-part EXR files are not read; save it as a single scanline image.',
      { flags: 0x200, blocks: [] },
    ],
    ['HDR images may be at most 32768 pixels a side.', { frame: [0, 0, 229_999_999, 0], blocks: [] }],
    ['EXR files compressed with PIZ are not read', { compression: 4, blocks: [] }],
    [
      'The EXR file repeats its blocks.',
      {
        blocks: [
          [0, first],
          [0, first],
        ],
      },
    ],
    [
      'An EXR block’s checksum does not match its lines.',
      { compression: 3, blocks: [[0, zipped.with(zipped.length - 1, zipped.at(-1)! ^ 1)]] },
    ],
    [
      'An EXR block has data after its compressed lines.',
      { compression: 3, blocks: [[0, [...zipped.subarray(0, -4), 7, ...zipped.subarray(-4)]]] },
    ],
    [
      'An EXR block inflates past its lines.',
      { compression: 3, blocks: [[0, zlibSync(new Uint8Array(100_000))]] },
    ],
  ])('refuses: %s', (message, options) => {
    expect(() => readOpenExr(exr(options))).toThrow(message)
  })
})

describe('readEnvironmentFile', () => {
  it('tells the size of the file and draws a thumbnail', () => {
    const reading = readEnvironmentFile(hdr([128, 128, 128, 129, 0, 0, 0, 0]), { thumbnail: true })
    // One white pixel above a black one, hence a mean of 0.5.
    expect(reading).toMatchObject({ ok: true, metadata: { format: 'hdr', width: 1, height: 2, mean: 0.5 } })
    const { thumbnail } = reading as { thumbnail: Uint8Array }
    // 640 × 320 × 4 bytes, white at the top, black at the bottom, with an opaque last pixel.
    expect([thumbnail.length, thumbnail[0], thumbnail.at(-4), thumbnail.at(-1)]).toEqual([
      819200, 255, 0, 255,
    ])
  })

  it('answers a refusal for anything else', () => {
    expect(readEnvironmentFile(new Uint8Array(20))).toMatchObject({ ok: false, code: 'malformed' })
  })
})

describe('half floats', () => {
  it('come back from every value of light', () => {
    // 0x7c00 is infinity, so the loop covers all finite halves from 0 up, subnormal ones included.
    for (let bits = 0; bits < 0x7c00; bits++) expect(lightToHalf(halfToFloat(bits))).toBe(bits)
  })

  // The first two lie midway between neighbouring halves and go to the even one. 1.9999 carries
  // into the exponent, and 1e9 stops at the largest finite half.
  it.each([
    [1 + 1 / 2048, 0x3c00],
    [1 + 3 / 2048, 0x3c02],
    [1.9999, 0x4000],
    [1e9, 0x7bff],
    [Number.NaN, 0],
    [-3, 0],
  ])('round %s to %i', (value, bits) => expect(lightToHalf(value)).toBe(bits))
})
