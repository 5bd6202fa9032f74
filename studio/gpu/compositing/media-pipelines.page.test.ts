/*
 * Checks the media pipelines by drawing small pictures on a real GPU device and reading pixels
 * back. Sources are 2D canvases with known colours; `place` and `upload` bring them into pooled
 * textures, and `show` composites a texture onto a canvas that `pixelAt` can read. The device,
 * pool and pipelines are made once and shared, so each texture taken from the pool is given back
 * after its last reading.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { gpuCanvas, pixelAt, TEST_SIZE, testCanvas, testDevice } from '../pixels-fixture'
import { copySourceToTexture } from '../source-upload'
import { GpuTexturePool } from '../texture-pool'
import { CompositorPipeline, compositorLayerDefaults } from './layer-compositor'
import {
  LumaMattePipeline,
  MaskCombinePipeline,
  MediaBlendPipeline,
  type MediaDraw,
  MediaPipeline,
} from './media-pipelines'

const { width, height } = TEST_SIZE
const FRAME = { x: 0, y: 0, width, height }
let device: GPUDevice
let pool: GpuTexturePool
let media: MediaPipeline
let compositor: CompositorPipeline

beforeAll(async () => {
  device = await testDevice()
  pool = new GpuTexturePool(device)
  media = new MediaPipeline(device)
  compositor = new CompositorPipeline(device)
})

/** Shows a texture of straight alpha. */
function show(texture: GPUTexture): OffscreenCanvas {
  const { canvas, context } = gpuCanvas(device)
  const textureView = texture.createView()
  const layer = { params: compositorLayerDefaults, textureView, maskView: textureView }
  compositor.compositeToCanvas([layer], width, height, context)
  return canvas
}

/**
 * The texture belongs to the caller, who has to release it to the pool.
 */
function upload(source: OffscreenCanvas): GPUTexture {
  const texture = pool.acquire(width, height)
  copySourceToTexture(device, source, texture)
  return texture
}

/**
 * Fields in `draw` override the full-frame defaults, `destRect` included. The target can go back
 * to the pool before the caller reads anything, because `show` has already drawn it to a canvas of
 * its own.
 */
function place(source: OffscreenCanvas, draw: Partial<MediaDraw>): OffscreenCanvas {
  const target = pool.acquire(width, height)
  const drawn = media.renderSourceToTexture(source, target, {
    outputWidth: width,
    outputHeight: height,
    destRect: FRAME,
    ...draw,
  })
  expect(drawn).toBe(true)
  const canvas = show(target)
  pool.release(target)
  return canvas
}

/**
 * Red alone is enough for the black and white pictures used here.
 */
const redsAt = (canvas: OffscreenCanvas, points: [number, number][]) =>
  points.map(([x, y]) => pixelAt(canvas, x, y)[0])

/** Dark on the left, bright on the right. */
const halves = () =>
  testCanvas((context) => {
    context.fillRect(0, 0, width, height)
    context.fillStyle = '#ffffff'
    context.fillRect(32, 0, 32, height)
  })

