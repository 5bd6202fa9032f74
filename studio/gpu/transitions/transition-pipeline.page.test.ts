/*
 * Draws the built-in looks on a real GPU device and compares the pixels with the clips themselves,
 * with the canvas versions and with colours worked out by hand. All tests share one device and one
 * pipeline, made once before them with every look prepared. A test that changes shared state must
 * therefore put it back, as with the HDR peak; the project shaders are cleared after each test.
 * The helpers at the end turn pictures into bytes and measure them by the worst value, where a
 * match must be exact, or by the mean, where edges may differ a little.
 */
import { afterEach, beforeAll, expect, it } from 'vitest'
import { clearTexture } from '../frame-textures'
import { type Pixel, pixelAt, TEST_SIZE, testCanvas, testDevice } from '../pixels-fixture'
import { transitionRegistry } from './registry'
import { transitionShaders } from './shader-catalogue'
import { type ShaderTransition, shaderTransitions } from './shader-transitions'
import { TransitionPipeline } from './transition-pipeline'

const { width, height } = TEST_SIZE
/**
 * Both clips have the same layout in different colours, and are drawn once, as the tests only read
 * them.
 */
const outgoing = testCanvas((context) => paintPicture(context, '#d02010', '#f0c040'))
const incoming = testCanvas((context) => paintPicture(context, '#1030a0', '#40c0d0'))

let device: GPUDevice
let pipeline: TransitionPipeline

// Waits for the shaders, because `render` hands back its picture at once and the tests count on
// getting one.
beforeAll(async () => {
  device = await testDevice()
  pipeline = TransitionPipeline.create(device)!
  await pipeline.prepare(transitionShaders.keys())
})

// The map belongs to the module, so a shader left in it would still be there for the next test.
afterEach(() => shaderTransitions.clear())

it('compiles every look', () => {
  // Compares the missing ids with an empty list, so that a failure names them.
  expect([...transitionShaders.keys()].filter((id) => !pipeline.has(id))).toEqual([])
})

/** These begin and end with a soft front in the frame, or never show the clips as they are. */
const RESTLESS = ['sparkles', 'chromatic', 'liquidDistort', 'lightLeakBurn']

it.each([...transitionShaders.keys()].filter((id) => !RESTLESS.includes(id)))(
  '%s goes from exactly the one clip to exactly the other',
  (id) => {
    for (const linear of [false, true]) {
      // One level of 255 is allowed for rounding, in any channel of any pixel.
      expect(largestDifference(draw(id, 0, 'from-right', linear), outgoing)).toBeLessThanOrEqual(1)
      expect(largestDifference(draw(id, 1, 'from-right', linear), incoming)).toBeLessThanOrEqual(1)
    }
  },
)

it.each(['cover', 'gravityDrop'])('%s shows one clip alone at its ends, also where it is clear', (id) => {
  // Black in the left quarter and clear elsewhere. The difference must be 0 in alpha too, so the
  // full clip on the other side may not show through the clear part.
  const portrait = testCanvas((context) => context.fillRect(0, 0, width / 4, height))
  for (const [progress, first, second] of [
    [0, portrait, incoming],
    [1, outgoing, portrait],
  ] as const) {
    const drawn = pipeline.render(id, first, second, progress, width, height, 'from-left', {})!
    expect(largestDifference(drawn, portrait)).toBe(0)
  }
})

it('uncovers the next clip with a wipe from every side', () => {
  const [black, white] = [testCanvas('#000'), testCanvas('#fff')]
  for (const progress of [0.25, 0.5, 0.75]) {
    // Looks a little behind and a little ahead of the front: at 0.25 these are 0.2 and 0.3 of the
    // way.
    const [swept, ahead] = [progress - 0.05, progress + 0.05]
    // `place` turns a distance from the side where the wipe starts into a place in the frame: 0.2
    // from the right is 0.8 across.
    for (const [direction, place] of [
      ['from-left', (at: number) => [at, 0.5]],
      ['from-right', (at: number) => [1 - at, 0.5]],
      ['from-top', (at: number) => [0.5, at]],
      ['from-bottom', (at: number) => [0.5, 1 - at]],
    ] as const) {
      const wiped = pipeline.render('wipe', black, white, progress, width, height, direction, {})!
      const [sweptRed, aheadRed] = [swept, ahead].map((at) => {
        const [x, y] = place(at)
        return pixelAt(wiped, Math.floor(x! * width), Math.floor(y! * height))[0]
      })
      expect([direction, sweptRed, aheadRed]).toEqual([direction, 255, 0])
    }
  }
})

