/*
 * Checks the gain of fades along a clip, straight, with equal power and bent, and the choice among
 * several fade spans. Exact gains are given for plain fades, while bent curves are tested by their
 * shape, sampled in hundredths.
 */
import { describe, expect, it } from 'vitest'
import { clipFadeSpanGain, fadeGainAtFrame, fadeInCurveValue, fadeOutCurveValue } from './fades'

describe('fadeGainAtFrame', () => {
  // A case may replace the 100 frames, as its own fields are spread last.
  const gainsAt = (frames: readonly number[], fades: object) =>
    frames.map((frame) => fadeGainAtFrame({ frame, durationInFrames: 100, ...fades }))

  // Where two 8-frame fades meet in 10 frames, frame 5 stands at 5/8 in both, hence 0.625. With
  // content from frame 5, a 10-frame rise is halfway at frame 10. A fade of 60 frames in a clip of
  // 20 is held to 20, so frame 10 gives 0.5.
  it.each([
    ['no fade', {}, [0, 50, 99], [1, 1, 1]],
    ['a fade-in', { fadeInFrames: 10 }, [0, 5, 10, 99], [0, 0.5, 1, 1]],
    ['a fade-out', { fadeOutFrames: 10 }, [0, 90, 95, 100], [1, 1, 0.5, 0]],
    ['both apart', { fadeInFrames: 10, fadeOutFrames: 20 }, [5, 50, 90], [0.5, 1, 0.5]],
    [
      'both, which meet in a peak below full',
      { durationInFrames: 10, fadeInFrames: 8, fadeOutFrames: 8 },
      [0, 5, 10],
      [0, 0.625, 0],
    ],
    [
      'both around content that starts later',
      { fadeInFrames: 10, fadeOutFrames: 10, contentStartOffsetFrames: 5 },
      [0, 4, 10, 15],
      [0, 0, 0.5, 1],
    ],
    [
      'only a fade-out around content that starts later',
      { fadeOutFrames: 10, contentStartOffsetFrames: 5 },
      [0, 4],
      [1, 1],
    ],
    ['equal power', { fadeInFrames: 10, useEqualPower: true }, [5, 50], [Math.SQRT1_2, 1]],
    [
      'equal power, whatever the offsets',
      { fadeInFrames: 10, fadeOutFrames: 10, useEqualPower: true, contentStartOffsetFrames: 20 },
      [5, 95],
      [Math.SQRT1_2, Math.SQRT1_2],
    ],
    ['a fade longer than the clip', { durationInFrames: 20, fadeInFrames: 60 }, [10, 20], [0.5, 1]],
  ])('%s', (_, fades, frames, gains) => {
    expect(gainsAt(frames, fades)).toEqual(gains.map((gain) => expect.closeTo(gain, 5)))
  })
})

describe('bent fades', () => {
  it.each([
    [1, 0.52],
    [0.4, 0.05],
    [-0.7, 0.95],
    [-1, 0.3],
    [-0.9, 2],
  ])('rise without falling back and bend at their place (curve %d at %d)', (curve, curveX) => {
    const steps = Array.from({ length: 101 }, (_, at) => at / 100)
    const levels = steps.map((step) => fadeInCurveValue(step, curve, curveX))
    expect([levels[0], levels[100]]).toEqual([0, 1])
    // The distance from the straight line, with its sign turned for negative curves, so that it
    // must be zero or more in both directions.
    const lift = levels.map((level, at) => (level - steps[at]!) * Math.sign(curve))
    for (const [at, level] of levels.entries()) {
      // Each level is compared with the one before; the small allowance absorbs rounding.
      expect(level).toBeGreaterThanOrEqual((levels[at - 1] ?? 0) - 1e-9)
      expect(lift[at]).toBeGreaterThanOrEqual(-1e-9)
    }
    const mostBent = steps[lift.indexOf(Math.max(...lift))]!
    // The strongest bend must lie near curveX, and a place beyond 0.95, such as the 2 above, is
    // expected at 0.95.
    expect(Math.abs(mostBent - Math.min(0.95, curveX))).toBeLessThan(0.16)
  })

  it('fall as the mirror of a rise', () => {
    // Mirroring turns both the progress and the place of the bend: 0.3 becomes 0.7.
    expect(fadeOutCurveValue(0.3, 0.6, 0.3)).toBeCloseTo(fadeInCurveValue(0.7, 0.6, 0.7))
    expect(fadeOutCurveValue(0.5, 0.6)).toBeGreaterThan(0.5)
  })
})

it('takes the gain of the first span that holds the frame', () => {
  const spans = [{ startFrame: 0, durationInFrames: 50, fadeOutFrames: 10 }]
  // Frame 45 is halfway through the last 10 of 50 frames. Frame 60 lies in no span and keeps full
  // gain.
  expect([45, 60].map((frame) => clipFadeSpanGain(frame, spans))).toEqual([0.5, 1])
  expect(clipFadeSpanGain(3)).toBe(1)
})
