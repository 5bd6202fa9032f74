/*
 * Runs the median and denoise effects on a device and checks single pixels against the same
 * filters written out plainly in TypeScript. All cases share one noise picture, whose unfiltered
 * pixels `source` holds. The effects must be registered and the pipeline created before `filtered`
 * is called, which `beforeAll` sees to.
 */
import { beforeAll, expect, it } from 'vitest'
import { clamp } from '@/base/clamp'
import { readPixels, TEST_SIZE, testCanvas, testDevice } from '@/gpu/pixels-fixture'
import { effectEntry, registerBuiltInEffects } from '../catalogue'
import { EffectsPipeline } from '../pipeline'

const { width, height } = TEST_SIZE
/**
 * Three of these lie on the border of the frame, where a window reaches outside and edge pixels
 * must repeat.
 */
const PLACES = [
  [0, 0],
  [width - 1, 3],
  [21, 16],
  [40, height - 1],
] as const

const noise = testCanvas((context) => {
  const picture = context.createImageData(width, height)
  picture.data.forEach((_, at) => {
    // Noise that is the same on each run. Every fourth byte is an alpha of 255, so premultiplied
    // and plain colours agree and the checks below can leave alpha out.
    picture.data[at] = at % 4 === 3 ? 255 : (at * 7919) % 251
  })
  context.putImageData(picture, 0, 0)
})
let pipeline: EffectsPipeline

beforeAll(async () => {
  registerBuiltInEffects()
  await testDevice()
  pipeline = (await EffectsPipeline.create())!
})

function filtered(id: string, params: Record<string, number>) {
  return readPixels(pipeline.applyEffectsToCanvas(noise, [effectEntry(id, params)])!)
}

/** The offsets of a square window. */
function windowOf(radius: number): [x: number, y: number][] {
  const along = Array.from({ length: 2 * radius + 1 }, (_, at) => at - radius)
  return along.flatMap((y) => along.map((x): [number, number] => [x, y]))
}

const source = readPixels(noise)
/** The edge of the frame carries on. */
const colorAt = (x: number, y: number) => source(clamp(x, 0, width - 1), clamp(y, 0, height - 1))

// Radii 1 and 2 go through the sorting code of the shader, 3 and 6 through its search.
it.each([1, 2, 3, 6])('takes the median of each channel within %d pixels', (radius) => {
  const pixel = filtered('gpu-median', { radius })
  for (const [x, y] of PLACES) {
    const around = windowOf(radius).map(([right, down]) => colorAt(x + right, y + down))
    const medians = [0, 1, 2].map((channel) => {
      const values = around.map((color) => color[channel]!).sort((one, other) => one - other)
      // A window holds an odd number of pixels, so there is one middle value: index 4 of 9 at
      // radius 1.
      return values[(values.length - 1) / 2]
    })
    expect([...pixel(x, y)].slice(0, 3)).toEqual(medians)
  }
})

it.each([1, 4])(
  'weighs neighbours within %d pixels by how much their surroundings look alike',
  (searchRadius) => {
    const pixel = filtered('gpu-denoise', { strength: 100, searchRadius })
    for (const [x, y] of PLACES) {
      const sums = [0, 0, 0]
      let weights = 0
      for (const [right, down] of windowOf(searchRadius)) {
        // Sums the squared differences between the 3 by 3 pixels around the neighbour and those
        // around the pixel itself.
        const distance = windowOf(1).reduce((sum, [across, along]) => {
          const color = colorAt(x + right + across, y + down + along)
          const own = colorAt(x + across, y + along)
          return sum + [0, 1, 2].reduce((part, at) => part + ((color[at]! - own[at]!) / 255) ** 2, 0)
        }, 0)
        // The 0.25 is what a strength of 100 comes to in the shader.
        const weight = Math.exp(-distance / 36 / 0.25 ** 2)
        weights += weight
        sums.forEach((_, channel) => {
          sums[channel]! += weight * colorAt(x + right, y + down)[channel]!
        })
      }
      sums.forEach((sum, channel) => {
        // An average is rarely a whole number, so one 8-bit step of rounding is allowed, whereas
        // the median has to match exactly.
        expect(Math.abs(pixel(x, y)[channel]! - sum / weights)).toBeLessThanOrEqual(1)
      })
    }
  },
)