describe('MediaPipeline', () => {
  it('crops, flips, turns and rounds a picture', () => {
    const row: [number, number][] = [
      [8, 18],
      [56, 18],
    ]
    expect(redsAt(place(halves(), {}), row)).toEqual([0, 255])
    expect(redsAt(place(halves(), { flipX: true }), row)).toEqual([255, 0])
    // Half a turn about the centre swaps left and right just as a flip does, since the halves
    // don't vary from top to bottom.
    expect(redsAt(place(halves(), { rotationRad: Math.PI }), row)).toEqual([255, 0])
    expect(redsAt(place(halves(), { sourceRect: { x: 32, y: 0, width: 32, height } }), row)).toEqual([
      255, 255,
    ])
    // The corner pixel lies outside the arc of radius 18, while x = 18 is where the arc meets the
    // straight top edge.
    const rounded = place(testCanvas('#ffffff'), { cornerRadius: 18 })
    expect([pixelAt(rounded, 0, 0)[3], pixelAt(rounded, 18, 0)[3]]).toEqual([0, 255])
  })

  it('covers the pixels at its edges in part and feathers inwards', () => {
    const destRect = { x: 10.5, y: 0, width: 40, height }
    const canvas = place(testCanvas('#ffffff'), {
      destRect,
      featherPixels: { left: 0, right: 20, top: 0, bottom: 0 },
    })
    // The picture spans 10.5 to 50.5. Pixel 10 is half covered, giving 128. Pixel 40 has its
    // centre at 40.5, 10 px from the right edge, so a feather of 20 gives half again. Pixel 50 is
    // centred on the edge itself and may be off by almost 5.
    const alphas = [9, 10, 11, 40, 50].map((x) => pixelAt(canvas, x, 18)[3])
    expect(alphas).toEqual([0, 128, 255, 128, expect.closeTo(0, -1)])
  })

  it('averages the texels of a picture that it makes smaller', () => {
    const stripes = new OffscreenCanvas(width * 6, height * 6)
    const context = stripes.getContext('2d')!
    context.fillRect(0, 0, stripes.width, stripes.height)
    context.fillStyle = '#ffffff'
    // White fills every second column, so a proper average is mid grey; sampling single texels
    // would give black or white.
    for (let x = 0; x < stripes.width; x += 2) context.fillRect(x, 0, 1, stripes.height)
    for (const gray of redsAt(place(stripes, {}), [
      [9, 9],
      [30, 20],
    ]))
      expect(gray).toBeCloseTo(128, -1)
  })

  it('carries a pinned picture back through the inverse matrix', () => {
    // The pin makes the picture half as wide.
    const inverseMatrix = [2, 0, 0, 0, 1, 0, 0, 0, 1]
    // The matrix doubles x: output 8 reads near 16 in the dark half, 24 reads near 48 in the
    // bright half, and 40 reads near 80, beyond the picture, so it stays transparent.
    const canvas = place(halves(), { cornerPin: { originX: 0, originY: 0, width, height, inverseMatrix } })
    expect([8, 24, 40].map((x) => pixelAt(canvas, x, 18))).toEqual([
      [0, 0, 0, 255],
      [255, 255, 255, 255],
      [0, 0, 0, 0],
    ])
  })

  it('draws over what the target holds, cut by a mask', () => {
    const target = upload(testCanvas('#0000ff'))
    const maskTexture = upload(testCanvas((context) => context.fillRect(0, 0, 32, height)))
    const input = upload(testCanvas('#ff0000'))
    const draw = { outputWidth: width, outputHeight: height, destRect: FRAME, maskTexture, opacity: 0.5 }
    // Keeping the blue takes both `clear: false` and `blend: true`. At x = 8 half red over blue
    // gives 128, 0, 128; at x = 40 the mask is empty and the blue stays.
    expect(media.renderTextureToTexture(input, target, { ...draw, clear: false, blend: true })).toBe(true)
    const canvas = show(target)
    expect([8, 40].map((x) => pixelAt(canvas, x))).toEqual([
      [128, 0, 128, 255],
      [0, 0, 255, 255],
    ])
    expect(media.renderTextureToTexture(input, target, { ...draw, outputWidth: width + 1 })).toBe(false)
    for (const texture of [target, maskTexture, input]) pool.release(texture)
  })
})

describe('texture mixes', () => {
  it('blends, joins masks and refuses textures of another size', () => {
    const [gray, blue, output, small] = [
      upload(testCanvas('#808080')),
      upload(testCanvas('#0000ff')),
      pool.acquire(width, height),
      pool.acquire(8, 8),
    ]
    const blend = new MediaBlendPipeline(device)
    expect(blend.blend(gray, blue, output, 'multiply', 0.5)).toBe(true)
    // Multiplying grey 128 by blue gives 0, 0, 128; at half opacity that mixes with the grey to
    // 64, 64, 128.
    expect(pixelAt(show(output))).toEqual([64, 64, 128, 255])
    expect(blend.blend(gray, blue, small, 'multiply')).toBe(false)

    const masks = [0, 16].map((x) => upload(testCanvas((context) => context.fillRect(x, 0, 32, height))))
    const combine = new MaskCombinePipeline(device)
    // Reads whatever `output` holds at the time, so it has to be called after each `combine`.
    const alphas = () => [8, 24, 40].map((x) => pixelAt(show(output), x)[3])
    combine.combine(masks[0]!, masks[1]!, output)
    // The masks cover 0 to 32 and 16 to 48, so only 24 lies in both. With the first one inverted,
    // only 40 does.
    expect(alphas()).toEqual([0, 255, 0])
    combine.combine(masks[0]!, masks[1]!, output, { invertBase: true })
    expect(alphas()).toEqual([0, 0, 255])
    for (const texture of [gray, blue, output, small, ...masks]) pool.release(texture)
  })

  it('turns brightness into alpha, in both precisions', () => {
    const matte = new LumaMattePipeline(device)
    const source = testCanvas('rgb(255 0 0 / 0.5)')
    // Red weighs about 0.3 and the picture is half transparent, hence 0.3 * 128, or about 38. The
    // pixel is read at once because the next `render` overwrites the same canvas.
    expect(pixelAt(matte.render(source, false)!)[3]).toBeCloseTo(0.3 * 128, -1)
    expect(pixelAt(matte.render(source, true)!)[3]).toBeCloseTo(255 - 0.3 * 128, -1)
    const fine = testCanvas('#00ff00', { colorType: 'float16' })
    expect(pixelAt(matte.render(fine, false, true)!)[3]).toBe(150)
    matte.destroy()
  })
})
