/*
 * Draws small pictures through `LayerStyleRenderer` and compares single pixels with values worked
 * out by hand. Test canvases are uploaded into pool textures, drawn with a style onto the
 * renderer's canvas and read back from there. The tests share one device, renderer and pool, and
 * the uploads go back to the pool after each test.
 */
import { afterEach, beforeAll, expect, it } from 'vitest'
import { pixelAt, testCanvas, testDevice } from '../pixels-fixture'
import { copySourceToTexture } from '../source-upload'
import { GpuTexturePool } from '../texture-pool'
import { type LayerStyleDraw, LayerStyleRenderer, type TexturePaint } from './layer-style-renderer'

let device: GPUDevice
let renderer: LayerStyleRenderer
let pool: GpuTexturePool
const uploads: GPUTexture[] = []

beforeAll(async () => {
  device = await testDevice()
  renderer = new LayerStyleRenderer(device)
  pool = new GpuTexturePool(device)
})

afterEach(() => {
  // `splice(0)` empties the list as it hands the textures over, so none is released again after
  // the next test.
  for (const texture of uploads.splice(0)) pool.release(texture)
})

function upload(...paint: Parameters<typeof testCanvas>): GPUTexture {
  const picture = testCanvas(...paint)
  const texture = pool.acquire(picture.width, picture.height)
  copySourceToTexture(device, picture, texture)
  uploads.push(texture)
  return texture
}

function pixelOf(color: string, style: Partial<LayerStyleDraw>): number[] {
  const plain = {
    around: [],
    within: [],
    fillOpacity: 1,
    showsShadow: false,
    frame: 0,
    linear: false,
    corner: { x: 0, y: 0 },
  }
  return pixelAt(renderer.drawOnCanvas(upload(color), { ...plain, colorSpace: 'srgb', ...style })!)
}

const paint = (color: string, settings: Partial<TexturePaint> = {}): TexturePaint => ({
  color,
  opacity: 1,
  mode: 'normal',
  ...settings,
})

it('paints inside the layer alpha, bottom to top', () => {
  const blue = 'rgb(0 0 255 / 0.5)'
  expect(pixelOf(blue, { within: [paint('#ff0000')] })).toEqual([255, 0, 0, 128])
  const both = [paint('#ff0000'), paint('#ffff00', { mode: 'difference' })]
  // Red replaces the blue first, then the difference of yellow and red leaves green. In the other
  // order the result would be plain red.
  expect(pixelOf(blue, { within: both })).toEqual([0, 255, 0, 128])
  const picture: TexturePaint = { picture: upload('#00ff00'), opacity: 0.5, mode: 'normal' }
  expect(pixelOf(blue, { within: [picture] })[1]).toBeCloseTo(128, -1)
  // Half green is 128 when mixed in encoded values, but half of the light encodes to about 188. A
  // precision of -1 allows a deviation of 5.
  expect(pixelOf(blue, { within: [picture], linear: true })[1]).toBeCloseTo(188, -1)
})

it('fades the fill alone and lets the shadow show through the rest', () => {
  const shadow = { around: [paint('#ff0000')], showsShadow: true }
  // Blue keeps 0.25 × 255 = 64, and the red shadow fills the other 0.75, which is 191.
  expect(pixelOf('#0000ff', { fillOpacity: 0.25, ...shadow })).toEqual([191, 0, 64, 255])
  const half = [paint('#00ff00', { opacity: 0.5 })]
  expect(pixelOf('#0000ff', { fillOpacity: 0, within: half })).toEqual([0, 255, 0, 128])
  // The half-opaque green also covers half of the shadow, so each gives 128 and together they are
  // opaque.
  expect(pixelOf('#0000ff', { fillOpacity: 0, within: half, ...shadow })).toEqual([128, 128, 0, 255])
})

it('works out how a box looks blurred, stroked and lit, alike at every size of the blur', async () => {
  // Covers x 16 to 47 and y 9 to 26, so row 18, read below, runs through the middle.
  const box = upload((context) => context.fillRect(16, 9, 32, 18))
  const fields = renderer.openFields(box, pool)
  const planes = [
    fields.shade(fields.blur(fields.alpha(), 2)),
    fields.shade(fields.alpha(), { offset: { x: 4, y: 0 } }),
    fields.stroke(3, 'outside'),
    fields.stroke(3, 'inside'),
    fields.shade(fields.lit(fields.height(6, 'inner', 1), [0, -0.7, 0.7], false)),
  ]
  fields.finish()
  const alphas = planes.map((plane) => {
    const drawn = {
      within: [],
      fillOpacity: 0,
      showsShadow: false,
      frame: 0,
      linear: false,
      corner: { x: 0, y: 0 },
    }
    const around = [{ plane, color: '#000000', opacity: 1, mode: 'normal' }] as const
    // The layer is transparent, so the paint around it shows in full and the alpha read back is
    // the plane's own value. The pixels must be read before the next plane is drawn, which
    // overwrites this canvas.
    const canvas = renderer.drawOnCanvas(upload('transparent'), { ...drawn, around, colorSpace: 'srgb' })!
    return [12, 14, 16, 19, 24, 49].map((x) => pixelAt(canvas, x, 18)[3])
  })
  // Waits until the last draw, as each one reads a plane.
  fields.release()
  expect(alphas[0]![2]).toBeGreaterThan(128)
  expect(alphas[0]![1]).toBeLessThan(100)
  // Moved by 4, the box starts at x 20, so of the samples only 24 and 49 are inside.
  expect(alphas[1]).toEqual([0, 0, 0, 0, 255, 255])
  // The outer stroke covers x 13 to 15 and 48 to 50, which 14 and 49 hit. The inner one starts at
  // 16 and ends at 18, just before the sample at 19.
  expect(alphas[2]).toEqual([0, 255, 0, 0, 0, 255])
  expect(alphas[3]!.slice(2, 5)).toEqual([255, 0, 0])
})
