/*
 * Checks which places are offered for snapping and which of them a dragged span takes. One test
 * hands clips and transitions straight to clipEdgeSnapPoints; the others fill the stores and go
 * through calculateSnap, which reads them anew at each call.
 */
import { beforeEach, expect, it } from 'vitest'
import { MarkersStore } from '@/document/core/markers-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import type { Transition } from '@/document/records'
import { clipEdgeSnapPoints, useTimelineSnapping } from './snapping'

const clips = [makeClip('A', 'V1', 0, 30), makeClip('B', 'V1', 30, 60)]

beforeEach(() => {
  fillTimeline({ items: [makeClip('A', 'V1', 100, 200), makeClip('B', 'V2', 300, 320)] })
  useTimelineStore.setState({ snapEnabled: true })
  PlaybackStore.setState({ currentFrame: 1000 })
  // 1 px a frame: what is nearer than 8 frames snaps.
  TimelineZoomStore.getState().setLevel(0.3)
})

it('offers a cut under a transition at the transition', () => {
  // The cut at 30 moves by half the crossfade's 10 frames to 35 and is named after the right clip.
  // Without midpoints it is not offered at all, and with A excluded only B's end is left.
  const transitions: Transition[] = [makeCrossfade('A', 'B')]
  const offered = (excluded: string[] = [], includeTransitionMidpoints = true) =>
    clipEdgeSnapPoints(clips, transitions, new Set(['V1']), excluded, { includeTransitionMidpoints })
      .map((target) => [target.frame, target.type, target.itemId])
      .sort((a, b) => Number(a[0]) - Number(b[0]))
  expect(offered()).toEqual([
    [0, 'item-start', 'A'],
    [35, 'item-start', 'B'],
    [60, 'item-end', 'B'],
  ])
  expect(offered([], false).map(([frame]) => frame)).toEqual([0, 60])
  expect(offered(['A'])).toEqual([[60, 'item-end', 'B']])
})

/**
 * A span that ends before it starts holds no grid line, so the ruler cannot win in the cases
 * below.
 */
const NO_GRID = { start: 0, end: -1 }

// In the second case the start at 203 and the end at 297 are both 3 frames from a target. The end
// wins, so the start goes to 300 - 94 = 206.
it.each([
  ['the nearer edge', 97, 150, { snappedFrame: 100, snapTarget: { itemId: 'A', type: 'item-start' } }],
  ['the end at equal distance', 203, 94, { snappedFrame: 206, snapTarget: { itemId: 'B', frame: 300 } }],
  ['nothing beyond 8 px', 109, 50, { snappedFrame: 109, didSnap: false }],
  ['the playhead', 995, 400, { snappedFrame: 1000, snapTarget: { type: 'playhead' } }],
])('snaps %s', (_, frame, length, result) => {
  expect(useTimelineSnapping(NO_GRID, []).calculateSnap(frame, length)).toMatchObject(result)
})

it('snaps to markers and to the ruler, and to nothing while it is off', () => {
  MarkersStore.getState().setMarkers([{ id: 'm', frame: 520, color: '', durationInFrames: 30 }])
  const { calculateSnap } = useTimelineSnapping({ start: 0, end: 2000 }, ['A', 'B'])
  // The ruler line at 5550 is as near to the end at 5553 as the marker's end is to the start, and
  // would win the tie, but it lies outside the span that stops at 2000.
  expect(calculateSnap(553, 5000)).toMatchObject({ snappedFrame: 550, snapTarget: { type: 'marker' } })
  // At this scale the ruler has a tick every 5 seconds.
  expect(calculateSnap(748, 5000)).toMatchObject({ snappedFrame: 750, snapTarget: { type: 'grid' } })
  useTimelineStore.setState({ snapEnabled: false })
  expect(calculateSnap(550, 100)).toEqual({ snappedFrame: 550, didSnap: false })
})
