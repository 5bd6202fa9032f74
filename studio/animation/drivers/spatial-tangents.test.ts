/*
 * Checks which handles a position key gets from a request, and that smooth handles left open at
 * first are filled in once its neighbours exist. Results with a field are refusals that name the
 * handle at fault.
 */
import { describe, expect, it } from 'vitest'
import type { VectorKeyframe } from '@/document/records'
import { resolveSpatialHandles, spatialTangentMode, spatialTangentsFor } from './spatial-tangents'

/**
 * Automatic handles are a sixth of the way from previous to next: 60 / 6 gives 10 on both axes.
 */
const places = { previous: { x: 0, y: 0 }, current: { x: 30, y: 0 }, next: { x: 60, y: 60 } }

describe('handles of a position key', () => {
  it.each([
    [{}, { inTangent: { x: -10, y: -10 }, outTangent: { x: 10, y: 10 }, tangentMode: 'smooth' }],
    [{ in: { x: -5, y: 0 } }, { inTangent: { x: -5, y: 0 }, outTangent: { x: 5, y: 0 } }],
    [null, { tangentMode: 'corner' }],
    [{ in: { x: -5, y: 0 }, out: { x: 0, y: 9 } }, { tangentMode: 'broken' }],
    [{ mode: 'continuous', in: { x: -5, y: 0 }, out: { x: 9, y: 0 } }, { continuous: true }],
    [{ mode: 'continuous', in: { x: -5, y: 0 } }, { field: 'out' }],
    [{ mode: 'continuous', in: { x: -5, y: 0 }, out: { x: 9, y: 9 } }, { field: 'out' }],
    [{ mode: 'smooth', in: { x: -5, y: 0 }, out: { x: 9, y: 0 } }, { field: 'out' }],
  ] as const)('%j gives %j', (request, expected) => {
    expect(spatialTangentsFor(request, places)).toMatchObject(expected)
  })

  it('are worked out once the neighbours are there', () => {
    // Without neighbours there is no direction to take, so just the smooth mode is stored and
    // resolveSpatialHandles works out the handles from the lane.
    const spatial = spatialTangentsFor({}, { current: places.current })
    const keys = Object.values(places).map((value, at) => ({
      id: `${at}`,
      value,
      ...(at === 1 && { spatial }),
    }))
    const resolved = resolveSpatialHandles(keys as VectorKeyframe[], '1')
    expect(resolved?.outTangent).toEqual({ x: 10, y: 10 })
    expect(spatialTangentMode(resolved)).toBe('smooth')
    expect(spatialTangentMode(undefined)).toBe('corner')
  })
})
