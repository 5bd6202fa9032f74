/*
 * Runs the 3D benchmark on the page and then in a worker, and holds both to the same triangle
 * count and the same repeatability.
 */
import { expect, it } from 'vitest'
import { decodeBase64 } from '@/base/base64'
import { runThreeBenchmark } from './engine-benchmark'
import { lightOf, pixelsOf, resized } from './picture-measures'

it.each([false, true])('draws the same 3D picture every time (in a worker: %s)', async (worker) => {
  const options = { width: 160, height: 90, frames: 2, modelSegments: 64, snapshot: true, worker }
  const { milliseconds, coverage, snapshot, ...answer } = await runThreeBenchmark(options)
  expect(answer).toMatchObject({
    sharedDevice: true,
    sharedTexture: true,
    triangles: 12_308,
    repeatable: true,
    repeatableWithoutDof: true,
  })
  expect(milliseconds).toHaveLength(2)
  // Bounds on both sides catch an empty picture as well as a filled one.
  expect(coverage).toBeGreaterThan(0.2)
  expect(coverage).toBeLessThan(0.9)
  const picture = await createImageBitmap(new Blob([decodeBase64(snapshot!)]))
  // A snapshot of one flat colour would have no spread of light.
  expect(lightOf(pixelsOf(resized(picture, picture))).deviation).toBeGreaterThan(0.05)
})
