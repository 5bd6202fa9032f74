/*
 * Checks the layer compositor by reading pixels back and comparing them with fixed colours or with
 * a 2D canvas that draws the same layers. The compose helper uploads the pictures to pooled
 * textures, stacks them with the first one lowest and returns the canvas. Device, compositor and
 * pool are made once and shared, so the tests also run on resources kept from earlier ones.
 */
import { BLEND_MODES } from '@quobrix/agent-core/catalogue/paint-blend-modes'
import { beforeAll, describe, expect, it } from 'vitest'
import { canvasBlendOperation } from '@/document/values/canvas-blend'
import { gpuCanvas, pixelAt, readPixels, TEST_SIZE, testCanvas, testDevice } from '../pixels-fixture'
import { copySourceToTexture } from '../source-upload'
import { GpuTexturePool } from '../texture-pool'
import { type CompositeParams, CompositorPipeline, compositorLayerDefaults } from './layer-compositor'

const { width, height } = TEST_SIZE
let device: GPUDevice
let compositor: CompositorPipeline
let pool: GpuTexturePool

beforeAll(async () => {
  device = await testDevice()
  compositor = new CompositorPipeline(device)
  pool = new GpuTexturePool(device)
})

interface TestLayer extends Partial<CompositeParams> {
  picture: OffscreenCanvas
  mask?: OffscreenCanvas
}

function compose(layers: TestLayer[]): OffscreenCanvas {
  const textures: GPUTexture[] = []
  const upload = (source: OffscreenCanvas) => {
    const texture = pool.acquire(width, height)
    textures.push(texture)
    copySourceToTexture(device, source, texture)
    return texture.createView()
  }
  const { canvas, context } = gpuCanvas(device)
  // A layer without a mask binds its own picture as one, because the binding must be filled;
  // hasMask is false then, so it shouldn't count.
  const drawn = compositor.compositeToCanvas(
    layers.map(({ picture, mask, ...params }) => ({
      params: { ...compositorLayerDefaults, hasMask: mask !== undefined, ...params },
      textureView: upload(picture),
      maskView: upload(mask ?? picture),
    })),
    width,
    height,
    context,
  )
  expect(drawn).toBe(true)
  // Not before the draw has returned, or the pool could hand a texture out again while it is still
  // needed.
  for (const texture of textures) pool.release(texture)
  return canvas
}

/** 8 × 4 colours, so that a formula meets dark and light, gray and saturated ones. */
function swatches(first: number): OffscreenCanvas {
  return testCanvas((context) => {
    for (let index = 0; index < 32; index++) {
      // Multiples of 51 that wrap at 256: with first 2, the swatch at index 1 is rgb(153 255 203).
      const channel = (step: number) => ((first + index * step) * 51) % 256
      context.fillStyle = `rgb(${channel(1)} ${channel(3)} ${channel(7)})`
      context.fillRect((index % 8) * 8, Math.floor(index / 8) * 9, 8, 9)
    }
  })
}

describe('CompositorPipeline', () => {
  it('mixes half-transparent red over blue in the canvas encoding', () => {
    const canvas = compose([
      { picture: testCanvas('#0000ff') },
      { picture: testCanvas('#ff0000'), opacity: 0.5 },
    ])
    expect(pixelAt(canvas)).toEqual([128, 0, 128, 255])
  })

  // Modes with a counterpart on the 2D canvas. The filter starts from BLEND_MODES, so the
  // catalogue decides which of them run.
  const canvasModes = [
    ...['normal', 'darken', 'multiply', 'color-burn', 'lighten', 'screen', 'color-dodge', 'linear-dodge'],
    ...['overlay', 'soft-light', 'hard-light', 'difference', 'exclusion'],
    ...['hue', 'saturation', 'color', 'luminosity', 'stencil-alpha', 'silhouette-alpha'],
  ]

  it.each(BLEND_MODES.filter((mode) => canvasModes.includes(mode)))(
    'blends %s as a 2D canvas does',
    (mode) => {
      const base = swatches(0)
      const source = swatches(2)
      const expected = testCanvas((context) => {
        context.drawImage(base, 0, 0)
        context.globalCompositeOperation = canvasBlendOperation(mode)
        context.globalAlpha = 0.6
        context.drawImage(source, 0, 0)
      })
      const expectedAt = readPixels(expected)
      const drawnAt = readPixels(
        compose([{ picture: base }, { picture: source, blendMode: mode, opacity: 0.6 }]),
      )
      for (let index = 0; index < 32; index++) {
        // The middle of a swatch, clear of its edges: index 9 is column 1, row 1, hence (12, 13).
        const point = [(index % 8) * 8 + 4, Math.floor(index / 8) * 9 + 4] as const
        const wanted = expectedAt(...point)
        const differences = drawnAt(...point).map((value, channel) => Math.abs(value - wanted[channel]!))
        // One step of 255 is allowed for rounding, which may differ between canvas and shader.
        expect(Math.max(...differences), `${wanted} at swatch ${index}`).toBeLessThanOrEqual(1)
      }
    },
  )

  it('leaves what lies below a transparent mask, except for modes that cut it', () => {
    const base = testCanvas('#336699')
    // Masks work by alpha, so the default opaque black shows the layer in the left 32 px, and x =
    // 48 lies where it is hidden.
    const mask = testCanvas((context) => context.fillRect(0, 0, 32, height))
    const layer = { picture: testCanvas('#ffffff'), mask }
    for (const [blendMode, masked] of [
      ['normal', [51, 102, 153, 255]],
      ['multiply', [51, 102, 153, 255]],
      ['stencil-alpha', [0, 0, 0, 0]],
    ] as const) {
      expect(pixelAt(compose([{ picture: base }, { ...layer, blendMode }]), 48)).toEqual(masked)
    }
    const inverted = compose([{ picture: base }, { ...layer, maskInvert: true }])
    // Inverted, the mask hides the layer at 16, leaving the base's red of 51, and shows its white
    // at 48.
    expect([16, 48].map((x) => pixelAt(inverted, x)[0])).toEqual([51, 255])
  })

  it('places a layer and shows nothing of it behind the viewer', () => {
    const base = testCanvas('#000000')
    const layer = {
      picture: testCanvas('#ffffff'),
      sourceAspect: width / height,
      outputAspect: width / height,
    }
    const quarter = compose([{ picture: base }, { ...layer, scaleX: 0.5, scaleY: 0.5 }])
    // At half size in the middle of 64 px the layer covers 16 to 48, so 20 and 44 hit it and 8 and
    // 56 miss.
    expect([8, 20, 44, 56].map((x) => pixelAt(quarter, x, 18)[0])).toEqual([0, 255, 255, 0])
    // Almost edge-on with the viewer close, so part of the layer falls behind the viewer and must
    // not be projected back into the picture.
    const turned = compose([{ picture: base }, { ...layer, rotationY: -Math.PI / 2 + 0.1, perspective: 0.2 }])
    expect(pixelAt(turned, 60, 18)[0]).toBe(0)
  })

  it('draws nothing for an empty list', () => {
    expect(compositor.compositeToCanvas([], width, height, gpuCanvas(device).context)).toBe(false)
  })
})
