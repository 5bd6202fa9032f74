/*
 * Checks that mixLight on the CPU comes close to what the linear compositor gives on the GPU, for
 * each blend mode of the channel and colour tables. Both blend the same two pictures, one striped
 * in columns and one in rows, so that many pairs of colours meet. All cases share one device and
 * compositor.
 */
import { expect, it } from 'vitest'
import { context2D } from '@/base/canvas-pool'
import type { BlendMode } from '@/document/records'
import { CHANNEL_BLENDS } from '@/gpu/compositing/channel-blends'
import { COLOR_BLENDS } from '@/gpu/compositing/color-blends'
import { LinearCompositor } from '@/gpu/compositing/linear-compositor'
import { gpuCanvas, TEST_SIZE, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { type Blend, mixLight } from './light-mixing'

const { width, height } = TEST_SIZE
const device = await testDevice()
const compositor = new LinearCompositor(device)

/** Light at the ends of a division or of a step turns a small rounding into another colour. */
const MOST_FAR = 0.01

const BLENDS: Partial<Record<BlendMode, Blend>> = { ...CHANNEL_BLENDS, ...COLOR_BLENDS }

it.each(Object.keys(BLENDS) as BlendMode[])('blends by %s as the GPU does', async (blendMode) => {
  const below = testCanvas((context) => {
    for (let x = 0; x < width; x++) {
      context.fillStyle = `rgb(${x * 4} ${255 - x * 4} ${x * 2})`
      context.fillRect(x, 0, 1, height)
    }
  })
  // The lower half lets through what lies below.
  const above = testCanvas((context) => {
    for (let y = 0; y < height; y++) {
      // The levels start again halfway down, so the same colours are tested opaque and at 0.6.
      // With a height of 32, rows 3 and 19 both get level 45.
      const level = (y % (height / 2)) * 15
      context.fillStyle = `rgb(${level} ${255 - level} ${level / 2} / ${y < height / 2 ? 1 : 0.6})`
      context.fillRect(0, y, width, 1)
    }
  })
  for (const opacity of [1, 0.7]) {
    const target = compositor.begin(width, height)
    await compositor.addSource(target, below)
    await compositor.addSource(target, above, { blendMode, opacity })
    const { canvas, context } = gpuCanvas(device)
    compositor.present(target, context)
    const expected = pixelsOf(canvas).data
    // Read afresh for each opacity, because mixLight writes its result into this picture.
    const mixed = pixelsOf(below)
    mixLight(mixed, pixelsOf(above), { x: 0, y: 0 }, opacity, BLENDS[blendMode])
    // Counts channel values, four to a pixel, that differ by more than 2 codes.
    const far = mixed.data.filter((value, at) => Math.abs(value - expected[at]!) > 2)
    expect(far.length / mixed.data.length).toBeLessThan(MOST_FAR)
  }
})

function pixelsOf(picture: OffscreenCanvas): ImageData {
  // A canvas with a GPU context has no getImageData, so the picture is copied to a 2D one first.
  const context = context2D(new OffscreenCanvas(width, height), { willReadFrequently: true })
  context.drawImage(picture, 0, 0)
  return context.getImageData(0, 0, width, height)
}
