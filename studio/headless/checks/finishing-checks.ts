/*
 * Draws small pictures through the GPU passes of one Finisher and holds each result against a
 * reference worked out on the processor. Pictures go up as half-float textures, come back as
 * floats and are compared value by value, and the largest difference decides the check. Motion,
 * tones and bloom share two uploaded samples, while the occlusion and lens checks upload their
 * own. The checks run one after the other, and inputs are destroyed after the results drawn from
 * them were read.
 */
import { halfToFloat, lightToHalf } from '@/assets/half-float'
import { firstOf, lastOf } from '@/base/known-entries'
import { mapTuple } from '@/base/map-tuple'
import { createFrameTexture } from '@/gpu/frame-textures'
import { copyTexture, readTexels } from '@/gpu/shaders/texture-readback'
import { Finisher } from '@/scene3d/finishing/finisher'
import { blurAt } from '@/scene3d/finishing/lens-blur'
import {
  bloomReference,
  depthCoverageImage,
  type FloatImage,
  finishReference,
  lensReference,
  motionReference,
  occlusionReference,
} from '@/scene3d/finishing/reference'
import type { FinishingSettings, ToneMapping } from '@/scene3d/pass/records'
import type { CheckResult } from './gpu-checks'
import { watchedDevice } from './shader-checks'

/** px: at that distance things are as large as they are drawn. */
const ZOOM = 1000
/**
 * A row takes 33 * 8 = 264 bytes, which is no multiple of 256, so copying a texture to a buffer
 * needs padded rows.
 */
const SIZE = { width: 33, height: 24 }
const TONE_MAPPINGS: readonly ToneMapping[] = ['none', 'aces', 'agx', 'neutral']
/** Half floats hold a thousandth, and the passes write several times. */
const TOLERANCE = 0.005
/** The lens gathers light at 64 points. */
const LENS_TOLERANCE = 0.04
/**
 * Four channels of two bytes each.
 */
const HALF_FLOAT_PIXEL_BYTES = 8
/**
 * The sign bit of a half float.
 */
const NEGATIVE_HALF = 0x8000
/**
 * Everything is off here, so that each check turns on just what it measures.
 */
const PLAIN: FinishingSettings = {
  dof: null,
  ambientOcclusion: null,
  bloom: null,
  toneMapping: 'none',
  exposure: 0,
  antialiasing: 'off',
  defaultLighting: 'none',
  glowBlending: 'linear',
}

/** Whether the GPU finishes 3D scenes as the same rules do on the processor. */
export async function finishingChecks(): Promise<CheckResult[]> {
  const { device } = await watchedDevice()
  const finisher = new Finisher(device)
  // The second sample has its spot 5 px further right, which gives the motion check something to
  // average.
  const samples = [0, 5].map(testImage)
  const textures = samples.map((sample) => uploadHalfFloatImage(device, sample))
  const [picture, texture] = [firstOf(samples), firstOf(textures)]
  try {
    // The samples go in by ascending index, and what the last call returns stands for all of them.
    const sum = lastOf(textures.map((sample, at) => finisher.accumulate(sample, at, textures.length)))
    const checks = [compare('motion', await readHalfFloatTexture(device, sum), motionReference(samples))]
    for (const toneMapping of TONE_MAPPINGS) {
      const settings = { ...PLAIN, toneMapping, exposure: 0.5 }
      const { color } = finisher.finish(texture, settings)
      // The reference gets no glow, because bloom is off in these settings.
      const expected = mapImage(picture, (pixel) => finishReference(pixel, [0, 0, 0], settings).color)
      checks.push(compare(`tones ${toneMapping}`, await readHalfFloatTexture(device, color), expected))
    }
    const bloom = { intensity: 0.8, threshold: 0.7, radius: 0.6 }
    // The halo doesn't depend on how the glow is blended, so one serves both runs.
    const halo = bloomReference(picture, bloom)
    for (const glowBlending of ['linear', 'srgb'] as const) {
      const settings = { ...PLAIN, bloom, glowBlending }
      const { glow } = finisher.finish(texture, settings)
      // The offset counts floats, not pixels, so it finds the same pixel in the halo; the three
      // values are its red, green and blue.
      const expected = mapImage(
        picture,
        (pixel, at) => finishReference(pixel, [...halo.data.subarray(at, at + 3)], settings).glow,
      )
      checks.push(compare(`bloom ${glowBlending}`, await readHalfFloatTexture(device, glow!), expected))
    }
    return [...checks, await occlusionGpuCheck(device, finisher), ...(await lensChecks(device, finisher))]
  } finally {
    for (const held of textures) held.destroy()
  }
}

