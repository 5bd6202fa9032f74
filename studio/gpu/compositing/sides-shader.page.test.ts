/*
 * Runs the same transitions through several ways of compositing and expects matching pixels from
 * them. Each entry of the table wraps one renderer in a function that takes the sides and a mask,
 * puts them over a blue stack and returns the canvas to read back. The device and the texture pool
 * are made once before the tests and shared. A last test draws a video frame without any
 * transition.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { gpuCanvas, type Pixel, pixelAt, TEST_SIZE, testCanvas, testDevice } from '../pixels-fixture'
import type { TransitionSides } from '../records'
import { copySourceToTexture } from '../source-upload'
import { GpuTexturePool } from '../texture-pool'
import { CanvasBlendRenderer } from './canvas-blend'
import { CompositorPipeline, compositorLayerDefaults } from './layer-compositor'
import { LinearCompositor } from './linear-compositor'

const { width, height } = TEST_SIZE
const STACK = testCanvas('#0000ff')
/**
 * The table below is built while the file loads, before the device exists, so its functions may
 * read the device only when a test calls them.
 */
let device: GPUDevice
let pool: GpuTexturePool

beforeAll(async () => {
  device = await testDevice()
  pool = new GpuTexturePool(device)
})

function upload(source: OffscreenCanvas): GPUTexture {
  const texture = pool.acquire(width, height)
  copySourceToTexture(device, source, texture)
  return texture
}

const flat = (color: string) => upload(testCanvas(color))

type Compose = (sides: TransitionSides, mask: GPUTexture) => OffscreenCanvas

const roads: [string, Compose][] = [
  [
    'canvases',
    (sides, mask) => new CanvasBlendRenderer(device).blendSides(STACK, sides, 0, mask, { linear: false })!,
  ],
  [
    'half-float canvases',
    (sides, mask) =>
      new CanvasBlendRenderer(device).blendSides(STACK, sides, 0, mask, { linear: true, halfFloat: true })!,
  ],
  [
    'encoded layers',
    (sides, mask) => {
      const { canvas, context } = gpuCanvas(device)
      // The mask applies to the transition alone, since the stack has to remain visible outside
      // it.
      const params = { ...compositorLayerDefaults, hasMask: true }
      const maskView = mask.createView()
      const layers = [
        { params: compositorLayerDefaults, textureView: upload(STACK).createView(), maskView },
        { params, sides, maskView },
      ]
      new CompositorPipeline(device).compositeToCanvas(layers, width, height, context)
      return canvas
    },
  ],
  ...[1, 4].map((peak): [string, Compose] => [
    `linear light up to ${peak}`,
    (sides, mask) => {
      const { canvas, context } = gpuCanvas(device, 'rgba16float')
      const compositor = new LinearCompositor(device)
      // The stack goes in before the sides because they blend with what the target already holds.
      const target = compositor.begin(width, height, peak)
      compositor.addTexture(target, upload(STACK))
      compositor.addTransitionSides(target, sides, 0, mask)
      compositor.present(target, context)
      return canvas
    },
  ]),
]

describe.each(roads)('transition sides over %s', (_, compose) => {
  it('take part by their weight, blend mode, cover and mask', () => {
    // Opaque in the left 32 columns and clear elsewhere, so the pixel at 8 shows the transition
    // and the one at 40 the bare stack.
    const mask = upload(testCanvas((context) => context.fillRect(0, 0, 32, height)))
    // The right side is empty but for the hole that it cuts, so a quarter of the frame's alpha goes.
    const sides: TransitionSides = [
      { side: flat('rgb(255 0 0 / 0.75)'), weight: flat('rgb(0 0 0 / 0.75)'), blendMode: 'normal' },
      {
        side: flat('rgb(0 0 0 / 0)'),
        weight: flat('rgb(0 0 0 / 0.25)'),
        cover: flat('rgb(0 0 0 / 0.25)'),
        blendMode: 'multiply',
      },
    ]
    const canvas = compose(sides, mask)
    // A side's alpha already includes its weight: red at 0.75 with a weight of 0.75 is an opaque
    // picture. The covered quarter adds nothing and removes the stack, which leaves 0.75 * 255,
    // about 191.
    const [red, green, blue, alpha] = pixelAt(canvas, 8)
    expect([red, green, blue]).toEqual([255, 0, 0])
    expect(Math.abs(alpha - 191)).toBeLessThanOrEqual(1)
    expect(pixelAt(canvas, 40)).toEqual([0, 0, 255, 255])
  })

  it('blend each with the stack before they mix', () => {
    const half = flat('rgb(0 0 0 / 0.5)')
    const side = flat('rgb(255 255 0 / 0.5)')
    const blended = compose(
      [
        { side, weight: half, blendMode: 'multiply' },
        { side, weight: half, blendMode: 'screen' },
      ],
      flat('#000000'),
    )
    const pixel: Pixel = pixelAt(blended, 8)
    // Multiplied it is black, screened white.
    expect(new Set(pixel.slice(0, 3)).size).toBe(1)
    // Half black and half white gives 128 when encoded values are mixed, and 188 when linear light
    // is mixed and then encoded as sRGB. Both are accepted because the ways differ in this.
    expect([128, 188]).toContain(pixel[0])
  })
})

it('shows a video frame as an external texture', () => {
  // A frame made from a canvas has no time of its own, so the constructor requires a timestamp.
  const frame = new VideoFrame(testCanvas('#ff0000'), { timestamp: 0 })
  const { canvas, context } = gpuCanvas(device)
  const externalTexture = device.importExternalTexture({ source: frame })
  const maskView = flat('#000000').createView()
  const layer = { params: compositorLayerDefaults, externalTexture, maskView }
  new CompositorPipeline(device).compositeToCanvas([layer], width, height, context)
  // Closing the frame expires its external texture, so this has to come after the drawing.
  frame.close()
  expect(pixelAt(canvas)).toEqual([255, 0, 0, 255])
})
