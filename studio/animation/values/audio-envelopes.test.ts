/*
 * Checks where source levels land on the timeline: source frame 8 at 60 fps is index 4 at 30 fps,
 * and frames 0, 4 and 5 stay silent.
 */
import { expect, it } from 'vitest'
import { clipLevelWindow, SILENCE_DB } from './audio-envelopes'
import { makeLayer } from './layer-fixture'

const source = Float32Array.from({ length: 40 }, (_, at) => -at)

it.each([
  [{}, [-4, -5, -6]],
  [{ speed: 2 }, [-4, -6, -8]],
  [{ isReversed: true }, [-6, -5, -4]],
])('places the levels of a clip with %j', (fields, played) => {
  const clip = makeLayer('a', {}, { from: 1, durationInFrames: 3, sourceStart: 8, sourceFps: 60, ...fields })
  expect([...clipLevelWindow(source, clip, 6, 30)]).toEqual([SILENCE_DB, ...played, SILENCE_DB, SILENCE_DB])
})
