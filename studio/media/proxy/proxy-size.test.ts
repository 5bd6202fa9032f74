/*
 * Checks the fit within 960 × 540 for landscape, portrait, small, elongated and odd-sided sources,
 * each with its expected proxy.
 */
import { expect, it } from 'vitest'
import { proxySizeOf } from './proxy-size'

it.each([
  [3840, 2160, 960, 540],
  [1080, 1920, 540, 960],
  [640, 360, 640, 360],
  [4000, 1000, 960, 240],
  [641, 361, 640, 360],
])('a source of %i × %i gets a proxy of %i × %i', (width, height, ...size) => {
  const proxy = proxySizeOf({ width, height })
  expect([proxy.width, proxy.height]).toEqual(size)
})
