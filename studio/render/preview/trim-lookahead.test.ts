/*
 * Checks which times `trimPanelLookahead` proposes for each direction of a drag and at the limits
 * of the source.
 */
import { expect, it } from 'vitest'
import { trimPanelLookahead } from './trim-lookahead'

/**
 * Frame 10 of a source with frames 0 to 19; a `previousFrame` of 9 therefore means forwards.
 */
const request = { targetTime: 1, duration: 2, fps: 10, previousFrame: undefined, isCached: () => false }

it.each([
  ['rests', {}, [1.1, 0.9, 1.2, 0.8]],
  ['goes on', { previousFrame: 9 }, [1.1, 1.2, 1.3, 1.4]],
  ['goes back to the start', { previousFrame: 12, targetTime: 0.2 }, [0.1, 0]],
  ['nears the end', { previousFrame: 3, targetTime: 1.8 }, [1.9]],
  ['plays a source of unknown length', { duration: Number.NaN }, []],
  ['has everything', { isCached: () => true }, []],
])('looks ahead of a trim that %s', (_, fields, expected) => {
  const { targetFrame, times } = trimPanelLookahead({ ...request, ...fields })
  // Rounded to tenths, one frame here, to drop floating-point remainders.
  expect(times.map((seconds) => Math.round(seconds * 10) / 10)).toEqual(expected)
  expect(targetFrame).toBe(Math.round({ ...request, ...fields }.targetTime * 10))
})
