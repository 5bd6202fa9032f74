/*
 * Runs the HDR converter in a real browser and checks the pixels it leaves on a 2D canvas. A
 * half-lit synthetic frame goes through drawHdrSource, and the helper returns a reader for single
 * pixels, so each test states only a signal level, a source colour and the value expected.
 * Converters are cached by the tested module for the life of the page, so the order of draws
 * matters where a test needs a fresh one.
 */
import { expect, it, vi } from 'vitest'
import { drawHdrSource } from './hdr-source'
import type { HdrSourceColor } from './records'

const SIZE = { width: 8, height: 4 }

/** The left half in one grey, the right half black; levels are those of the signal, 0 to 255. */
function greyFrame(level: number): VideoFrame {
  const data = new Uint8Array(SIZE.width * SIZE.height * 4)
  for (let at = 0; at < data.length; at += 4) {
    // Four bytes make a pixel, so at / 4 counts pixels and the remainder by the width is the
    // column: columns 0 to 3 are lit.
    const isLeft = (at / 4) % SIZE.width < SIZE.width / 2
    data.set(isLeft ? [level, level, level, 255] : [0, 0, 0, 255], at)
  }
  return new VideoFrame(data, {
    format: 'RGBX',
    codedWidth: SIZE.width,
    codedHeight: SIZE.height,
    timestamp: 0,
  })
}

interface Options {
  rotation?: number
  keepLight?: boolean
  /** Each has a converter of its own. */
  colorSpace?: PredefinedColorSpace
}

function draw(level: number, source: HdrSourceColor, options: Options) {
  const { rotation = 0, keepLight = false, colorSpace = 'srgb' } = options
  const canvas = new OffscreenCanvas(8, 8)
  const context = canvas.getContext('2d', { colorType: keepLight ? 'float16' : 'unorm8' } as object)!
  const frame = greyFrame(level)
  // A quarter turn swaps the sides, so the 8 by 4 picture then fills an upright 4 by 8 rectangle,
  // centred like the other.
  const [x, y, width, height] = rotation % 180 ? ([2, 0, 4, 8] as const) : ([0, 2, 8, 4] as const)
  const isDrawn = drawHdrSource(context, frame, rotation, x, y, width, height, source, colorSpace, keepLight)
  frame.close()
  expect(isDrawn).toBe(true)
  const { data } = context.getImageData(0, 0, 8, 8, {
    pixelFormat: keepLight ? 'rgba-float16' : 'rgba-unorm8',
  } as ImageDataSettings)
  // Reads red alone, since the frame is grey. Bytes are scaled to 0 to 1, while half floats
  // already have white at 1.
  return (column: number, row: number) => Number(data[(row * 8 + column) * 4]) / (keepLight ? 1 : 255)
}

const PQ: HdrSourceColor = { transfer: 'pq', primaries: 'bt2020' }
const HLG: HdrSourceColor = { transfer: 'hlg', primaries: 'bt2020' }

it.each([
  // Full signal is the peak, which becomes white.
  ['the peak of PQ', 255, PQ, 1],
  // Signal 0.502 is 0.25 of reference white, below the knee.
  ['the middle of HLG', 128, HLG, 0.537],
  ['black', 0, PQ, 0],
])('maps %s', (_, level, source, expected) => {
  expect(draw(level, source, {})(1, 4)).toBeCloseTo(expected, 1.9)
})

it('keeps light above white for half-float canvases, also where the browser cannot draw WebGL in half floats', () => {
  const { drawImage } = OffscreenCanvasRenderingContext2D.prototype
  const lacking = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'drawImage')
  lacking.mockImplementation(function (this: OffscreenCanvasRenderingContext2D, ...drawn: unknown[]) {
    const [source] = drawn
    const isWebGl = source instanceof OffscreenCanvas && source.getContext('webgl2')
    if (!isWebGl) Reflect.apply(drawImage, this, drawn)
  })
  const read = draw(255, PQ, { keepLight: true, rotation: 90 })
  lacking.mockRestore()
  // Signal 1 is 10000 nits, or 49.3 times the reference white of 203, which the sRGB curve encodes
  // as about 5.3.
  expect([read(4, 1), read(4, 6)]).toEqual([expect.closeTo(5.3, 1), 0])
  // Display P3 has no converter yet, so this one is made with the real drawImage and covers the
  // direct path.
  expect(draw(255, PQ, { keepLight: true, colorSpace: 'display-p3' })(1, 4)).toBeCloseTo(5.3, 1)
})

it.each([
  [0, 1, 4],
  [90, 4, 1],
  [180, 6, 4],
  [270, 4, 6],
])('turns the picture by %d degrees', (rotation, x, y) => {
  const pixel = draw(255, PQ, { rotation })
  expect(pixel(x, y)).toBe(1)
  expect(pixel(7 - x, 7 - y)).toBe(0)
})