/** The walls of a funnel shade each other, the more the deeper. */
async function occlusionGpuCheck(device: GPUDevice, finisher: Finisher): Promise<CheckResult> {
  const centre = { x: SIZE.width / 2, y: SIZE.height / 2 }
  const settings = { intensity: 1, radius: 24, zoom: 1000, focusDistance: 1000, centre }
  const flat = testImage(0)
  const color = mapImage(flat, () => [0.6, 0.5, 0.4, 1])
  // The first channel is the magnification, 1000 / depth. Depth falls by 0.8 for each px away from
  // the centre: 10 px out it is 992, so the channel holds about 1.008, and the middle is the
  // deepest. The next two channels form a vector of length 0.4 that points away from the centre,
  // with y turned round.
  const walls = mapImage(flat, (_, at) => {
    const pixel = at / 4
    const [x, y] = [(pixel % SIZE.width) + 0.5 - centre.x, Math.floor(pixel / SIZE.width) + 0.5 - centre.y]
    // Keeps the divisions below from 0 / 0 at the exact centre. At 33 x 24 the nearest pixel
    // centre is still 0.5 px away.
    const away = Math.max(Math.hypot(x, y), 0.001)
    return [1000 / (1000 - 0.8 * away), (0.4 * x) / away, (-0.4 * y) / away, 0]
  })
  const [picture, aux] = mapTuple([color, walls], (image) => uploadHalfFloatImage(device, image))
  try {
    const shaded = await readHalfFloatTexture(device, finisher.occlude(picture, aux, settings))
    // Depths are compared with each other, so the reference needs them as half floats hold them.
    const stored = await readHalfFloatTexture(device, aux)
    return compare('occlusion', shaded, occlusionReference(color, stored, settings))
  } finally {
    picture.destroy()
    aux.destroy()
  }
}

/** A lit wall behind the plane in focus, and before it a pane that moves while the shutter is open. */
async function lensChecks(device: GPUDevice, finisher: Finisher): Promise<CheckResult[]> {
  // Fringe and highlights are neutral because the reference is given nothing but a picture and its
  // blur.
  const dof = {
    zoom: ZOOM,
    focusDistance: ZOOM,
    aperture: 12,
    blurLevel: 100,
    fringe: 0,
    highlightGain: 0,
    highlightThreshold: 100,
    highlightSaturation: 0,
    iris: { shape: 'round', rotation: 0, roundness: 0, aspectRatio: 1 },
  }
  // The wall fills the picture at twice the focus distance; the pane stands at two thirds of it,
  // so both are out of focus, on opposite sides.
  const wall = { left: 0, top: 0, right: SIZE.width, bottom: SIZE.height, depth: 2 * ZOOM }
  const pane = { left: 8, top: 6, right: 20, bottom: 18, depth: ZOOM / 1.5, coverage: 0.8 }
  // The order matters: the far slice is drawn first and the near one is laid over it.
  const slices = [
    { side: 'far', rectangle: wall, light: testImage(0) },
    {
      side: 'near',
      rectangle: { ...pane, sweep: { speed: 4, times: [0, 1] } },
      light: mapImage(testImage(0), () => [0.1, 0.6, 0.9, 1]),
    },
  ] as const
  const checks: CheckResult[] = []
  // Starts fully clear, so the first slice is expected just as the lens leaves it.
  let expected = mapImage(testImage(0), () => [0, 0, 0, 0])
  for (const { side, rectangle, light } of slices) {
    const surfaces = depthCoverageImage([rectangle], SIZE, ZOOM)
    // Scales all four channels, alpha included, so the colour stays multiplied by its alpha.
    const picture = mapImage(light, (pixel, at) => pixel.map((value) => value * surfaces.data[at + 3]!))
    // The pass takes the uncovered share in the fourth channel, so a fully covered pixel has 0
    // there.
    const depth = mapImage(surfaces, ([magnified = 0, , , covered = 0]) => [magnified, 0, 0, 1 - covered])
    // The rectangle has a single depth, so the least and the most blur of its slab are the same.
    const blur = blurAt(dof, rectangle.depth)
    const slab = { nearest: 0, farthest: 0, side, blur: { least: blur, most: blur } }
    const [color, aux] = mapTuple([picture, depth], (image) => uploadHalfFloatImage(device, image))
    const drawn = finisher.layThroughLens(color, aux, dof, slab, side === 'far')
    const behind = expected.data
    // Lays the blurred slice over what is behind it. Colours are already multiplied by alpha, so
    // the slice is added whole: at alpha 0.8 a fifth of the wall shows through.
    expected = mapImage(lensReference(picture, blur), (pixel, at) =>
      pixel.map((value, channel) => value + behind[at + channel]! * (1 - pixel[3]!)),
    )
    checks.push(
      compare(`depth of field ${side}`, await readHalfFloatTexture(device, drawn), expected, LENS_TOLERANCE),
    )
    color.destroy()
    aux.destroy()
  }
  return checks
}

