/*
 * Pins down how raw export results and renderer names are reduced to the coarse values of reports.
 */
import { expect, test } from 'vitest'
import { exportMetrics } from './export-metrics'
import { gpuFamily } from './gpu-renderer-info'

test('an export tells how fast it was drawn', () => {
  // Ten seconds at 30 fps are 300 frames; drawn in 5000 ms, that makes 60 per second.
  const result = { fps: 30, duration_ms: 5000, compositionDurationSec: 10, resolution: '1920x1080', codec: 7 }
  expect(exportMetrics(result)).toMatchObject({
    framesPerSecond: 60,
    resolution: '1080p',
    codec: undefined,
  })
  // A duration of zero gives no speed, not an infinite one.
  expect(exportMetrics({ ...result, duration_ms: 0 }).framesPerSecond).toBeUndefined()
})

// Apple chips keep their model, NVIDIA cards only the maker.
test.each([
  ['ANGLE (Apple, ANGLE Metal Renderer: Apple M2 Max, Unspecified Version)', 'apple-m2-max'],
  ['Apple M1', 'apple-m1'],
  ['ANGLE (NVIDIA, NVIDIA GeForce RTX 4070 Direct3D11)', 'nvidia'],
  ['llvmpipe', 'other'],
])('%s is of the family %s', (renderer, family) => {
  expect(gpuFamily(renderer)).toBe(family)
})