it.each(['fade', 'clockWipe', 'iris'])('%s keeps the edge of the frame as bright as its middle', (id) => {
  const white = testCanvas('#fff')
  const canvas = testCanvas((context) =>
    transitionRegistry.getRenderer(id)!.renderCanvas!(context, white, white, 0.7),
  )
  for (const drawn of [pipeline.render(id, white, white, 0.7, width, height, undefined, {})!, canvas]) {
    // White into white should stay opaque, so a drop in alpha at the corner is a darkened edge.
    // The 13 levels allowed are about 5% of 255.
    expect(pixelAt(drawn, 0, 0)[3]).toBeGreaterThanOrEqual(pixelAt(drawn, width / 2, height / 2)[3] - 13)
  }
})

it('leaves the ground bare where an overshooting slide has passed', () => {
  // Progress above 1 carries the incoming clip past its place, which leaves the first columns
  // clear while a quarter of the way across is still covered.
  const slid = draw('slide', 1.1, 'from-left')
  expect(pixelAt(slid, 1)).toEqual([0, 0, 0, 0])
  expect(pixelAt(slid, width / 4)[3]).toBe(255)
})

it.each([
  ...[
    'dissolve',
    'additiveDissolve',
    'dipToColorDissolve',
    'nonAdditiveDissolve',
    'fade',
    'wipe',
    'slide',
    'flip',
  ],
  ...[
    'cover',
    'cardFlip',
    'blinds',
    'staggeredBlocks',
    'gridDissolve',
    'gravityDrop',
    'pageBurn',
    'zoomThrough',
  ],
])('draws %s on a canvas as on the GPU', (id) => {
  // One place in each half of the transition, one direction across and one down.
  for (const [progress, direction] of [
    [0.3, 'from-left'],
    [0.7, 'from-bottom'],
  ] as const) {
    const canvas = testCanvas((context) => {
      transitionRegistry.getRenderer(id)!.renderCanvas!(context, outgoing, incoming, progress, direction)
    })
    // A mean forgives edges that are smoothed differently: one value in 200 that is wholly off
    // adds only about 1.3.
    expect(meanDifference(canvas, draw(id, progress, direction))).toBeLessThan(2)
  }
})

it('mixes in linear light where the project does, with an HDR peak too', async () => {
  const black = testCanvas('#000')
  const white = testCanvas('#fff')
  const mixed = (linear: boolean) =>
    pixelAt(pipeline.render('dissolve', black, white, 0.5, width, height, undefined, {}, 'srgb', linear)!)
  expect(mixed(false)).toEqual([128, 128, 128, 255])
  // Half of the light is not half of the number: 0.5 in linear light is about 0.735 in sRGB, or
  // 188 of 255, against 128 when the numbers themselves are mixed.
  expect(mixed(true)).toEqual([188, 188, 188, 255])
  pipeline.setHdrPeak(4)
  // The look is prepared again after the change of peak, before anything is drawn with it.
  await pipeline.prepare(['dissolve'])
  expect(mixed(true)).toEqual([188, 188, 188, 255])
  // Back to the usual peak, as the tests below use the same pipeline.
  pipeline.setHdrPeak(1)
})

it('dips through a colour in the space of the frame', () => {
  const dip = (colorSpace: PredefinedColorSpace, linear: boolean) => {
    const values = { color: '#ff8000' }
    const id = 'dipToColorDissolve'
    return pixelAt(
      pipeline.render(id, outgoing, incoming, 0.5, width, height, undefined, values, colorSpace, linear)!,
    )
  }
  // Half way through, the colour stands alone, so #ff8000 must read as 255, 128, 0 in all four
  // cases, give or take 2.
  for (const pixel of [
    dip('srgb', false),
    dip('srgb', true),
    dip('display-p3', false),
    dip('display-p3', true),
  ]) {
    expect(pixel.every((value, channel) => Math.abs(value - [255, 128, 0, 255][channel]!) <= 2)).toBe(true)
  }
})

it('writes straight colour into textures, and one side alone with its weight', async () => {
  const [half, target] = [frameTexture(), frameTexture()]
  // Red at half alpha, premultiplied. Dissolving it with itself changes nothing, so the pixel read
  // back shows just the division by alpha: 0.5 / 0.5 gives 255.
  clearTexture(device, half, [0.5, 0, 0, 0.5])
  expect(
    pipeline.renderTexturesToTexture('dissolve', half, half, target, 0.25, width, height, undefined, {}),
  ).toBe(true)
  expect(await readPixel(target)).toEqual([255, 0, 0, 128])

  // At 0.25 the outgoing side weighs 0.75 and the incoming one 0.25, which makes 191 and 64 of
  // 255. With null for the side's texture the colour is plain white, so alpha carries the weight.
  for (const [side, weight] of [
    ['left', 191],
    ['right', 64],
  ] as const) {
    expect(
      pipeline.renderSideToTexture('dissolve', side, null, target, 0.25, width, height, undefined, {}),
    ).toBe(true)
    expect(await readPixel(target)).toEqual([255, 255, 255, weight])
  }
})