/** A bright spot on slopes of colour, at half the opacity towards the bottom. */
function testImage(shift: number): FloatImage {
  // Colours are multiplied by alpha. Without a shift, the pixel at x 10, y 9 is in the spot and
  // gets red 10 / 33 + 2 = 2.30, green 2.375, blue 1.2 and alpha 1. Values above 1 give the tone
  // curves and the bloom threshold something to act on. Rows 12 to 23 have alpha 0.5.
  const { width, height } = SIZE
  const data = new Float32Array(width * height * 4)
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [at % width, Math.floor(at / width)]
    const spot = Math.hypot(x - 10 - shift, y - 9) < 3 ? 2 : 0
    const alpha = y < height / 2 ? 1 : 0.5
    const light = [x / width + spot, y / height + spot, 0.2 + spot / 2]
    data.set([...light.map((value) => value * alpha), alpha], at * 4)
  }
  return { width, height, data }
}

/**
 * Up to an expected value of 1 the difference is absolute, above it relative: being off by 0.01
 * passes at 2.3 (0.0043) but fails at 0.4. A NaN in the drawing stays the largest value to the end
 * and fails the check.
 */
function compare(stage: string, drawn: FloatImage, expected: FloatImage, tolerance = TOLERANCE): CheckResult {
  const largest = drawn.data.reduce((most, value, at) => {
    const difference = Math.abs(value - expected.data[at]!) / Math.max(1, expected.data[at]!)
    return Math.max(most, difference)
  }, 0)
  const detail = `largest difference ${largest.toFixed(5)}`
  return { name: `finishing: ${stage}`, ok: largest <= tolerance, detail }
}

/**
 * Hands over a copy of each pixel and the offset of its first float, so callers add 3 for alpha or
 * divide by 4 for the pixel number. The source image stays as it is.
 */
function mapImage(image: FloatImage, change: (pixel: number[], at: number) => number[]): FloatImage {
  const data = new Float32Array(image.data.length)
  for (let at = 0; at < data.length; at += 4) data.set(change([...image.data.subarray(at, at + 4)], at), at)
  return { ...image, data }
}

/**
 * The caller owns the texture and has to destroy it.
 */
function uploadHalfFloatImage(device: GPUDevice, { width, height, data }: FloatImage): GPUTexture {
  const texture = createFrameTexture(device, 'finishing-check-input', { width, height }, 'rgba16float')
  // The magnitude is converted by itself and the sign bit added afterwards. The mapping runs
  // before values are stored as 16-bit integers, which would otherwise cut off their fractions.
  const halves = Uint16Array.from(data, (value) =>
    value < 0 ? NEGATIVE_HALF | lightToHalf(-value) : lightToHalf(value),
  )
  // Writing through the queue needs no padded rows, unlike a copy to a buffer.
  const layout = { bytesPerRow: width * HALF_FLOAT_PIXEL_BYTES }
  device.queue.writeTexture({ texture }, halves, layout, [width, height])
  return texture
}

/**
 * The copy is submitted before it is read, and its buffer is released once the texels have
 * arrived.
 */
async function readHalfFloatTexture(device: GPUDevice, texture: GPUTexture): Promise<FloatImage> {
  const encoder = device.createCommandEncoder({ label: 'finishing-check' })
  const copy = copyTexture(device, encoder, texture, HALF_FLOAT_PIXEL_BYTES)
  device.queue.submit([encoder.finish()])
  const texels = await readTexels(copy)
  copy.buffer.destroy()
  // Reads the underlying buffer from its start, so the texels must fill it exactly, without row
  // padding.
  const data = Float32Array.from(new Uint16Array(texels.buffer as ArrayBuffer), halfToFloat)
  return { width: texture.width, height: texture.height, data }
}
