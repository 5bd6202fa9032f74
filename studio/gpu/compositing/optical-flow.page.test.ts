/*
 * Compares the engine's interpolated and blurred pictures with references drawn straight onto
 * canvases. A fixed seed places the same blobs whatever the shift, so the true picture at a given
 * point of the movement can be drawn and measured against. The limits are mostly relative: the
 * engine must beat a plain cross-fade or the unblurred picture by a clear factor.
 */
import { beforeAll, expect, it } from 'vitest'
import { seededRandom } from '@/base/seeded-random'
import { testDevice } from '../pixels-fixture'
import { OpticalFlowEngine } from './optical-flow'

const WIDTH = 160
const HEIGHT = 90
let engine: OpticalFlowEngine

beforeAll(async () => {
  engine = new OpticalFlowEngine(await testDevice())
})

/** The same soft blobs, moved to the right. */
function blobs(shift: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(WIDTH, HEIGHT)
  const context = canvas.getContext('2d')!
  context.fillStyle = '#404040'
  context.fillRect(0, 0, WIDTH, HEIGHT)
  const random = seededRandom(7)
  for (let index = 0; index < 60; index++) {
    // Before the shift x runs from -20 to 180, so blobs beyond the left edge move in as the shift
    // grows.
    const x = random() * (WIDTH + 40) - 20 + shift
    const y = random() * HEIGHT
    const gradient = context.createRadialGradient(x, y, 0, x, y, 14)
    const gray = Math.round(random() * 255)
    gradient.addColorStop(0, `rgb(${gray} ${gray} ${gray})`)
    gradient.addColorStop(1, `rgb(${gray} ${gray} ${gray} / 0)`)
    context.fillStyle = gradient
    context.fillRect(x - 14, y - 14, 28, 28)
  }
  return canvas
}

/** The mean difference of the reds, away from the borders. */
function difference(first: OffscreenCanvas, second: OffscreenCanvas): number {
  const pixels = [first, second].map((picture) => {
    const context = new OffscreenCanvas(WIDTH, HEIGHT).getContext('2d')!
    context.drawImage(picture, 0, 0)
    return context.getImageData(20, 10, WIDTH - 40, HEIGHT - 20).data
  })
  let sum = 0
  for (let index = 0; index < pixels[0]!.length; index += 4)
    sum += Math.abs(pixels[0]![index]! - pixels[1]![index]!)
  return sum / (pixels[0]!.length / 4)
}

it('draws the picture in between, with and without a remembered motion', () => {
  const [start, end] = [blobs(0), blobs(12)]
  const plainMix = new OffscreenCanvas(WIDTH, HEIGHT)
  const context = plainMix.getContext('2d')!
  context.drawImage(start, 0, 0)
  context.globalAlpha = 0.5
  context.drawImage(end, 0, 0)
  // The yardstick is a cross-fade, which shows a blob twice, 6 pixels to either side of its true
  // place.
  const missed = difference(plainMix, blobs(6))
  expect(difference(engine.interpolate(start, end, { weight: 0.5 })!, blobs(6))).toBeLessThan(missed / 5)
  for (const weight of [0.25, 0.75]) {
    // Both weights share a key, so the second round draws from the remembered motion; 0.25 of 12
    // pixels is a shift of 3, 0.75 is 9.
    const between = engine.interpolate(start, end, { weight, key: 'film:0:1' })!
    expect(difference(between, blobs(12 * weight))).toBeLessThan(missed / 5)
  }
  expect(difference(engine.interpolate(start, end, { weight: 0 })!, start)).toBeLessThan(0.5)
  expect(engine.interpolate(start, new OffscreenCanvas(8, 8), { weight: 0.5 })).toBeNull()
})

it('blurs along the motion only', () => {
  const start = blobs(0)
  const still = engine.motionBlur(start, start, { shutterAngle: 360, samples: 8 })!
  expect(difference(still, start)).toBeLessThan(1)
  const trail = new OffscreenCanvas(WIDTH, HEIGHT)
  const context = trail.getContext('2d')!
  for (let index = 0; index < 12; index++) {
    // These alphas make a running mean: the third picture at 1/3 leaves 2/3 for the two before it,
    // so all twelve weigh the same.
    context.globalAlpha = 1 / (index + 1)
    context.drawImage(blobs(index - 5.5), 0, 0)
  }
  const blurred = engine.motionBlur(start, blobs(12), { shutterAngle: 360, samples: 12 })!
  expect(difference(blurred, trail)).toBeLessThan(difference(start, trail) / 4)
})
