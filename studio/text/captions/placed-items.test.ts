/*
 * Tests room and the nearest captions on a track whose items are added out of order.
 */
import { expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import { PlacedItems } from './placed-items'

const caption = (id: string, from: number, end: number) =>
  makeClip(id, 'C1', from, end, {
    type: 'subtitle',
    source: { type: 'transcript', clipId: id },
    transcript: { cues: [], updatedAt: 0 },
  })
/**
 * "long" starts before "short" but outlasts it, so a search for room at frame 90 must look back
 * past "short".
 */
const placed = new PlacedItems([
  caption('late', 300, 310),
  makeClip('short', 'C1', 20, 30),
  makeClip('long', 'C1', 0, 100),
  caption('early', 200, 210),
])

it.each([
  ['C1', 90, 110, false],
  ['C1', 100, 200, true],
  ['C1', 199, 201, false],
  ['C1', 310, 400, true],
  ['V1', 0, 400, true],
])('finds on track %s from %i to %i whether there is room: %s', (trackId, from, end, hasRoom) => {
  expect(placed.hasRoom(trackId, { from, durationInFrames: end - from })).toBe(hasRoom)
})

it.each([
  [0, 'early'],
  [205, 'early'],
  [254, 'early'],
  [256, 'late'],
  [900, 'late'],
])('finds the captions nearest to frame %i: %s', (frame, id) => {
  // Frame 254 is 44 past the end of "early" and 46 before "late"; at 256 it is the reverse.
  expect(placed.nearestCaption('C1', frame)?.id).toBe(id)
})
