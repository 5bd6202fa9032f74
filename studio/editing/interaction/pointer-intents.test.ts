/*
 * Checks what the pointer would do on a clip: the intents at its edges and in its body, the cut of
 * the razor, and the curve and outline of a fade. Many cases sit just on and just beyond a limit,
 * and those with a current intent show how far it is held before it changes.
 */
import { describe, expect, it } from 'vitest'
import type { SnapTarget } from '@/document/core/selection-store'
import {
  type BodyIntent,
  bodyIntent,
  type EdgeIntent,
  edgeIntent,
  fadeCurvePath,
  fadeHandleCurve,
  razorPreviewFrame,
} from './pointer-intents'

describe('at the edges of a clip 100 px wide with neighbours', () => {
  // With the default zones, rolling reaches 4 px and the edge 12. A held roll reaches 6 px, a held
  // trim gives way to a roll only at 2, and a held edge lasts until 14.
  it.each<[number, EdgeIntent | null, EdgeIntent | null]>([
    [3, null, 'roll-start'],
    [8, null, 'trim-start'],
    [50, null, null],
    [97, null, 'roll-end'],
    [6, 'roll-start', 'roll-start'],
    [7, 'roll-start', 'trim-start'],
    [3, 'trim-start', 'trim-start'],
    [2, 'trim-start', 'roll-start'],
    [14, 'trim-start', 'trim-start'],
    [15, 'trim-start', null],
    [86, 'ripple-end', 'trim-end'],
  ])('x = %i after %s gives %s', (x, currentIntent, intent) => {
    const neighbours = { hasLeftNeighbor: true, hasRightNeighbor: true }
    expect(edgeIntent({ x, width: 100, ...neighbours, currentIntent })).toBe(intent)
  })

  it('ripples a bridged edge and an outer one on request, and takes the start of a narrow clip', () => {
    const alone = { hasLeftNeighbor: false, hasRightNeighbor: false }
    expect(edgeIntent({ x: 1, width: 100, ...alone })).toBe('trim-start')
    expect(edgeIntent({ x: 1, width: 100, ...alone, hasStartBridge: true })).toBe('ripple-start')
    expect(edgeIntent({ x: 99, width: 100, ...alone, preferRippleOuterEdges: true })).toBe('ripple-end')
    // Both edges are 10 px away, and a tie goes to the start.
    expect(edgeIntent({ x: 10, width: 20, ...alone })).toBe('trim-start')
    expect(edgeIntent({ x: 0, width: 0, ...alone })).toBeNull()
  })
})

// The label row ends at 20. A slide is held 8 px below that, up to 28, and a slip 2 px above it,
// down to 18.
it.each<[number, BodyIntent | null, BodyIntent]>([
  [20, null, 'slide-body'],
  [25, null, 'slip-body'],
  [28, 'slide-body', 'slide-body'],
  [29, 'slide-body', 'slip-body'],
  [18, 'slip-body', 'slip-body'],
  [17, 'slip-body', 'slide-body'],
])('in the body at y = %i after %s gives %s', (y, currentIntent, intent) => {
  const clip = { height: 60, labelRowHeight: 20, isMediaItem: true }
  expect(bodyIntent({ ...clip, y, currentIntent })).toBe(intent)
  // A label row as high as the clip leaves no border between two zones, so there is no intent.
  expect(bodyIntent({ ...clip, y, currentIntent, labelRowHeight: 60 })).toBeNull()
})

describe('the razor', () => {
  // One frame is 2 px wide, so the playhead at frame 50 is drawn at 100 px and the target at 200.
  const scale = { frameToPixels: (frame: number) => frame * 2, pixelsToFrame: (px: number) => px / 2 }
  const target: SnapTarget = { frame: 100, type: 'item-end', itemId: 'A' }
  const cut = (cursorX: number, fields: object = {}) =>
    razorPreviewFrame({ ...scale, cursorX, currentFrame: 50, isPlaying: false, ...fields })

  it('is drawn to the playhead, but not while playing', () => {
    expect(cut(109)).toEqual({ splitFrame: 50, snappedX: 100, snappedToPlayhead: true })
    // 109 px are frame 54.5, which rounds to 55.
    expect(cut(109, { isPlaying: true })).toMatchObject({ splitFrame: 55, snappedToPlayhead: false })
  })

  it('takes a target nearer than 12 px while Shift is held', () => {
    const held = { shiftHeld: true, snapTargets: [target] }
    expect(cut(211.9, held)).toMatchObject({ splitFrame: 100, snappedTarget: target })
    // Exactly 12 px away is too far for a target, whereas the playhead still catches at exactly
    // 10.
    expect(cut(212, held)).toMatchObject({ splitFrame: 106 })
    expect(cut(204, { snapTargets: [target] })).toMatchObject({ splitFrame: 102 })
  })
})

describe('fade handles', () => {
  const fade = { handle: 'in', fadePixels: 100, clipWidthPixels: 400 } as const

  // The fade spans 0 to 100 px. Within 12 px of either end curveX jumps to its limit, 0.05 or
  // 0.95; at 50 px a straight fade passes the middle of the row, where the curve is 0.
  it.each([
    ['halfway down the middle', 50, 30, 0, 0.5],
    ['at the top', 50, 0, 1, 0.5],
    ['at the bottom', 50, 60, -1, 0.5],
    ['beyond the start', -5, 30, expect.any(Number), 0.05],
    ['near the end', 95, 30, expect.any(Number), 0.95],
  ])('dragged %s', (_, pointerOffsetX, pointerOffsetY, curve, curveX) => {
    const dragged = fadeHandleCurve({ ...fade, rowHeight: 60, pointerOffsetX, pointerOffsetY })
    // Adding 0 turns -0 into 0, which toEqual would tell apart.
    expect({ curve: dragged.curve + 0, curveX: dragged.curveX }).toEqual({ curve, curveX })
  })

  it('outline what the fade takes away', () => {
    const path = fadeCurvePath({ ...fade, curve: 0, curveX: 0.52 })
    // The point 100 0 comes twice: as the corner of the outline and as the loud end of the curve,
    // which is walked backwards here.
    expect(path).toMatch(/^M 0 0 L 100 0 L 100 0 L .* L 0 100 Z$/)
    // A fade of 900 px is cut to the clip's 400, so it starts at 0.
    const out = fadeCurvePath({ ...fade, handle: 'out', fadePixels: 900, curve: 0, curveX: 0.52 })
    expect(out).toMatch(/^M 0 0 L 0 0 L .* L 400 100 L 400 0 Z$/)
    expect(fadeCurvePath({ ...fade, fadePixels: 0, curve: 0, curveX: 0.52 })).toBe('')
  })
})
