/*
 * Checks the colour panel's calculations without a page or GPU: automatic balance, frame
 * statistics, ruler marks and the tint puck. The pictures are small arrays of RGBA bytes, so the
 * expected numbers can be worked out by hand.
 */
import { expect, test } from 'vitest'
import type { Marker } from '@/document/records'
import { autoBalanceGrade } from './auto-balance'
import { measureLookStatistics } from './look-statistics'
import { navigatorRulerModel } from './navigator-ruler'
import { puckOfTint, tintOfPuck } from './wheel-geometry'

const NEUTRAL = { lift: 0, gain: 1, temperature: 0, tint: 0 }

/** A hundred pixels, shared among the colours. */
function frameOf(...colors: (readonly [number, number, number])[]) {
  // With two colours, pixels 0 to 49 take the first and 50 to 99 the second.
  const pixels = Array.from({ length: 100 }, (_, at) => [
    ...colors[Math.floor((at * colors.length) / 100)]!,
    255,
  ])
  return { data: Uint8ClampedArray.from(pixels.flat()) }
}

test('a flat picture is spread, and a cast is taken out', () => {
  const flat = autoBalanceGrade(frameOf([51, 51, 51], [204, 204, 204]), NEUTRAL)
  // 51 and 204 are 0.2 and 0.8 of 255. A lift of -0.2 brings the dark end to 0, and 1 / 0.6 gives
  // the gain of 1.67.
  expect(flat).toEqual({ lift: -0.2, gain: 1.67, temperature: 0, tint: 0 })
  const grey = autoBalanceGrade(frameOf([128, 128, 128]), NEUTRAL)
  expect(grey.gain).toBe(2)
  const warm = autoBalanceGrade(frameOf([140, 128, 116]), NEUTRAL)
  expect(warm.temperature).toBeLessThan(-10)
  const cast = autoBalanceGrade(frameOf([153, 128, 102]), NEUTRAL)
  // 153 and 102 are 0.6 and 0.4, a gap of 0.2 between red and blue. Temperature and gain together
  // should leave about 0.12 of it.
  expect((0.2 + (0.2 * cast.temperature) / 100) * cast.gain).toBeCloseTo(0.12)
  expect(autoBalanceGrade({ data: new Uint8ClampedArray() }, NEUTRAL)).toEqual(NEUTRAL)
})

test('a frame is measured', () => {
  expect(measureLookStatistics(frameOf([0, 0, 0]))).toMatchObject({ meanLuma: 0, contrast: 0, warmth: 0 })
  const skin = measureLookStatistics(frameOf([210, 160, 130], [40, 60, 90]))!
  expect(skin.skinFraction).toBe(0.5)
  expect(skin.contrast).toBeGreaterThan(0.3)
  // Forty zero bytes are ten fully transparent pixels, which give no measurement, unlike the
  // opaque black above.
  expect(measureLookStatistics({ data: new Uint8ClampedArray(40) })).toBeNull()
})

test('the ruler holds its marks in order', () => {
  const marker = (id: string, frame: number) => ({ id, frame, color: '#ffffff' }) as Marker
  const markers = [marker('b', 10.4), marker('a', 9.6), marker('lost', Number.NaN), marker('late', 900)]
  // 9.6 and 10.4 both round to frame 10, NaN drops out and 900 is held at the last frame, 300.
  const ruler = navigatorRulerModel(markers, 30, 30, 300)
  expect(ruler.markers.map(({ id, frame }) => [id, frame])).toEqual([
    ['a', 10],
    ['b', 10],
    ['late', 300],
  ])
  expect(ruler.ioRange).toBeNull()
  expect(navigatorRulerModel([], -5, 150, 300.9).ioRange).toEqual({
    inFrame: 0,
    outFrame: 150,
    startRatio: 0,
    endRatio: 0.5,
  })
  expect(navigatorRulerModel([], null, 2, Number.NaN)).toMatchObject({ maxFrame: 1, inPoint: null })
})

test.each([0, 45, 200, 359.5])('the puck at hue %d comes back', (hue) => {
  expect(tintOfPuck(puckOfTint({ hue, amount: 0.4 }), 0)).toEqual({ hue, amount: 0.4 })
  // The centre has no angle, so the hue passed in is kept.
  expect(tintOfPuck({ x: 0, y: 0 }, hue)).toEqual({ hue, amount: 0 })
})
