/*
 * Runs links, expressions, behaviours and procedural motion against the real stores, from setting
 * them up to baking them into keys. The expression engine is loaded once, while the timeline is
 * filled anew for each test. Refusals are checked through the undo stack and the keyframe store,
 * as a refused edit must leave neither a step nor a changed record. Generators are run to their
 * end at once by small helpers, so most tests stay synchronous.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { loadExpressionEngine } from '@/animation/drivers/expressions'
import { makeKeyframes, makeLayer } from '@/animation/values/layer-fixture'
import { registerGpuEffects } from '@/document/core/effect-registry'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { LayerBehaviour, PropertyLink } from '@/document/records'
import { editingPorts } from '../ports'
import { setTransformParentForItems } from '../structure/parents'
import {
  bakeBehaviours,
  bakeMotionToKeyframes,
  bakePropertyExpression,
  removeAudioPulse,
  resetPropertiesToDefaults,
  sampleExpression,
} from './bakes'
import { currentEvaluationContext } from './evaluation-context'
import { removeDirectPropertyLink, setDirectPropertyLink, setPropertyExpression } from './property-drivers'

const canvas = { width: 1000, height: 1000, fps: 30 }

// Expressions are evaluated synchronously later on, so the engine has to be ready before the first
// test.
beforeAll(async () => void (await loadExpressionEngine()))
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A has four frames and starts at 30. Expressions read the time of the timeline, so at 30 frames
  // a second its first frame is at 1 second, not 0.
  fillTimeline({
    items: [makeLayer('A', {}, { durationInFrames: 4, from: 30 }), makeLayer('B')],
    keyframes: [makeKeyframes('B', { opacity: [[0, 0.5]] })],
  })
})

/**
 * Samples and writes in one call; an error from the sampling comes back unchanged.
 */
const bakeExpression = (itemId: string, property: string) =>
  bakePropertyExpression(itemId, property, runAtOnce(sampleExpression(itemId, property)))
const sampleBehaviours = (itemId: string) => runAtOnce(bakeBehaviours(itemId))
const container = (id: string) => KeyframesStore.getState().getKeyframesForItem(id)
const steps = () => HistoryStore.getState().undoStack.map((entry) => entry.type)

describe('property links', () => {
  // Source and target are the same property unless `fields` says otherwise.
  const link = (targetProperty: string, sourceItemId: string, fields: Partial<PropertyLink> = {}) =>
    ({
      type: 'link',
      targetProperty,
      sourceItemId,
      sourceProperty: targetProperty,
      enabled: true,
      timeOffsetFrames: 0,
      ...fields,
    }) as PropertyLink

  it('close no loop while they are on', () => {
    setDirectPropertyLink('A', link('opacity', 'B'))
    // A already follows B, so this link would close a loop. It is refused, and the stack keeps its
    // single step.
    setDirectPropertyLink('B', link('opacity', 'A'))
    expect(steps()).toEqual(['SET_DIRECT_PROPERTY_LINK'])
    // The same link is accepted while it is off, since it then drives nothing.
    setDirectPropertyLink('B', link('opacity', 'A', { enabled: false }))
    expect(container('B')?.propertyLinks).toHaveLength(1)
    removeDirectPropertyLink('A', 'opacity')
    // The second removal finds no link and records nothing. Two links set and one removed make the
    // three steps.
    removeDirectPropertyLink('A', 'opacity')
    expect(container('A')?.propertyLinks).toEqual([])
    expect(steps()).toHaveLength(3)
  })

  it('do not repeat the motion of a parent', () => {
    setTransformParentForItems({ childItemIds: ['A'], parentItemId: 'B', frame: 30, canvas })
    // A already turns with its parent B, and a rotation link to B would apply that turn twice. The
    // refusal does not even create a keyframe record for A.
    setDirectPropertyLink('A', link('rotation', 'B'))
    expect(container('A')).toBeUndefined()
    // An opacity link to the same parent is accepted.
    setDirectPropertyLink('A', link('opacity', 'B'))
    expect(container('A')?.propertyLinks).toHaveLength(1)
  })
})

