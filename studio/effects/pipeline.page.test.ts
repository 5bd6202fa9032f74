/*
 * Runs real effects on a real GPU device and judges them by the pixels that come out. The chain
 * tests build an EffectChain by hand to try it in three texture formats, while the rest go through
 * one EffectsPipeline from canvas to canvas. The device and the pipeline are made once and shared,
 * so whatever a test changes on them is undone after it.
 */
import { afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { getGpuEffect, registerGpuEffects } from '@/document/core/effect-registry'
import type { EffectValues } from '@/document/records'
import { pixelAt, TEST_SIZE, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { effectEntry, registerBuiltInEffects } from './catalogue'
import { BindGroups } from './chain/bind-groups'
import { type ChainFormat, ChainTextures } from './chain/chain-textures'
import { EffectChain } from './chain/effect-chain'
import { TexturePasses } from './chain/texture-passes'
import { invert } from './color/saturation'
import { EffectsPipeline } from './pipeline'
import type { EffectChainEntry } from './records'

let device: GPUDevice
let pipeline: EffectsPipeline

// The built-in effects have to be registered first, as the tests look them up by type and copy
// their definitions.
beforeAll(async () => {
  registerBuiltInEffects()
  device = await testDevice()
  pipeline = (await EffectsPipeline.create())!
})

// Spies sit on the shared device and linear light on the shared pipeline, so either would leak
// into later tests.
afterEach(() => {
  vi.restoreAllMocks()
  pipeline.setLinearLight(false)
})

describe.each<ChainFormat>(['rgba8unorm', 'rgba16float', 'rgba32float'])('a chain in %s', (format) => {
  async function runOver(color: number[], effects: EffectChainEntry[]): Promise<number[]> {
    const bindGroups = new BindGroups(device)
    const passes = new TexturePasses(device, bindGroups)
    const textures = new ChainTextures(device, 16, 16, format)
    // The chain gets a holder, and the code after it reads encoder.current again, so that the
    // copies go into whichever encoder is current by then.
    const encoder = { current: device.createCommandEncoder() }
    const attachment = { loadOp: 'clear', storeOp: 'store', clearValue: color } as const
    const { view } = textures.first
    encoder.current.beginRenderPass({ colorAttachments: [{ view, ...attachment }] }).end()
    const chain = new EffectChain(device, bindGroups, passes)
    const result = chain.run(encoder, textures, effects, {
      colorSpace: 'srgb',
      linearLight: true,
      shaderMode: 'preview',
      hdrPeak: 8,
    })
    // Drawing into 32-bit floats lets one readback serve all three formats; a plain texture copy
    // could not convert them. One such texel is 4 floats of 4 bytes, the 16 bytes of the buffer.
    const floats = new ChainTextures(device, 16, 16, 'rgba32float').first.texture
    passes.encode(encoder.current, 'copy', result.texture, floats)
    const buffer = device.createBuffer({ size: 16, usage: GPUBufferUsage.COPY_DST | GPUBufferUsage.MAP_READ })
    encoder.current.copyTextureToBuffer({ texture: floats, origin: [8, 8] }, { buffer }, [1, 1])
    device.queue.submit([encoder.current.finish()])
    await buffer.mapAsync(GPUMapMode.READ)
    chain.destroy()
    return [...new Float32Array(buffer.getMappedRange())]
  }

  it('runs several effects, the first without uniforms, and closes', async () => {
    const [red, green, blue, alpha] = await runOver(
      [0.5, 0.25, 0, 1],
      [
        effectEntry('gpu-curves'),
        effectEntry('gpu-exposure', { exposure: -1 }),
        effectEntry('gpu-gaussian-blur'),
        effectEntry('gpu-grayscale'),
      ],
    )
    // Exposure -1 halves the light, 0.5 to 0.25 and 0.25 to 0.125, and blurring an even colour
    // changes nothing. Grayscale then gives 0.07475 + 0.073375, about 0.148.
    expect(red).toBeCloseTo(0.299 * 0.25 + 0.587 * 0.125, 2)
    expect([green, blue, alpha]).toEqual([red, red, 1])
  })

  it('keeps light above display white where it can hold it', async () => {
    const effects = [effectEntry('gpu-contrast'), effectEntry('gpu-box-blur'), effectEntry('gpu-saturation')]
    const [red] = await runOver([1.8, 0.5, 0.5, 1], effects)
    // An 8-bit format already cuts 1.8 to 1 when the texture is cleared.
    expect(red).toBeCloseTo(format === 'rgba8unorm' ? 1 : 1.8, 1)
  })
})

it('blurs an edge of a picture without a dark fringe', () => {
  const source = testCanvas((context) => {
    context.fillStyle = 'rgb(255 128 0)'
    context.fillRect(0, 0, TEST_SIZE.width / 2, TEST_SIZE.height)
  })
  for (const linear of [false, true]) {
    pipeline.setLinearLight(linear)
    for (const [type, params] of BLURS_OVER_EDGE) {
      const blurred = pipeline.applyEffectsToCanvas(source, [effectEntry(type, params)])!
      // This column is the first transparent one beside the orange half, where a blur leaves
      // partial alpha.
      const [red, green, blue, alpha] = pixelAt(blurred, TEST_SIZE.width / 2, 18)
      expect(alpha, type).toBeGreaterThan(60)
      expect(alpha, type).toBeLessThan(200)
      // Averaging straight colour with transparent black would pull red towards 128. The tolerance
      // leaves room for rounding, as canvases hold premultiplied colour.
      expect([red, green, blue].map((value, index) => Math.abs(value - [255, 128, 0][index]!) < 4)).toEqual([
        true,
        true,
        true,
      ])
    }
  }
})

it('blurs as far however finely it samples', () => {
  const source = testCanvas((context) => context.fillRect(0, 0, TEST_SIZE.width / 2, TEST_SIZE.height))
  for (const radius of [3, 10, 20]) {
    // The column read moves out with the radius: 33, 35 and 38 for radii 3, 10 and 20.
    const alphas = [2, 5, 16, 64].map((samples) => {
      const effect = effectEntry('gpu-gaussian-blur', { radius, samples })
      return pixelAt(pipeline.applyEffectsToCanvas(source, [effect])!, 32 + Math.floor(radius / 3), 18)[3]
    })
    expect(Math.min(...alphas)).toBeGreaterThan(20)
    expect(Math.max(...alphas) - Math.min(...alphas)).toBeLessThan(12)
  }
})

/**
 * Declared below its test, which works because the test body runs only after the module has been
 * evaluated.
 */
const BLURS_OVER_EDGE: [string, EffectValues][] = [
  ['gpu-gaussian-blur', { radius: 4 }],
  ['gpu-gaussian-blur', { radius: 12 }],
  ['gpu-box-blur', { radius: 8 }],
  ['gpu-directional-blur', { length: 12 }],
  ['gpu-motion-blur', { amount: 0.2 }],
]

it('makes nothing new on the GPU once the layers of a frame repeat', () => {
  const wide = testCanvas('#336699')
  const small = new OffscreenCanvas(20, 20)
  small.getContext('2d')!.fillRect(0, 0, 20, 20)
  // The radius changes with each frame, so new uniform values must fit into what the first frame
  // made.
  const drawFrame = (index: number) => {
    pipeline.applyEffectsToCanvas(wide, [
      { ...effectEntry('gpu-gaussian-blur', { radius: 8 + index }), id: 'a' },
      { ...effectEntry('gpu-curves', { masterShadowY: 0.4 }), id: 'b' },
    ])
    pipeline.applyEffectsToCanvas(small, [{ ...effectEntry('gpu-curves', { redShadowY: 0.1 }), id: 'c' }])
  }
  drawFrame(0)
  // The spies start after the first frame, which may create things, and still call the real
  // methods.
  const made = (['createTexture', 'createBuffer', 'createBindGroup', 'createRenderPipeline'] as const).map(
    (method) => vi.spyOn(device, method),
  )
  drawFrame(1)
  drawFrame(2)
  expect(made.map((spy) => spy.mock.calls.length)).toEqual([0, 0, 0, 0])
})

it('skips unknown effects and those that the GPU refuses from the first picture on, and runs the rest', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  registerGpuEffects([
    { ...invert, id: 'gpu-broken', shader: 'not a shader' },
    { ...getGpuEffect('gpu-pixel-sort-hq')!, id: 'gpu-broken-compute', shader: 'not a shader' },
  ])
  const types = ['gpu-invert', 'gpu-broken', 'gpu-broken-compute', 'gpu-no-such-effect']
  const effects = types.map((type) => effectEntry(type))
  // Without this wait, a refused effect could still blank the first picture.
  await pipeline.prepare(effects)
  // One working invert turns black into opaque white; a blanked picture would not be.
  expect(pixelAt(pipeline.applyEffectsToCanvas(testCanvas('#000000'), effects)!)).toEqual([
    255, 255, 255, 255,
  ])
})

it('refuses pictures that it cannot hold', () => {
  const invertAll = [effectEntry('gpu-invert')]
  expect(pipeline.applyEffectsToCanvas(new OffscreenCanvas(1, 8), invertAll)).toBeNull()
  // Relies on a device limit below 9000, such as the WebGPU default of 8192.
  expect(pipeline.applyEffectsToCanvas(new OffscreenCanvas(9000, 2), invertAll)).toBeNull()
  expect(pipeline.applyEffectsToCanvas(testCanvas('#fff'), [])).toBeNull()
})
