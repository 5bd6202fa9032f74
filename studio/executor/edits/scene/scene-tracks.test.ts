/*
 * Checks which lanes the layers of a script share, and how their new tracks are ordered above the
 * existing ones.
 */
import { expect, it } from 'vitest'
import { createTrack } from '@/document/core/tracks'
import type { SceneLayer } from '../../records'
import { scriptTracks } from './scene-tracks'

const CANVAS = { width: 100, height: 100 }

/**
 * The id is the start frame, so layers with the same start share an id. The map of tracks still
 * tells them apart, as its keys are the layer objects.
 */
const layer = (from: number, end: number, fields: Partial<SceneLayer> = {}): SceneLayer => ({
  node: `${from}`,
  item: {
    id: `${from}`,
    type: 'text',
    label: `From ${from}`,
    from,
    durationInFrames: end - from,
  } as SceneLayer['item'],
  ...fields,
})

it.each([
  [
    'a free lane that all overlapping layers lie below',
    [layer(0, 90), layer(0, 90), layer(0, 90), layer(100, 150)],
    [0, 1, 2, 0],
  ],
  [
    'none below an overlapping layer',
    [layer(0, 90), layer(0, 90), layer(0, 90), layer(80, 150)],
    [0, 1, 2, 3],
  ],
  [
    'never the lane of a guide',
    [layer(0, 9, { guide: true }), layer(10, 20, { guide: true }), layer(30, 40)],
    [0, 1, 2],
  ],
  [
    'that of its sequence',
    [layer(0, 9, { track: 's' }), layer(9, 20, { track: 's' }), layer(30, 40)],
    [0, 0, 1],
  ],
])('gives a layer %s', (_what, layers, lanes) => {
  const { trackOf } = scriptTracks(layers, [], CANVAS)
  // Track ids are new each time, so each is replaced by its place of first appearance: 0, 1, 2, 0
  // says that the fourth layer shares the first one's track.
  const made = [...new Set(trackOf.values())]
  expect([...trackOf.values()].map((id) => made.indexOf(id))).toEqual(lanes)
})

it('puts the new tracks above those that are there, the last lane in front', () => {
  const first = createTrack({ tracks: [], kind: 'video', order: -1 })
  // The layers overlap and take two lanes. The existing track moves from order -1 to -1 + 1 + 2 =
  // 2.
  const { tracks, trackOf } = scriptTracks([layer(0, 9), layer(1, 9)], [first], CANVAS)
  expect(tracks.map(({ name, order }) => [name, order])).toEqual([
    ['From 1', 0],
    ['From 0', 1],
    [first.name, 2],
  ])
  expect([...trackOf.values()]).toEqual([tracks[1]!.id, tracks[0]!.id])
})