describe('expressions', () => {
  const set = (itemId: string, targetProperty: string, source: string) =>
    setPropertyExpression(itemId, { type: 'expression', targetProperty, source, enabled: true })

  it('do not read themselves', () => {
    set('A', 'rotation', 'thisComp.layer("B").transform.rotation')
    // The loop runs through the source text of both expressions: A reads B, and B would read A.
    set('B', 'rotation', 'thisComp.layer("A").transform.rotation')
    expect(steps()).toEqual(['SET_PROPERTY_EXPRESSION'])
  })

  it('become one key a frame and stay, turned off', () => {
    // At frame 30 the time is 1 second, which gives 30. Each further frame adds 1/30 second and so
    // 1 degree.
    set('A', 'rotation', 'time * 30')
    set('A', 'position', '[time * 30, 5]')
    expect(bakeExpression('A', 'rotation').ok).toBe(true)
    expect(bakeExpression('A', 'position').ok).toBe(true)
    const keys = container('A')?.properties.find((lane) => lane.property === 'rotation')?.keyframes
    // Values are rounded because 31 / 30 × 30 need not come out as exactly 31.
    expect(keys?.map((key) => [key.frame, Math.round(Number(key.value))])).toEqual([
      [0, 30],
      [1, 31],
      [2, 32],
      [3, 33],
    ])
    // The array result goes into the vector lane for position, with one key for each of the four
    // frames.
    const position = container('A')?.vectorProperties?.[0]?.keyframes
    expect(position?.map((key) => key.frame)).toEqual([0, 1, 2, 3])
    // Both expressions are still stored, so they could be turned on again.
    expect(container('A')?.expressions?.map((entry) => entry.enabled)).toEqual([false, false])
  })

  it('follow the sound of the open timeline', () => {
    // The level at each frame is minus its number, which shows the frame that was read. The 34
    // entries reach just to the last frame of A, 33.
    const levels = new Map([['mix', Float32Array.from({ length: 34 }, (_, frame) => -frame)]])
    // The port is shared by all tests, so the former function is kept here and put back after the
    // bake.
    const silent = editingPorts.followSoundLevels
    editingPorts.followSoundLevels = () => () => levels
    set('A', 'rotation', 'audioLevel()')
    const { samples } = bakeExpression('A', 'rotation') as { samples: { value: number }[] }
    editingPorts.followSoundLevels = silent
    // Samples start at -30, so the level is looked up by timeline frame and not by clip frame.
    expect(samples.map(({ value }) => value)).toEqual([-30, -31, -32, -33])
  })

  it('that fail bake nothing', () => {
    // The frames of A are at 1, 1.033, 1.067 and 1.1 seconds. The third, frame 2, is the first
    // beyond 1.05 and reads the missing name.
    set('A', 'rotation', 'time > 1.05 ? missing.value : 1')
    const before = container('A')
    const result = bakeExpression('A', 'rotation')
    expect(result.ok ? '' : result.error).toMatch(/^The expression fails at frame 2: /)
    // The very same object shows that the two good samples before the failure were not written.
    expect(container('A')).toBe(before)
    // A property without an expression is an error as well, not an empty bake.
    expect(bakeExpression('A', 'x')).toEqual({ ok: false, error: 'x has no expression to bake.' })
  })
})

describe('behaviours', () => {
  // The source is layer A, the layer these are put on, because only following on the same layer
  // can block a bake.
  const spring = (targetProperty: string, sourceProperty: string) =>
    ({
      id: targetProperty,
      type: 'spring-follow',
      targetProperty,
      enabled: true,
      sourceItemId: 'A',
      sourceProperty,
      stiffness: 120,
      damping: 12,
      mass: 1,
    }) as LayerBehaviour

  it('are sampled at every frame of their clip', () => {
    const wave = {
      type: 'oscillate',
      targetProperty: 'rotation',
      wave: 'square',
      decay: 0,
      phase: 0,
    } as const
    KeyframesStore.getState()._replaceBehaviours('A', [
      { ...wave, id: 'w', enabled: true, amplitude: 20, frequency: 7.5 },
    ])
    const result = sampleBehaviours('A')
    // One value for each of the four frames; the test of `ok` also narrows the type of the result.
    expect(result.ok && result.samples.get('rotation')).toHaveLength(4)
    // B has a keyframe record for its opacity but no behaviours, and answers the same way as a
    // layer without a record would.
    expect(sampleBehaviours('B')).toEqual({ ok: false, error: 'The layer has no behaviours to bake.' })
  })

  it('that follow another moving property wait for it', () => {
    // Rotation springs after x while x springs after y. Since x is driven, rotation cannot be
    // sampled first; y is not driven and holds nothing up.
    KeyframesStore.getState()._replaceBehaviours('A', [spring('rotation', 'x'), spring('x', 'y')])
    expect(sampleBehaviours('A')).toEqual({
      ok: false,
      error: 'rotation follows x, which a behaviour or link also drives; bake x first.',
    })
  })
})

