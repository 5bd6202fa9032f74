/*
 * Draws small test pictures through the finisher's GPU passes, reads the results back and compares
 * them with what the reference functions work out for the same pictures. The stages share one
 * device and one finisher and run in turn: motion, tone mappings, bloom, occlusion. Pictures are
 * kept as plain floats, packed into half-float textures for the GPU and unpacked again for the
 * comparison. A stage that differs too much gives a result that is not ok, while an error on the
 * way rejects the whole check.
 */
import { halfToFloat, lightToHalf } from '@/assets/half-float'
import { createFrameTexture } from '@/gpu/frame-textures'
import { copyTexture, readTexels } from '@/gpu/shaders/texture-readback'
import { Finisher } from '@/scene3d/finishing/finisher'
import {
  bloomReference,
  type FloatImage,
  finishReference,
  motionReference,
  occlusionReference,
} from '@/scene3d/finishing/reference'
import type { FinishingSettings, ToneMapping } from '@/scene3d/pass/records'
import type { CheckResult } from './gpu-checks'
import { watchedDevice } from './shader-checks'

/**
 * A row takes 33 × 8 = 264 bytes, just over the 256 to which WebGPU aligns the rows of a texture
 * copied into a buffer, so padded rows are part of what is tried here.
 */
const SIZE = { width: 33, height: 24 }
const TONE_MAPPINGS: readonly ToneMapping[] = ['none', 'aces', 'agx', 'neutral']
/** Half floats hold a thousandth, and the passes write several times. */
const TOLERANCE = 0.005
const HALF_FLOAT_PIXEL_BYTES = 8
/**
 * With everything off, a stage turns on just the settings it is about.
 */
const PLAIN: FinishingSettings = {
  ...{ dof: null, ambientOcclusion: null, bloom: null, toneMapping: 'none', exposure: 0 },
  ...{ antialiasing: 'off', defaultLighting: 'none', glowBlending: 'linear' },
}

/** Whether the GPU finishes 3D scenes as the same rules do on the processor. */
export async function finishingChecks(): Promise<CheckResult[]> {
  const { device } = await watchedDevice()
  const finisher = new Finisher(device)
  const samples = [0, 5].map(testImage)
  const textures = samples.map((sample) => uploadHalfFloatImage(device, sample))
  const [picture, texture] = [samples[0]!, textures[0]!]
  try {
    // The samples go in by rising index, and the texture returned for the last one is taken as the
    // finished sum.
    const sum = textures.map((sample, at) => finisher.accumulate(sample, at, textures.length)).at(-1)!
    const checks = [compare('motion', await readHalfFloatTexture(device, sum), motionReference(samples))]
    for (const toneMapping of TONE_MAPPINGS) {
      const settings = { ...PLAIN, toneMapping, exposure: 0.5 }
      const { color } = finisher.finish(texture, settings)
      const expected = mapImage(picture, (pixel) => finishReference(pixel, [0, 0, 0], settings).color)
      checks.push(compare(`tones ${toneMapping}`, await readHalfFloatTexture(device, color), expected))
    }
    const bloom = { intensity: 0.8, threshold: 0.7, radius: 0.6 }
    const { glow } = finisher.finish(texture, { ...PLAIN, bloom })
    const halo = bloomReference(picture, bloom)
    // The halo is worked out beforehand and handed in, so finishReference gets PLAIN and not the
    // bloom settings. The index counts floats, not pixels: at to at + 2 are the red, green and
    // blue of one pixel.
    const expected = mapImage(
      picture,
      (pixel, at) => finishReference(pixel, [...halo.data.subarray(at, at + 3)], PLAIN).glow,
    )
    checks.push(compare('bloom', await readHalfFloatTexture(device, glow!), expected))
    return [...checks, await occlusionCheck(device, finisher)]
  } finally {
    for (const held of textures) held.destroy()
  }
}

