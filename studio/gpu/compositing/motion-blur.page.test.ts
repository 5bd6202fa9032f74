/*
 * Runs the blur on a real GPU device and reads single pixels back from the canvas it returns. The
 * tests share one renderer whose canvas the next call overwrites, so pixels of one result have to
 * be read before the next render.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { pixelAt, TEST_SIZE, testDevice } from '../pixels-fixture'
import { MotionBlurRenderer } from './motion-blur'

const { width, height } = TEST_SIZE
let renderer: MotionBlurRenderer

beforeAll(async () => {
  renderer = new MotionBlurRenderer(await testDevice())
})

/** Red on the left, blue on the right. */
function picture(size = 16): OffscreenCanvas {
  const canvas = new OffscreenCanvas(size, size)
  const context = canvas.getContext('2d')!
  context.fillStyle = '#ff0000'
  context.fillRect(0, 0, size / 2, size)
  context.fillStyle = '#0000ff'
  context.fillRect(size / 2, 0, size / 2, size)
  return canvas
}

/**
 * Corners run clockwise from the top left, and the far edge is exclusive: quad(10, 10) covers
 * pixels 10 to 25.
 */
function quad(x: number, y: number, size = 16, opacity = 1) {
  return {
    p0: { x, y },
    p1: { x: x + size, y },
    p2: { x: x + size, y: y + size },
    p3: { x, y: y + size },
    opacity,
  }
}

describe('MotionBlurRenderer', () => {
  it('draws a resting layer as it is, turned ones by their corners', () => {
    // Two equal moments weigh one half each, so their sum has to give back the full opacity.
    const still = renderer.render(picture(), width, height, [quad(10, 10), quad(10, 10)], 'srgb')!
    // Pixels 9 and 26 lie just outside of the layer and must stay empty although the drawn quad is
    // a texel larger on each side.
    expect([9, 12, 24, 26].map((x) => pixelAt(still, x, 18))).toEqual([
      [0, 0, 0, 0],
      [255, 0, 0, 255],
      [0, 0, 255, 255],
      [0, 0, 0, 0],
    ])
    const { p0, p1, p2, p3 } = quad(10, 10)
    // Each corner moves on by one, a quarter turn clockwise, which brings the red left half to the
    // top.
    const turned = renderer.render(
      picture(),
      width,
      height,
      [{ p0: p1, p1: p2, p2: p3, p3: p0, opacity: 1 }],
      'srgb',
    )!
    expect([pixelAt(turned, 18, 12), pixelAt(turned, 18, 24)]).toEqual([
      [255, 0, 0, 255],
      [0, 0, 255, 255],
    ])
  })

  it('averages the moments in linear light', () => {
    const moved = renderer.render(picture(), width, height, [quad(8, 10), quad(16, 10)], 'srgb')!
    // Only the first moment covers x = 10, so the red stays full and just the alpha halves.
    expect(pixelAt(moved, 10, 18)).toEqual([255, 0, 0, 128])
    // At x = 20 blue of the first moment meets red of the second. Half the light encodes to 188 in
    // sRGB; averaging the encoded values would give 128.
    expect(pixelAt(moved, 20, 18)).toEqual([188, 0, 188, 255])
  })

  it('counts left-out moments and gives nothing without any', () => {
    const half = renderer.renderEach(
      2,
      width,
      height,
      (index) => (index === 0 ? null : { source: picture(8), quad: quad(0, 0, 32) }),
      'srgb',
    )!
    // The missing moment keeps its share of the weight, so one of two leaves half the alpha.
    expect(pixelAt(half, 4, 18)).toEqual([255, 0, 0, 128])
    expect(renderer.renderEach(2, width, height, () => null, 'srgb')).toBeNull()
    expect(renderer.render(picture(), width, height, [], 'srgb')).toBeNull()
  })

  it('leaves what no texture holds to the canvas', async () => {
    const { maxTextureDimension2D: largest } = (await testDevice()).limits
    const blurred = (side: number) =>
      renderer.render(new OffscreenCanvas(side, 1), width, height, [quad(0, 0)], 'srgb')
    // The rim adds 2 texels, so a side of the limit less 2 just fits and one more texel is too
    // many.
    expect([blurred(largest - 1), blurred(largest - 2)]).toEqual([null, expect.anything()])
  })
})