it('draws nothing that it does not know or that does not fit', () => {
  expect(pipeline.has('unknown')).toBe(false)
  expect(pipeline.render('unknown', outgoing, incoming, 0.5, width, height, undefined, {})).toBeNull()
  // A frame one pixel wide is refused.
  expect(pipeline.render('wipe', outgoing, incoming, 0.5, 1, height, undefined, {})).toBeNull()
  // The target is twice as wide as the frame that is asked for, which must be refused as well.
  const [small, large] = [frameTexture(), frameTexture(width * 2)]
  expect(
    pipeline.renderTexturesToTexture('wipe', small, small, large, 0.5, width, height, undefined, {}),
  ).toBe(false)
})

it('hands a project shader both sides, in linear projects too, and takes its refusal', () => {
  const frames: Parameters<ShaderTransition['draw']>[0][] = []
  let isAdmitted = true
  // Within this test it hides the helper of the same name. It paints even when it refuses, so a
  // null from `render` can only come from the returned false.
  const draw: ShaderTransition['draw'] = (frame) => {
    frames.push(frame)
    const encoder = device.createCommandEncoder()
    const clearValue = { r: 0, g: 1, b: 0, a: 1 }
    // A pass without draw calls is enough: the clear alone fills the output with green.
    encoder
      .beginRenderPass({
        colorAttachments: [{ view: frame.output, clearValue, loadOp: 'clear', storeOp: 'store' }],
      })
      .end()
    device.queue.submit([encoder.finish()])
    return isAdmitted
  }
  // The key has the form that `shaderTransitionKey('mine')` gives.
  shaderTransitions.set('shader-mine', { draw } as ShaderTransition)
  const render = () =>
    pipeline.render('shader-mine', outgoing, incoming, 0.4, width, height, undefined, { a: 1 }, 'srgb', true)
  expect(pixelAt(render()!)).toEqual([0, 255, 0, 255])
  expect(frames[0]).toMatchObject({ progress: 0.4, values: { a: 1 }, mode: 'preview' })
  isAdmitted = false
  expect(render()).toBeNull()
})

function draw(id: string, progress: number, direction?: string, linear = false): OffscreenCanvas {
  return pipeline.render(id, outgoing, incoming, progress, width, height, direction, {}, 'srgb', linear)!
}

/**
 * The slanted ramp and the box right of the middle make a shifted, mirrored or turned picture
 * differ from the right one.
 */
function paintPicture(context: OffscreenCanvasRenderingContext2D, first: string, second: string): void {
  const ramp = context.createLinearGradient(0, 0, width, height)
  ramp.addColorStop(0, first)
  ramp.addColorStop(1, second)
  context.fillStyle = ramp
  context.fillRect(0, 0, width, height)
  context.fillStyle = second
  context.fillRect(width / 2, height / 4, width / 4, height / 2)
}

/**
 * Goes through a 2D canvas, whatever the picture was drawn with, and gives four bytes a pixel, row
 * by row.
 */
function pixelsOf(picture: CanvasImageSource): Uint8ClampedArray {
  return testCanvas((context) => context.drawImage(picture, 0, 0))
    .getContext('2d')!
    .getImageData(0, 0, width, height).data
}

/**
 * A single wrong channel in a single pixel is enough to raise it; 0 means that all bytes are
 * equal.
 */
function largestDifference(first: CanvasImageSource, second: CanvasImageSource): number {
  const other = pixelsOf(second)
  return pixelsOf(first).reduce(
    (largest, value, index) => Math.max(largest, Math.abs(value - other[index]!)),
    0,
  )
}

/**
 * Averaged over every channel of every pixel, alpha among them.
 */
function meanDifference(first: CanvasImageSource, second: CanvasImageSource): number {
  const other = pixelsOf(second)
  const sum = pixelsOf(first).reduce((total, value, index) => total + Math.abs(value - other[index]!), 0)
  return sum / other.length
}

/**
 * The usages let a test clear it or draw into it, sample it as a side, and copy from it in
 * `readPixel`. Only the test of sizes that do not fit passes a width.
 */
function frameTexture(ownWidth = width): GPUTexture {
  return device.createTexture({
    size: [ownWidth, height],
    format: 'rgba8unorm',
    usage: GPUTextureUsage.RENDER_ATTACHMENT | GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.COPY_SRC,
  })
}

async function readPixel(texture: GPUTexture): Promise<Pixel> {
  // WebGPU wants the rows of such a copy to be a multiple of 256 bytes apart, so the buffer has
  // that size although one pixel takes four.
  const buffer = device.createBuffer({ size: 256, usage: GPUBufferUsage.COPY_DST | GPUBufferUsage.MAP_READ })
  const encoder = device.createCommandEncoder()
  encoder.copyTextureToBuffer({ texture }, { buffer, bytesPerRow: 256 }, [1, 1])
  device.queue.submit([encoder.finish()])
  // Resolves only once the GPU has finished the copy, which must be submitted before.
  await buffer.mapAsync(GPUMapMode.READ)
  return [...new Uint8Array(buffer.getMappedRange(), 0, 4)] as Pixel
}