/** Looks into a funnel, whose walls shade each other. */
async function occlusionCheck(device: GPUDevice, finisher: Finisher): Promise<CheckResult> {
  const centre = { x: SIZE.width / 2, y: SIZE.height / 2 }
  const settings = { intensity: 1, radius: 24, zoom: 1000, focusDistance: 1000, centre }
  const blank = { ...SIZE, data: new Float32Array(SIZE.width * SIZE.height * 4) }
  const color = mapImage(blank, () => [0.6, 0.5, 0.4, 1])
  const aux = mapImage(blank, (_, at) => {
    const x = ((at / 4) % SIZE.width) + 0.5 - centre.x
    const y = Math.floor(at / 4 / SIZE.width) + 0.5 - centre.y
    const away = Math.max(Math.hypot(x, y), 0.001)
    // The top left texel lies at x = -16, y = -11.5 from the centre, so away is about 19.7 and the
    // first value 1000 / 984.2, about 1.016. The values then go through half floats and back, so
    // that the reference starts from what the GPU gets.
    const texel = [1000 / (1000 - 0.8 * away), (0.4 * x) / away, (-0.4 * y) / away, 1]
    return texel.map((value) => halfToFloat(toHalf(value)))
  })
  const inputs = [color, aux].map((image) => uploadHalfFloatImage(device, image))
  try {
    const drawn = await readHalfFloatTexture(device, finisher.occlude(inputs[0]!, inputs[1]!, settings))
    return compare('occlusion', drawn, occlusionReference(color, aux, settings))
  } finally {
    for (const input of inputs) input.destroy()
  }
}

/** A bright spot on slopes of colour, at half the opacity towards the bottom. */
function testImage(shift: number): FloatImage {
  const { width, height } = SIZE
  const data = new Float32Array(width * height * 4)
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    const spot = Math.hypot(x - 10 - shift, y - 9) < 3 ? 2 : 0
    const alpha = y < height / 2 ? 1 : 0.5
    const light = [x / width + spot, y / height + spot, 0.2 + spot / 2]
    // Colour is stored multiplied by its alpha. From row 12 on alpha is 0.5, so a blue of 0.2 is
    // written as 0.1.
    data.set([...light.map((value) => value * alpha), alpha], at * 4)
  }
  return { width, height, data }
}

function compare(stage: string, drawn: FloatImage, expected: FloatImage): CheckResult {
  const largest = drawn.data.reduce((most, value, at) => {
    // Up to 1 the plain difference counts, above it the share of the expected value: 2.008 instead
    // of 2 gives 0.004 and passes. A NaN stays in the maximum and fails the check, as it is not <=
    // TOLERANCE.
    const difference = Math.abs(value - expected.data[at]!) / Math.max(1, expected.data[at]!)
    return Math.max(most, difference)
  }, 0)
  const detail = `largest difference ${largest.toFixed(5)}`
  return { name: `finishing: ${stage}`, ok: largest <= TOLERANCE, detail }
}

function mapImage(image: FloatImage, change: (pixel: number[], at: number) => number[]): FloatImage {
  const data = new Float32Array(image.data.length)
  for (let at = 0; at < data.length; at += 4) data.set(change([...image.data.subarray(at, at + 4)], at), at)
  return { ...image, data }
}

function toHalf(value: number): number {
  // The top bit of a half float is its sign; it is set here so that lightToHalf gets the bare
  // magnitude.
  return value < 0 ? 0x8000 | lightToHalf(-value) : lightToHalf(value)
}

function uploadHalfFloatImage(device: GPUDevice, { width, height, data }: FloatImage): GPUTexture {
  const texture = createFrameTexture(device, 'finishing-check-input', { width, height }, 'rgba16float')
  const halves = Uint16Array.from(data, toHalf)
  const layout = { bytesPerRow: width * HALF_FLOAT_PIXEL_BYTES }
  device.queue.writeTexture({ texture }, halves, layout, [width, height])
  return texture
}

async function readHalfFloatTexture(device: GPUDevice, texture: GPUTexture): Promise<FloatImage> {
  const encoder = device.createCommandEncoder({ label: 'finishing-check' })
  const copy = copyTexture(device, encoder, texture, HALF_FLOAT_PIXEL_BYTES)
  device.queue.submit([encoder.finish()])
  const texels = await readTexels(copy)
  copy.buffer.destroy()
  // Reads the whole underlying buffer, so the texels have to fill it without offset or row
  // padding.
  const data = Float32Array.from(new Uint16Array(texels.buffer as ArrayBuffer), halfToFloat)
  return { width: texture.width, height: texture.height, data }
}
