/*
 * Checks `LinearCompositor` by composing test canvases and reading pixels of the result. Most
 * tests go through `compose`, which begins a stack, lets the test add to it and presents it on a
 * new canvas. The last one works on the stacks directly to check how they are reused. All share
 * one compositor, so idle stacks carry over from test to test.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { srgbToLinear } from '@/base/color'
import { gpuCanvas, pixelAt, TEST_SIZE, testCanvas, testDevice } from '../pixels-fixture'
import { LinearCompositor, type LinearTarget } from './linear-compositor'

const { width, height } = TEST_SIZE
let device: GPUDevice
let compositor: LinearCompositor

beforeAll(async () => {
  device = await testDevice()
  compositor = new LinearCompositor(device)
})

async function compose(add: (target: LinearTarget) => Promise<void>, peak = 1, format?: GPUTextureFormat) {
  const target = compositor.begin(width, height, peak)
  await add(target)
  const { canvas, context } = gpuCanvas(device, format)
  // Also releases the target, so it must not be used after this.
  compositor.present(target, context)
  return canvas
}

describe('LinearCompositor', () => {
  it('mixes half-transparent red over blue in linear light', async () => {
    const canvas = await compose(async (target) => {
      await compositor.addSource(target, testCanvas('#0000ff'))
      await compositor.addSource(target, testCanvas('#ff0000'), { opacity: 0.5 })
    })
    // Half of the light encodes to 188, where mixing the encoded values would give 128.
    expect(pixelAt(canvas)).toEqual([188, 0, 188, 255])
  })

  it('gives every 8-bit colour back as it came, from canvases of 8 bits and of half floats', async () => {
    const gradient = (context: OffscreenCanvasRenderingContext2D) => {
      for (let x = 0; x < width; x++) {
        context.fillStyle = `rgb(${x * 4} ${255 - x * 4} ${x})`
        context.fillRect(x, 0, 1, height)
      }
    }
    for (const settings of [undefined, { colorType: 'float16' } as const]) {
      const source = testCanvas(gradient, settings)
      const canvas = await compose((target) => compositor.addSource(target, source))
      // The source is alike in all rows, but the result is dithered by position, so reading
      // different rows also tests different places of the pattern.
      for (const x of [0, 1, 9, 30, 47, 63])
        expect(pixelAt(canvas, x, x % height)).toEqual(pixelAt(source, x))
    }
  })

  it('puts a replacement into the hole that its cut leaves', async () => {
    const canvas = await compose(async (target) => {
      await compositor.addSource(target, testCanvas('#00ff00'))
      // The cut is opaque up to x 31 and the fill only up to x 15, so the strip from 16 to 31
      // stays empty.
      await compositor.replaceWithSource(
        target,
        testCanvas((context) => context.fillRect(0, 0, 32, height)),
        testCanvas((context) => {
          context.fillStyle = '#ff0000'
          context.fillRect(0, 0, 16, height)
        }),
      )
    })
    // One sample each from the filled part, the empty part of the hole and the untouched green.
    expect([8, 24, 40].map((x) => pixelAt(canvas, x))).toEqual([
      [255, 0, 0, 255],
      [0, 0, 0, 0],
      [0, 255, 0, 255],
    ])
  })

  it('keeps light above white up to the peak of an HDR frame, and white itself unchanged', async () => {
    const bright = testCanvas(
      (context) => {
        context.fillStyle = 'color(srgb-linear 2.5 2.5 2.5)'
        context.fillRect(0, 0, 32, height)
        context.fillStyle = '#ffffff'
        context.fillRect(32, 0, 32, height)
      },
      { colorType: 'float16' },
    )
    const linearRed = async (peak: number) => {
      const canvas = await compose((target) => compositor.addSource(target, bright), peak, 'rgba16float')
      // Copied onto a half-float 2D canvas, since its pixels can be read back with values above 1.
      const context = testCanvas((copy) => copy.drawImage(canvas, 0, 0), { colorType: 'float16' }).getContext(
        '2d',
      )!
      const { data } = context.getImageData(0, 0, width, 1, { pixelFormat: 'rgba-float16' })
      // Samples the bright half and the white half. The data is in the canvas encoding, so it is
      // turned back into light, and rounding to tenths absorbs small errors.
      return [16, 48].map((x) => Math.round(srgbToLinear(data[x * 4]!) * 10) / 10)
    }
    expect(await linearRed(4)).toEqual([2.5, 1])
    // With a peak of 1, the light of 2.5 comes down to white.
    expect(await linearRed(1)).toEqual([1, 1])
  })

  it('reuses released targets and keeps two at most', () => {
    // This size differs from that of the other tests, so none of their idle stacks can match.
    const [first, second, third] = [1, 2, 3].map(() => compositor.begin(32, 18)) as [
      LinearTarget,
      LinearTarget,
      LinearTarget,
    ]
    expect(first).not.toBe(second)
    compositor.release(first)
    // A second release must not list the target twice, or the two calls of `begin` below would
    // hand the same stack to two callers.
    compositor.release(first)
    expect(compositor.begin(32, 18)).toBe(first)
    expect(compositor.begin(32, 18)).not.toBe(first)
    for (const target of [first, second, third]) compositor.release(target)
    // Releasing the third pushed out the oldest, `first`, which leaves `second` as the earliest
    // match.
    expect(compositor.begin(32, 18)).toBe(second)
  })
})
