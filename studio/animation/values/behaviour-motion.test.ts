/*
 * Exercises behaviours through propertyValueAt, so that lanes, other layers and the session take
 * part as they do in a real lookup. The helper builds layer `a` with the given behaviours, puts
 * other layers beside it and reads one property at one frame. In these tests the layer rests at 0,
 * so without lanes an expected number is what the behaviours themselves add or set. The spring's
 * step function is also tested on its own at the end.
 */
import { describe, expect, it } from 'vitest'
import type { ItemKeyframes, LayerBehaviour, TimelineItem } from '@/document/records'
import type { ExpressionContext } from '../records'
import { behaviourEnvelopeKey } from './audio-envelopes'
import { createEvaluationSession } from './evaluate-item'
import { behaviourProgressKey, followPathPoints } from './follow-path'
import { makeContext, makeKeyframes, makeLayer } from './layer-fixture'
import { propertyValueAt } from './property-values'
import { springFollowStep } from './spring-follow'

type Lanes = Parameters<typeof makeKeyframes>[1]

const layer = makeLayer('a')

/** A property of the first layer, moved by behaviours alone. */
function valueAt(
  property: string,
  frame: number,
  behaviours: Partial<LayerBehaviour>[],
  {
    others = [],
    lanes = {},
    more = [],
    ...fields
  }: {
    others?: TimelineItem[]
    lanes?: Lanes
    more?: ItemKeyframes[]
  } & Partial<ExpressionContext> = {},
) {
  // Ids count up as b0, b1, and the progress lane and envelope keys below depend on them. The
  // spread comes last, so a behaviour may name another target property than the one read.
  const complete = behaviours.map(
    (behaviour, at) =>
      ({ id: `b${at}`, enabled: true, targetProperty: property, ...behaviour }) as LayerBehaviour,
  )
  const keyframes = [makeKeyframes('a', lanes, { behaviours: complete }), ...more]
  const context = makeContext([layer, ...others], keyframes, frame)
  // The new session keeps cached values of one call out of the next; `fields` comes after it, so a
  // test can pass its own session or springs.
  return propertyValueAt('a', property, { ...context, session: createEvaluationSession(), ...fields })
}

const sine = { type: 'oscillate', frequency: 1, phase: 0, wave: 'sine', decay: 0 } as const

