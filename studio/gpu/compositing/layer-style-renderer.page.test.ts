import { beforeAll, describe, expect, it } from 'vitest'
import { pixelAt, testCanvas, testDevice } from '../test-pixels'
import { LayerStyleRenderer, type StylePaint } from './layer-style-renderer'

let renderer: LayerStyleRenderer

beforeAll(async () => {
  renderer = new LayerStyleRenderer(await testDevice())
})

const overlay = (color: string, settings: Partial<StylePaint> = {}): StylePaint => ({
  color,
  opacity: 1,
  mode: 'normal',
  ...settings,
})

describe('LayerStyleRenderer', () => {
  it('paints inside the layer alpha, bottom to top', () => {
    const layer = testCanvas('rgb(0 0 255 / 0.5)')
    const picture: StylePaint = { canvas: testCanvas('#00ff00'), opacity: 0.5, mode: 'normal' }
    const drawn = (paints: StylePaint[], options = {}) =>
      pixelAt(renderer.composite(layer, 1, paints, { frame: 0, ...options })!)
    expect(drawn([overlay('#ff0000')])).toEqual([255, 0, 0, 128])
    expect(drawn([overlay('#ff0000'), overlay('#ffff00', { mode: 'difference' })])).toEqual([0, 255, 0, 128])
    expect(drawn([picture])[1]).toBeCloseTo(128, -1)
    expect(drawn([picture], { linear: true, halfFloat: true })[1]).toBeCloseTo(188, -1)
  })

  it('fades the fill alone and lets what lies below show through the rest', () => {
    const layer = testCanvas('#0000ff')
    const showing = testCanvas('#ff0000')
    const faded = renderer.composite(layer, 0.25, [], { frame: 0, showing })!
    expect(pixelAt(faded)).toEqual([191, 0, 64, 255])
    const half = [overlay('#00ff00', { opacity: 0.5 })]
    expect(pixelAt(renderer.composite(layer, 0, half, { frame: 0 })!)).toEqual([0, 255, 0, 128])
    expect(pixelAt(renderer.composite(layer, 0, half, { frame: 0, showing })!)).toEqual([128, 128, 0, 255])
  })

  it('declines more paints than it has slots for', () => {
    const paints = Array.from({ length: 11 }, () => overlay('#ffffff'))
    expect(renderer.composite(testCanvas('#000000'), 1, paints, { frame: 0 })).toBeNull()
  })
})
