/*
 * Runs the keyframe assistants and the motion sketch against filled stores and looks at the
 * resulting keys, the reported outcome and the number of undo steps. One clip has a numeric lane,
 * a colour lane and a position lane, the other has no keys, which covers both changes and
 * refusals.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { makeKeyframes, makeLayer } from '@/animation/values/layer-fixture'
import { HistoryStore } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { VectorKeyframe } from '@/document/records'
import { keyframeAssist, motionSketch } from './assistants'

const position = (frame: number): VectorKeyframe => ({
  id: `${frame}`,
  frame,
  easing: 'linear',
  value: { x: frame, y: 0 },
})

beforeEach(() => {
  const lanes = makeKeyframes('A', {
    opacity: [
      [4, 0.1],
      [10, 0.2],
      [20, 0.9],
      [30, 1],
    ],
    fillColor: [
      [0, '#000000'],
      [10, '#ffffff'],
    ],
  })
  fillTimeline({
    items: [makeLayer('A'), makeLayer('B')],
    keyframes: [
      { ...lanes, vectorProperties: [{ property: 'position', keyframes: [10, 40].map(position) }] },
    ],
  })
})

const container = () => KeyframesStore.getState().getKeyframesForItem('A')!
const steps = () => HistoryStore.getState().undoStack.length

describe('a keyframe assistant', () => {
  it('works once over all spans of a lane', () => {
    // Both spans run backwards and leave a gap, yet they act as one from 4 to 20. Reversing maps a
    // frame to 24 minus itself, so 20 goes to 4, 10 to 14 and 4 to 20, while the key at 30 stays.
    const spans = [
      { property: 'opacity', from: 10, to: 4 },
      { property: 'opacity', from: 20, to: 12 },
    ]
    expect(keyframeAssist('A', spans, { type: 'time-reverse' })).toMatchObject({ ok: true })
    expect(container().properties[0]?.keyframes.map((key) => [key.frame, key.value])).toEqual([
      [4, 0.9],
      [14, 0.2],
      [20, 0.1],
      [30, 1],
    ])
  })

  it('reports the lanes that it changed, or why there are none', () => {
    const span = (property: string) => ({ property, from: 0, to: 100 })
    const wiggle = { type: 'wiggle', frequency: 10, magnitude: 0.1, seed: 1 } as const
    // The colour lane is refused, but one changed lane is enough for success.
    const result = keyframeAssist('A', [span('fillColor'), span('opacity')], wiggle)
    expect(result.ok && result.lanes.map((lane) => lane.property)).toEqual(['opacity'])
    expect(keyframeAssist('A', [span('fillColor')], wiggle)).toEqual({ ok: false, reason: 'not-numeric' })
    expect(keyframeAssist('A', [span('rotation')], wiggle)).toEqual({ ok: false, reason: 'no-lane' })
    expect(keyframeAssist('B', [span('opacity')], wiggle)).toEqual({ ok: false, reason: 'no-lane' })
    // Of the four calls only the first changed something, and refused ones leave no undo step.
    expect(steps()).toBe(1)
  })
})

describe('a sketched motion', () => {
  const draw = (...frames: number[]) => frames.map((frame) => ({ frame, value: { x: frame, y: 5 } }))
  const frames = () => container().vectorProperties?.[0]?.keyframes.map((key) => key.frame)

  it('takes the place of the keys under it', async () => {
    // The samples round to 2, 3, 17 and 30. The old key at 10 lies between them and goes; the one
    // at 40 stays.
    expect(await motionSketch('A', draw(2.4, 2.6, 17, 30), 0)).toEqual({ ok: true, keyframes: 4 })
    expect(frames()).toEqual([2, 3, 17, 30, 40])
  })

  it('needs no more keys than its shape', async () => {
    // The samples lie on a straight line at even speed, so the two ends describe it.
    expect(await motionSketch('A', draw(0, 5, 10, 15, 20), 1)).toEqual({ ok: true, keyframes: 2 })
    expect(frames()).toEqual([0, 20, 40])
  })

  it('is refused with a single sample, and where x and y are keyed apart', async () => {
    // Both samples round to frame 2, which leaves just one.
    expect(await motionSketch('A', draw(2.4, 2.2), 0)).toEqual({ ok: false, reason: 'too-few-samples' })
    KeyframesStore.getState()._addKeyframe('A', 'x', 0, 1)
    expect(await motionSketch('A', draw(1, 5), 0)).toEqual({ ok: false, reason: 'separated' })
    expect(steps()).toBe(0)
  })
})