describe('behaviours', () => {
  it('swing on both axes, within their span, each on the one before', () => {
    // A phase of 90 is a quarter turn, which puts the sine at its peak of 1 at second 0.
    const swing = { ...sine, amplitude: { x: 10, y: 4 }, phase: 90 }
    expect(valueAt('position', 0, [swing])).toEqual({ x: 10, y: 4 })
    // With a start of 5 the wave counts from frame 5, so the peak falls there and frame 4 is left
    // untouched.
    expect(valueAt('rotation', 5, [{ ...sine, amplitude: 9, phase: 90, start: 5, end: 20 }])).toBeCloseTo(9)
    expect(valueAt('rotation', 4, [{ ...sine, amplitude: 9, phase: 90, start: 5, end: 20 }])).toBe(0)
    const square = { ...sine, amplitude: 3, wave: 'square' as const }
    expect(valueAt('rotation', 0, [square, square])).toBe(6)
  })

  it('wiggle alike for one seed, and differently for another', () => {
    const wiggle = { type: 'wiggle', frequency: 2, amplitude: 20, octaves: 2, octaveMultiplier: 0.5 } as const
    const at = (seed: number, frame: number) => valueAt('x', frame, [{ ...wiggle, seed }]) as number
    expect(at(1, 7)).toBe(at(1, 7))
    expect(at(1, 7)).not.toBeCloseTo(at(2, 7), 3)
    expect(Math.abs(at(1, 7) - at(1, 7.1))).toBeLessThan(3)
  })

  it('carry on from the speed at the last key', () => {
    const lanes: Lanes = {
      x: [
        [0, 0],
        [30, 300],
      ],
    }
    const inertia = { type: 'inertia', amplitude: 0.05, frequency: 4, decay: 2 } as const
    // The lane climbs to 300 at frame 30. Inertia swings on past it, while a bounce takes the
    // opposite sign and falls back below.
    expect(valueAt('x', 31, [inertia], { lanes })).toBeGreaterThan(302)
    expect(valueAt('x', 400, [inertia], { lanes })).toBeCloseTo(300, 3)
    const bounce = { type: 'bounce', elasticity: 0.5, gravity: 4000, maxBounces: 4 } as const
    expect(valueAt('x', 31, [bounce], { lanes })).toBeLessThan(298)
    // Once its bounces are used up the offset is exactly 0, hence toBe; inertia only fades towards
    // 0.
    expect(valueAt('x', 60, [bounce], { lanes })).toBe(300)
  })

  it('follow another layer by a spring, stepped once a frame', () => {
    const leader = makeLayer('b', { x: 100 })
    const spring = {
      type: 'spring-follow',
      sourceItemId: 'b',
      stiffness: 120,
      damping: 12,
      mass: 1,
      offset: 10,
    } as const
    const springs = new Map<string, unknown>()
    const at = (frame: number) => valueAt('x', frame, [spring], { others: [leader], springs }) as number
    expect(at(0)).toBe(0)
    const settled = at(90)
    // The leader's 100 plus the offset of 10.
    expect(settled).toBeCloseTo(110, 1)
    // Asked after frame 90, frame 8 is read from the states kept in `springs` and must match a run
    // without this map.
    expect(at(8)).toBe(valueAt('x', 8, [spring], { others: [leader] }))
    expect(at(8.5)).toBeGreaterThan(at(8))
    expect(at(8.5)).toBeLessThan(at(9))
  })

  it('turn towards a layer and run along a path', () => {
    const target = makeLayer('b', { x: 0, y: 50 })
    // The target lies straight below, which is 90 degrees with y pointing down, plus the offset of
    // 5.
    expect(
      valueAt('rotation', 0, [{ type: 'look-at', sourceItemId: 'b', angleOffset: 5 }], { others: [target] }),
    ).toBeCloseTo(95)
    const corner = (x: number, y: number) => ({ position: [x, y], inHandle: [0, 0], outHandle: [0, 0] })
    const path = makeLayer(
      'p',
      { x: 10 },
      { shapeType: 'path', pathClosed: false, pathVertices: [corner(0, 0), corner(1, 0), corner(1, 1)] },
    )
    const follow = {
      ...({ type: 'follow-path', targetProperty: 'position', pathItemId: 'p' } as const),
      progress: 0,
      orientToPath: true,
      angleOffset: 0,
    }
    const lanes: Lanes = {
      [behaviourProgressKey('b0')]: [
        [0, 0],
        [10, 100],
      ],
    }
    expect(valueAt('position', 0, [follow], { others: [path], lanes })).toEqual({ x: -40, y: -50 })
    expect(valueAt('position', 10, [follow], { others: [path], lanes })).toEqual({ x: 60, y: 50 })
    // Frame 8 is past the corner, on the side that runs downwards. The turn shows in `rotation`
    // although the behaviour targets `position`.
    expect(valueAt('rotation', 8, [follow], { others: [path], lanes })).toBeCloseTo(90)
    const read = (_id: string, property: string) =>
      Number({ layerScale: 1, width: 1, height: 1 }[property] ?? 0)
    // Two sides give 2 × 16 + 1 points; with `pathClosed` undefined the closing side counts too,
    // giving 3 × 16 + 1.
    expect(followPathPoints(path, read)).toHaveLength(33)
    expect(followPathPoints({ ...path, pathClosed: undefined } as TimelineItem, read)).toHaveLength(49)
  })

  it('rise with the sound from the low to the high level', () => {
    const audio = { type: 'audio', source: 'mix', lowDb: -40, highDb: 0, min: 1, max: 5 } as const
    const session = createEvaluationSession()
    session.audioBehaviourEnvelopes = new Map([
      [behaviourEnvelopeKey('a', 'b0'), new Float32Array([-60, -20, 6])],
    ])
    // −60 dB clamps to the low end, −20 is halfway and gives 1 + 4 × 0.5 = 3, 6 clamps to the high
    // end, and frame 3 is past the envelope and so silent.
    expect([0, 1, 2, 3].map((frame) => valueAt('rotation', frame, [audio], { session }))).toEqual([
      1, 3, 5, 1,
    ])
  })
})

describe('spring steps', () => {
  const constants = { stiffness: 100, damping: 20, mass: 1 }

  it('stand still in no time and stick without stiffness', () => {
    expect(springFollowStep(3, 4, 10, 0, constants)).toEqual([3, 4])
    expect(springFollowStep({ x: 1, y: 2 }, 0, { x: 5, y: 6 }, 1, { ...constants, stiffness: 0 })).toEqual([
      { x: 5, y: 6 },
      { x: 0, y: 0 },
    ])
  })

  it('give the same in one step as in many', () => {
    // Critical damping is 2 × √(100 × 1) = 20, so these swing, just settle and creep.
    for (const damping of [4, 20, 50]) {
      const [once] = springFollowStep(0, 0, 10, 0.2, { ...constants, damping })
      let state = springFollowStep(0, 0, 10, 0.1, { ...constants, damping })
      state = springFollowStep(state[0], state[1], 10, 0.1, { ...constants, damping })
      expect(state[0]).toBeCloseTo(once as number, 6)
    }
  })
})