describe('procedural motion', () => {
  const item = (id: string) => ItemsStore.getState().itemById.get(id)!

  it('becomes keys', async () => {
    // Opacity is cleared without new keys, while x gets one key.
    const plan = {
      clearProperties: ['opacity'],
      clearMotionModifiers: true,
      clearMotionLayers: false,
      clearAudioPulseEffectIds: [],
      keyframes: [{ itemId: 'B', property: 'x', frame: 0, value: 3 }],
    }
    const baked = await bakeMotionToKeyframes(function* () {
      yield
      return [
        { ...plan, itemId: 'B' },
        { ...plan, itemId: 'gone' },
      ]
    })
    expect(baked).toBe(1)
    // The cleared opacity lane stays in place with no keys, and the x lane is added after it.
    expect(container('B')?.properties.map((lane) => lane.keyframes.length)).toEqual([0, 1])
  })

  it('loses its beat pulses only where one beats', () => {
    const effect = { type: 'gpu-effect', gpuEffectType: 'glow', params: {} } as const
    // Only `enabled` matters to the code under test, so the cast leaves out the other fields of a
    // pulse.
    const pulse = (enabled: boolean) => ({ audioPulse: { enabled } as never })
    // The position in the list serves as the id, so expected entries can be built by the same
    // helper.
    const entries = (...pulses: object[]) => pulses.map((fields, at) => ({ id: `${at}`, effect, ...fields }))
    ItemsStore.getState()._updateItems([
      ['A', { effects: entries(pulse(true), pulse(false)) }],
      ['B', { effects: entries(pulse(false)) }],
    ])
    expect(removeAudioPulse(['A', 'B'])).toBe(1)
    // The enabled pulse on A takes the disabled one beside it along. B has only a disabled pulse
    // and is not counted.
    expect(item('A').effects).toEqual(entries({}, {}))
  })
})

it('plans a reset for parameters that have a default and differ from it', () => {
  const param = { type: 'number', label: '', default: 4 }
  // Both parameters have a default of 4. The effect below has a radius of 9, which differs, and an
  // angle of 4, which does not.
  registerGpuEffects([{ id: 'test-blur', params: { radius: param, angle: param } } as never])
  const effect = { type: 'gpu-effect' as const, gpuEffectType: 'test-blur', params: { radius: 9, angle: 4 } }
  // Property names of effects carry the type, the id of the effect and the parameter, parted by
  // colons.
  const key = (param: string) => `effect:test-blur:e:${param}`
  const reset = (...properties: string[]) => resetPropertiesToDefaults([{ id: 'e', effect }], properties)
  // `x` is not an effect property and `gone` is not a parameter of this effect, so both drop out.
  // The update carries the unchanged angle along with the new radius.
  expect(reset('x', key('radius'), key('gone'))).toEqual({
    resettableProperties: [key('radius')],
    effectUpdates: [{ effectId: 'e', effect: { ...effect, params: { radius: 4, angle: 4 } } }],
  })
  // A parameter already at its default still counts as resettable, but leaves no update to apply.
  expect(reset(key('angle'))).toEqual({ resettableProperties: [key('angle')], effectUpdates: [] })
})

it('keeps the evaluation context until a store changes', () => {
  // Compared by identity: two reads with no change between them give the same object, and setting
  // the markers makes the next read build a new one.
  const context = currentEvaluationContext()
  expect(currentEvaluationContext()).toBe(context)
  MarkersStore.getState().setMarkers([])
  expect(currentEvaluationContext()).not.toBe(context)
})
