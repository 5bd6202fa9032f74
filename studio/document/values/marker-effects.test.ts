/*
 * Fixes what markers do to the item their triggers name: beats steer the scene of a graphic, zooms
 * scale it and emphasis marks words. Times are mostly in frames at 30 per second, while words
 * count in seconds.
 */
import { expect, it } from 'vitest'
import type { GraphicItem, Marker, MarkerTrigger } from '../records'
import { applyMarkerEmphasis, beatSceneFrame, markerZoomAt } from './marker-effects'

/**
 * `fields` comes last and can replace anything, the triggers included.
 */
const marker = (frame: number, trigger: Partial<MarkerTrigger>, fields: Partial<Marker> = {}): Marker => ({
  id: `${frame}`,
  frame,
  color: '#3B82F6',
  triggers: [{ id: 't', itemId: 'item', kind: 'beat', ...trigger }],
  ...fields,
})
const graphic = { id: 'item', type: 'graphic', scene: { fps: 30, durationFrames: 1000 } } as GraphicItem

it.each([
  [10, 5, 0],
  [80, 0, 50],
  [89, 0, 59],
  [119, 0, 59],
  [120, 0, 60],
  [2000, 0, 999],
])('at frame %d a scene that would show %d shows %d', (frame, plain, shown) => {
  // Listed out of order on purpose. From the beat at 30 the scene runs on from 0, so frame 80
  // shows 50; it waits at 59 until the beat at 120 brings 60, and ends on the last frame, 999.
  const markers = [marker(120, { sceneFrame: 60 }), marker(30, { sceneFrame: 0 })]
  expect(beatSceneFrame(graphic, frame, 30, markers, plain)).toBe(shown)
})

it('plays a reversed graphic, and one without beats, as it is', () => {
  const beats = [marker(0, { sceneFrame: 50 })]
  expect(beatSceneFrame({ ...graphic, isReversed: true }, 10, 30, beats, 7)).toBe(7)
  expect(beatSceneFrame(graphic, 10, 30, [marker(0, { sceneFrame: 50, itemId: 'other' })], 7)).toBe(7)
})

it('zooms in, holds and comes back', () => {
  const markers = [marker(100, { kind: 'zoom', scale: 2 }, { durationInFrames: 60 })]
  // The marker covers frames 100 to 159, so 160 is already back at 1.
  const zooms = [99, 100, 130, 159, 160].map((frame) => markerZoomAt(markers, 'item', frame, 30))
  expect(zooms).toEqual([1, 1, 2, expect.closeTo(1.05, 1), 1])
  expect(markerZoomAt(markers, 'other', 130, 30)).toBe(1)
})

it('gives words under a marker its tier and leaves a list that it misses', () => {
  const words = [
    { startSeconds: 0, endSeconds: 1 },
    { startSeconds: 1, endSeconds: 2 },
  ]
  // The caption starts at frame 30, so the marker at 60 falls on its second 1, where the first
  // word has ended and the second begins.
  const caption = { id: 'item', from: 30 }
  const hit = [marker(60, { kind: 'emphasis', emphasis: 'accent' })]
  expect(applyMarkerEmphasis(words, caption, hit, 30)).toEqual([
    words[0],
    { ...words[1], emphasis: 'accent' },
  ])
  expect(applyMarkerEmphasis(words, caption, [marker(900, { kind: 'emphasis' })], 30)).toBe(words)
})
