/*
 * Runs effects through the GPU pipeline on small drawn pictures and checks single pixels of what
 * comes back. The tests share one pipeline, made before the first of them. Most go through drawn,
 * which applies one effect to a canvas and gives a reader of pixels; the comparison of whole and
 * partial glow drives the pipeline on textures itself. The expected numbers lean on defaults of
 * the effects, so a changed default can fail a test here.
 */
import { beforeAll, expect, it } from 'vitest'
import type { EffectValues } from '@/document/records'
import { TexturePixels } from '@/gpu/compositing/texture-pixels'
import { createFrameTexture } from '@/gpu/frame-textures'
import { readPixels, TEST_SIZE, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { copySourceToTexture } from '@/gpu/source-upload'
import { ensureAsciiMonospaceFontLoaded } from '@/text/fonts/ascii-face'
import { effectEntry, registerBuiltInEffects } from '../catalogue'
import { EffectsPipeline } from '../pipeline'

let pipeline: EffectsPipeline

beforeAll(async () => {
  await testDevice()
  registerBuiltInEffects()
  await ensureAsciiMonospaceFontLoaded()
  // The mark only quiets the type checker: without a pipeline the tests would throw at their first
  // use of it.
  pipeline = (await EffectsPipeline.create())!
})

/**
 * Gives a function from x and y to the four channels of that pixel. The time is spread in after
 * the entry and so wins over one that the entry may carry.
 */
function drawn(id: string, values: EffectValues, source: OffscreenCanvas, timeSeconds = 0) {
  return readPixels(pipeline.applyEffectsToCanvas(source, [{ ...effectEntry(id, values), timeSeconds }])!)
}

/**
 * The ground is black without a fill style being set, since a canvas context starts with opaque
 * black.
 */
function dotOnBlack(x = 20, y = 18, size = 1) {
  return testCanvas((context) => {
    context.fillRect(0, 0, 64, 36)
    context.fillStyle = '#fff'
    context.fillRect(x, y, size, size)
  })
}

it.each<[id: string, values: EffectValues, isGone: boolean]>([
  ['gpu-median', {}, true],
  ['gpu-dust-and-scratches', {}, true],
  ['gpu-dust-and-scratches', { threshold: 255 }, false],
  ['gpu-denoise', { strength: 100 }, false],
])('%s with %o takes out a lone pixel: %s', (id, values, isGone) => {
  // A red value below 10 counts as gone, so a faint rest of the white pixel is allowed.
  expect(drawn(id, values, dotOnBlack())(20, 18)[0] < 10).toBe(isGone)
})

it('leaves no seams between blocks without a gap, whatever their size', () => {
  const grey = testCanvas((context) => {
    context.fillStyle = '#808080'
    context.fillRect(0, 0, 64, 36)
  })
  // 64 is no multiple of 12.3, so block borders fall inside pixels, where a seam would show as a
  // level other than 128.
  const pixel = drawn('gpu-blocks', { size: 12.3, gap: 0, depth: 0 }, grey)
  const levels = Array.from({ length: 64 }, (_, x) => pixel(x, 5)[0])
  expect(new Set(levels)).toEqual(new Set([128]))
})

it.each(['ascending', 'descending'])(
  'sorts each run of a row, %s, and leaves what lies outside the band',
  (order) => {
    // The two 255s lie outside the default band and have to stay in place; the four grays between
    // them make up one run.
    const grays = [255, 200, 80, 160, 120, 255]
    const source = testCanvas((context) => {
      context.fillRect(0, 0, 64, 36)
      grays.forEach((gray, x) => {
        context.fillStyle = `rgb(${gray} ${gray} ${gray})`
        context.fillRect(x, 0, 1, 36)
      })
    })
    const pixel = drawn('gpu-pixel-sort-hq', { order }, source)
    const sorted = order === 'ascending' ? [80, 120, 160, 200] : [200, 160, 120, 80]
    expect(grays.map((_, x) => pixel(x, 9)[0])).toEqual([255, ...sorted, 255])
  },
)

it('carries the brightest colour against the direction of the streak, as far as its length', () => {
  const pixel = drawn('gpu-pixel-sort', { low: 0, length: 4 }, dotOnBlack(20, 18))
  // The dot at 20 reaches back to 16, four pixels to the left, and neither to 15 nor to 21 on its
  // other side.
  expect([15, 16, 20, 21].map((x) => pixel(x, 18)[0])).toEqual([0, 255, 255, 0])
})

it('lets bright places shine on what is around them, evenly and only above the threshold', () => {
  const light = dotOnBlack(28, 14, 8)
  const pixel = drawn('gpu-glow', { radius: 2 }, light)
  // The square covers 28 to 35, so these four points lie ever further outside it. toSorted leaves
  // falloff as it is; sorting in place would compare the array with itself.
  const falloff = [38, 42, 48, 56].map((x) => pixel(x, 18)[0])
  expect(falloff[0]).toBeGreaterThan(10)
  expect(falloff).toEqual(falloff.toSorted((a, b) => b - a))
  const dim = testCanvas((context) => {
    context.fillStyle = '#666'
    context.fillRect(28, 14, 8, 8)
  })
  // #666 is 102, and the point lies inside the square, so light added below the threshold would
  // show at once.
  expect(drawn('gpu-glow', { radius: 2 }, dim)(30, 18)).toEqual([102, 102, 102, 255])
})

it('glows alike in the part of a picture that holds something and in all of it', async () => {
  const device = pipeline.getDevice()
  // Leaves light all over the textures between the passes.
  drawn('gpu-glow', {}, testCanvas('#fff'))
  const layer = testCanvas((context) => {
    context.fillStyle = '#777'
    context.fillRect(20, 10, 20, 14)
    context.fillStyle = '#fff'
    context.fillRect(24, 14, 4, 4)
  })
  const make = () => createFrameTexture(device, 'glow-test', TEST_SIZE, 'rgba8unorm')
  const [input, output] = [make(), make()]
  copySourceToTexture(device, layer, input)
  const texels = new TexturePixels(device)
  const { width, height } = TEST_SIZE
  const pictures = []
  // The part leaves 2 pixels around the drawn layer on each side; undefined stands for the whole
  // picture. Both runs write to the same output texture, so each is read back before the next
  // begins.
  for (const part of [{ x: 18, y: 8, width: 24, height: 18 }, undefined]) {
    const glow = effectEntry('gpu-glow', { radius: 4 })
    pipeline.applyTextureEffectsToTexture(input, [glow], output, width, height, 'srgb', part)
    const context = testCanvas('#000').getContext('2d')!
    await texels.putOnto(context, output, { x: 0, y: 0 }, 'srgb')
    // Compares only the area of the layer, without the margin around it.
    pictures.push(context.getImageData(20, 10, 20, 14).data)
  }
  expect(pictures[0]).toEqual(pictures[1])
})

it('draws the same grain for the same moment and another one for the next frame', () => {
  const gray = testCanvas('#808080')
  const patternAt = (time: number, values: EffectValues = {}) => {
    const pixel = drawn('gpu-grain', { amount: 0.5, ...values }, gray, time)
    return Array.from({ length: 64 }, (_, x) => pixel(x, 7)[0])
  }
  expect(patternAt(1)).toEqual(patternAt(1))
  // The second moment is one frame later at 30 frames per second.
  expect(patternAt(1)).not.toEqual(patternAt(1 + 1 / 30))
  expect(patternAt(1, { speed: 0 })).toEqual(patternAt(2, { speed: 0 }))
})

it.each([
  [0, 255],
  [0.04, 255],
  [0.06, 0],
  [0.3, 255],
  [0.36, 0],
])('flashes at the start of each period: %d s', (time, red) => {
  // The default duration is 0.05, so 0.04 is lit and 0.06 dark. At 0.3 the division by the period
  // may fall just short of 3, and the shader's small allowance keeps that moment in the new flash.
  expect(drawn('gpu-strobe-light', { period: 0.1 }, testCanvas('#000'), time)(3, 3)[0]).toBe(red)
})

it('eats into the edges of a layer and leaves its middle', () => {
  const source = testCanvas((context) => context.fillRect(10, 0, 44, 36))
  const pixel = drawn('gpu-roughen-edges', { border: 8, scale: 8 }, source)
  // Reads alpha one pixel inside the left edge, over all rows, as the noise cuts deep at some of
  // them only. The middle lies beyond the border of 8.
  const edge = Array.from({ length: 36 }, (_, y) => pixel(11, y)[3])
  expect(Math.min(...edge)).toBeLessThan(100)
  expect(pixel(32, 18)[3]).toBe(255)
})

it('dithers a cell in one colour of the palette', () => {
  const pixel = drawn('gpu-dither', { palette: 'bw' }, testCanvas('#808080'))
  // Positions 1 and 9 fall in neighbouring cells, 1 and 7 in the same one. Sorting leaves open
  // which two of the four cells turn white.
  const cells = [pixel(1, 1)[0], pixel(9, 1)[0], pixel(1, 9)[0], pixel(9, 9)[0]]
  expect(cells.toSorted((a, b) => a - b)).toEqual([0, 0, 255, 255])
  expect(pixel(7, 7)).toEqual(pixel(1, 1))
})

it.each<[id: string, lengths: Record<string, number>, values: EffectValues]>([
  ['gpu-ink', { spacing: 6, thickness: 1.2 }, {}],
  ['gpu-halftone', {}, { size: 0.3, grainMixer: 0, grainOverlay: 0 }],
  ['gpu-ascii', { fontSize: 8 }, {}],
  ['gpu-blocks', { size: 24 }, {}],
  ['gpu-glass-mosaic', {}, { cells: 4 }],
])('%s draws a small preview as darkly as the film', (id, lengths, values) => {
  const grays = [1, 0.5, 0.25].map((scale) => {
    // Only the lengths shrink with the preview: a block size of 24 becomes 12 and then 6. The
    // other values are passed on unscaled.
    const scaled = Object.fromEntries(Object.entries(lengths).map(([key, length]) => [key, length * scale]))
    const source = new OffscreenCanvas(256 * scale, 144 * scale)
    const context = source.getContext('2d')!
    context.fillStyle = '#404040'
    context.fillRect(0, 0, source.width, source.height)
    const pixel = drawn(id, { ...values, ...scaled, lengthScale: scale }, source)
    let sum = 0
    for (let y = 0; y < source.height; y++) for (let x = 0; x < source.width; x++) sum += pixel(x, y)[0]
    return sum / (source.width * source.height)
  })
  // The mean reds of the three sizes may differ by less than 4 levels of 255.
  expect(Math.max(...grays) - Math.min(...grays)).toBeLessThan(4)
})
