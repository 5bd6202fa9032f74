/*
 * Checks the filling on small made-up pictures whose results can be worked out by hand: where the
 * hole lies, how large the frames are decoded, which frame lends a pixel, how a moving camera is
 * followed, and how colours spread into what is left. The helper level builds a picture with the
 * same value in all channels, multiplied by its weights as FillLevel asks.
 */
import { expect, test } from 'vitest'
import { fillFromOtherFrames } from './fill-from-frames'
import { fillLayout, holeFromMatte, matteBounds } from './fill-hole'
import { buildFillPyramid, fillFromCoarser, fillHoles } from './fill-pyramid'

test('only what is surely the object is a hole, with a margin around it', () => {
  const size = { width: 12, height: 12 }
  // Exactly the threshold, which is not yet part of the object; 97 below is the first value that
  // is.
  const matte = new Uint8Array(144).fill(96)
  expect(matteBounds([matte], size)).toBeNull()
  matte[5 * 12 + 6] = 97
  const bounds = { x: 6, y: 5, width: 1, height: 1 }
  expect(matteBounds([new Uint8Array(144), matte], size)).toEqual(bounds)
  const layout = { frame: size, crop: { x: 2, y: 2, width: 10, height: 10 } }
  const hole = holeFromMatte(matte, size, layout)
  const covered = [...hole.keys()].filter((at) => hole[at])
  // The object at 6, 5 lies at 4, 3 in the crop. A margin of 3 makes it 7 by 7, or 49 pixels, from
  // column 1 of row 0 (index 1) to column 7 of row 6 (index 67).
  expect([covered.length, covered[0], covered.at(-1)]).toEqual([49, 1, 67])
})

test('long clips of large objects are worked smaller', () => {
  const matte = { width: 512, height: 288 }
  const source = { width: 3840, height: 2160 }
  const small = fillLayout({ x: 0, y: 0, width: 8, height: 8 }, matte, source, 10)
  // Few frames and a small crop leave memory to spare, so the longest side alone decides: 1920 /
  // 3840 halves the frame.
  expect(small.frame).toEqual({ width: 1920, height: 1080 })
  const { frame, crop } = fillLayout({ x: 0, y: 0, width: 512, height: 288 }, matte, source, 900)
  expect(crop).toEqual({ x: 0, y: 0, ...frame })
  // The frame comes out as 487x274. Rounding both sides up takes 900 of them slightly over 120
  // million pixels, so the bound leaves some room.
  expect(frame.width * frame.height * 900).toBeLessThan(121_000_000)
})

test('a pixel comes from the nearest frame that shows it', () => {
  const frame = (value: number, ...hole: number[]) => ({
    pixels: new Uint8ClampedArray([value, value, value, 255, value, value, value, 255]),
    hole: new Uint8Array(hole),
  })
  const frames = [frame(10, 0, 1), frame(20, 1, 1), frame(30, 1, 1), frame(40, 0, 1)]
  // Six pixels are covered and two are found: the first of frame 1 in frame 0, and the first of
  // frame 2 in frame 3. Frame 2 looks at frame 1 before that, but a filled pixel is still marked
  // as a hole and is not lent on.
  expect(fillFromOtherFrames(frames, { width: 2, height: 1 })).toBe(2 / 6)
  expect(frames.map(({ pixels }) => pixels[0])).toEqual([10, 10, 40, 40])
  expect(frames.map(({ hole }) => hole[1])).toEqual([2, 2, 2, 2])
})

test('a moving camera is followed to where the scene shows', () => {
  const size = { width: 80, height: 60 }
  const wall = (x: number, y: number) => 128 + 60 * Math.sin(x / 5) + 60 * Math.cos(y / 7 + x / 11)
  const isCovered = (x: number, y: number) => Math.abs(x - 40) < 12 && Math.abs(y - 30) < 10
  const frames = Array.from({ length: 16 }, (_, frame) => {
    const pixels = new Uint8ClampedArray(4 * size.width * size.height)
    const hole = new Uint8Array(size.width * size.height)
    for (let at = 0; at < hole.length; at++) {
      const [x, y] = [at % size.width, Math.floor(at / size.width)]
      hole[at] = isCovered(x, y) ? 1 : 0
      pixels.fill(hole[at] ? 255 : wall(x + 2.5 * frame, y - frame), 4 * at, 4 * at + 4)
    }
    return { pixels, hole }
  })
  // Over the 16 frames the scene moves 37.5 px sideways, more than the 23 px the object is wide,
  // so every covered pixel shows in some frame.
  expect(fillFromOtherFrames(frames, size)).toBe(1)
  let worst = 0
  frames.forEach(({ pixels, hole }, frame) => {
    for (let at = 0; at < hole.length; at++) {
      const scene = wall((at % size.width) + 2.5 * frame, Math.floor(at / size.width) - frame)
      worst = Math.max(worst, Math.abs(pixels[4 * at]! - scene))
    }
  })
  // Shifts are rounded to whole pixels while the camera moves by halves, and the wall changes by
  // up to about 17 a pixel sideways, so an exact match cannot be expected.
  expect(worst).toBeLessThan(24)
})

function level(width: number, height: number, weights: number[], value = 100) {
  const colors = Float32Array.from({ length: 4 * width * height }, (_, at) => value * weights[at >> 2]!)
  return { width, height, colors, weights: Float32Array.from(weights) }
}

test('holes take their colour from ever larger surroundings', () => {
  const onlyCorner = [1, ...new Array<number>(14).fill(0)]
  const sizes = buildFillPyramid(level(5, 3, onlyCorner)).map(({ width, height }) => `${width}x${height}`)
  // The one known corner reaches just the first pixel of each copy, so there is a hole in every
  // level until a single pixel is left.
  expect(sizes).toEqual(['5x3', '3x2', '2x1', '1x1'])
  const filled = level(5, 3, onlyCorner)
  fillHoles(filled)
  expect([...new Set(filled.colors)]).toEqual([100])

  const uncertain = level(1, 1, [0.25])
  fillFromCoarser(uncertain, level(1, 1, [1], 20))
  // A quarter of its own 100 is kept, and the missing three quarters come from the 20 of the
  // coarser level.
  expect(uncertain.colors[0]).toBe(25 + 15)
})
