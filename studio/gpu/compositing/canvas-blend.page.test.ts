/*
 * Draws with a `CanvasBlendRenderer` on a GPU device and reads pixels back, to check the light it
 * mixes in, chains of blends that go on from their own result, and the noise of the dissolves. All
 * tests share one renderer, so each gives its output back at the end.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { pixelAt, TEST_SIZE, testCanvas, testDevice } from '../pixels-fixture'
import { CanvasBlendRenderer } from './canvas-blend'

const { width, height } = TEST_SIZE
let device: GPUDevice
let blender: CanvasBlendRenderer

beforeAll(async () => {
  device = await testDevice()
  blender = new CanvasBlendRenderer(device)
})

describe('CanvasBlendRenderer', () => {
  it('mixes half-transparent red over blue in either light', () => {
    const output = blender.acquireOutput()
    const red = testCanvas('rgb(255 0 0 / 0.5)')
    // Half of full light is 128 when encoded values are mixed, but encodes to 188 when the mix is
    // made in linear light.
    for (const [linear, mixed] of [
      [false, 128],
      [true, 188],
    ] as const) {
      const canvas = blender.blend(testCanvas('#0000ff'), red, 'normal', 0, { linear, output })!
      const [first, , last, alpha] = pixelAt(canvas)
      // A precision of -0.5 lets a value be off by about 1.6 steps.
      expect([first, last, alpha]).toEqual([expect.closeTo(mixed, -0.5), expect.closeTo(mixed, -0.5), 255])
    }
    blender.releaseOutput(output)
  })

  it('goes on from its own result, also after a pause and in half floats', async () => {
    const output = blender.acquireOutput()
    const options = { linear: true, halfFloat: true, output }
    const settings = { colorType: 'float16' } as const
    const layer = (color: string) => testCanvas(color, settings)
    let result = blender.blend(layer('rgb(0 0 0 / 0.5)'), layer('#ff0000'), 'stencil-alpha', 0, options)!
    // The pause lets the canvas's current texture expire, so the next blend has to work from the
    // copy kept in the output.
    await new Promise((resolve) => setTimeout(resolve, 30))
    // Opaque white cuts everything away, so the green that follows lies over nothing.
    result = blender.blend(result, layer('#ffffff'), 'silhouette-alpha', 0, options)!
    result = blender.blend(result, layer('#00ff00'), 'normal', 0, options)!
    // Yellow against green differs in red alone, hence the pure red below.
    result = blender.blend(result, layer('#ffff00'), 'difference', 0, options)!
    expect(pixelAt(result)).toEqual([255, 0, 0, 255])
    expect(blender.blend(result, new OffscreenCanvas(8, 8), 'normal', 0, options)).toBeNull()
    blender.releaseOutput(output)
    expect(blender.acquireOutput()).toBe(output)
  })

  it('moves the pattern of a dancing dissolve with the frame, not that of a dissolve', () => {
    const output = blender.acquireOutput()
    const pattern = (mode: 'dissolve' | 'dancing-dissolve', frame: number) => {
      const veil = testCanvas('rgb(255 255 255 / 0.5)')
      const canvas = blender.blend(testCanvas('#000000'), veil, mode, frame, { output })!
      // The copy is needed because a WebGPU canvas has no 2D context to read from.
      const copy = testCanvas((context) => context.drawImage(canvas, 0, 0)).getContext('2d')!
      const { data } = copy.getImageData(0, 0, width, height)
      return Array.from({ length: width * height }, (_, index) => data[index * 4]! / 255)
    }
    const still = pattern('dissolve', 1)
    expect(new Set(still)).toEqual(new Set([0, 1]))
    const shown = still.reduce((sum, value) => sum + value, 0) / still.length
    expect(shown).toBeCloseTo(0.5, 1)
    // A plain dissolve feeds its noise frame 0 whatever the frame is.
    expect(pattern('dissolve', 2)).toEqual(still)
    expect(pattern('dancing-dissolve', 2)).not.toEqual(pattern('dancing-dissolve', 1))
    blender.releaseOutput(output)
  })
})
