import { describe, expect, test } from 'vitest'
import { createFrameScale, overviewThumbMetrics, resizeViewportFromThumbEdge } from './frame-scale'

test('a zoom holds the frame under the pointer and ends at the whole clip', () => {
  const { store, showWhole, xToFrame, zoomFrames } = createFrameScale()
  store.setState({ width: 452 })
  showWhole(201)
  const held = xToFrame(150)
  zoomFrames(0.25, held)
  expect(xToFrame(150)).toBeCloseTo(held)
  zoomFrames(100, held)
  expect(store.getState()).toMatchObject({ startFrame: 0, endFrame: 200 })
})

describe('the overview thumb', () => {
  const viewport = { startFrame: 50, endFrame: 150 }

  test('is as wide as its share, and fills the track when all is seen', () => {
    const size = { contentFrameMax: 200, trackWidth: 212 }
    expect(overviewThumbMetrics({ viewport, ...size })).toMatchObject({ thumbWidth: 100, thumbLeft: 56 })
    const whole = overviewThumbMetrics({ viewport: { startFrame: 0, endFrame: 200 }, ...size })
    expect(whole).toMatchObject({ thumbWidth: 200, thumbLeft: whole.edgeInset, thumbTravel: 0 })
  })

  test.each([
    ['left', 50, { startFrame: 100, endFrame: 150 }],
    ['right', 20, { startFrame: 50, endFrame: 170 }],
    ['left', 500, { startFrame: 118, endFrame: 150 }],
    ['right', 500, { startFrame: 0, endFrame: 200 }],
  ] as const)('dragged by its %s edge by %i px keeps the other end', (dragTarget, deltaX, expected) => {
    const request = { dragTarget, deltaX, dragStartThumbWidth: 100, trackWidth: 212, contentFrameMax: 200 }
    expect(resizeViewportFromThumbEdge({ ...request, viewport })).toEqual(expected)
  })
})
