/*
 * Tests the ownership rules as plain functions on hand-built layers and keys, without any store.
 * The first table fixes which field group an animated property belongs to, and the other tests use
 * those group names. Then come the three ways in which the marks are used: hand edits write them,
 * agent edits meet them as conflicts, and a rebuilt layer respects them. The end covers putting
 * animation back and loading stored marks.
 */
import { describe, expect, it } from 'vitest'
import type { ItemKeyframes, ItemOwnership, TimelineItem } from '../records'
import {
  changedFieldGroups,
  fieldGroupOf,
  manualConflicts,
  mergeGroupAnimation,
  mergeRebuiltItem,
  normalizeOwnership,
  ownershipAfterAgentEdit,
  propertyOwner,
  recordManualEdits,
  splitAnimationByGroup,
} from './ownership'
import { makeClip } from './timeline-fixture'

const byAgent: ItemOwnership = { madeByAgent: { callId: 'call' } }
/**
 * Each call builds a new item, so differences have to be found by content. The opacity sits inside
 * the transform, yet it is marked as a group of its own.
 */
const layer = (opacity: number, fields: object = {}) =>
  ({
    ...makeClip('layer', 'V1', 0, 100),
    type: 'text',
    text: 'words',
    transform: { x: 0, y: 0, width: 10, height: 10, rotation: 0, opacity },
    ...fields,
  }) as TimelineItem
/**
 * Only the opacity keys vary. The rotation lane stays the same, to show that work on one group
 * leaves the other alone.
 */
const keys = (...values: [id: string, frame: number][]): ItemKeyframes => ({
  itemId: 'layer',
  properties: [
    {
      property: 'opacity',
      keyframes: values.map(([id, frame]) => ({ id, frame, value: 1, easing: 'linear' })),
    },
    { property: 'rotation', keyframes: [{ id: 'r', frame: 0, value: 1, easing: 'linear' }] },
  ],
})

// A name with parts, such as 'gradientStop:0:color', belongs to the one field that holds the whole
// list, while 'position' covers two fields. Names without a rule stand for themselves.
// 'constructor' is such a name, although a lookup in a plain object would find an inherited member
// under it.
it.each([
  ['opacity', ['opacity']],
  ['position', ['x', 'y']],
  ['cropLeft', ['crop']],
  ['effect:gpu-blur:e1:radius', ['effects']],
  ['gradientStop:0:color', ['gradientStops']],
  ['extraStroke:1:width', ['extraStrokes']],
  ['shapeRepeater:copies', ['shapeRepeater']],
  ['pathVertex:3:inX', ['pathVertices']],
  ['counterValue', ['textCounter']],
  ['dropShadowSize', ['layerStyles']],
  ['dropShadowColor', ['layerStyles']],
  ['textColor', ['color']],
  ['fillColor', ['fillColor']],
  ['lightIntensity', ['light']],
  ['constructor', ['constructor']],
])('charges %s to %j', (property, groups) => {
  expect(fieldGroupOf(property)).toEqual(groups)
})

describe('hand edits on an agent-made layer', () => {
  const change = (ownership: ItemOwnership, before: TimelineItem, after: TimelineItem) =>
    recordManualEdits(ownership, { before, after }, ['opacity'])

  it('remember what the agent had, until it is back', () => {
    const first = change(byAgent, layer(0.5), layer(0.8))
    expect(first.manual).toEqual({ opacity: { agentValue: 0.5 } })
    const second = change(first, layer(0.8), layer(0.9))
    // The second edit starts from 0.8, which was already the person's, so the remembered 0.5 must
    // stay.
    expect(second.manual).toEqual({ opacity: { agentValue: 0.5 } })
    // With 0.5 back, nothing of the manual record is left, not even an empty one.
    expect(change(second, layer(0.9), layer(0.5))).toEqual(byAgent)
  })

  it('remember every number of the layer’s place', () => {
    const turned = (anchorZ: number) => layer(1, { transform: { ...layer(1).transform, anchorZ } })
    const edit = { before: turned(10), after: turned(40) }
    // The anchor is missing from the default layer, so the groups must come from the fields that
    // are present and not from a fixed set.
    expect(changedFieldGroups(edit.before, edit.after)).toEqual(['anchorZ'])
    expect(recordManualEdits(byAgent, edit, ['anchorZ']).manual).toEqual({ anchorZ: { agentValue: 10 } })
  })

  it('mark the keys that they touch beside the agent’s own', () => {
    const edit = (before: ItemKeyframes, after: ItemKeyframes, ownership = byAgent) =>
      recordManualEdits(
        ownership,
        { before: layer(1), after: layer(1), keyframesBefore: before, keyframesAfter: after },
        [],
        ['opacity'],
      )
    const agentKeys = keys(['a', 0], ['b', 10])
    const moved = edit(agentKeys, keys(['a', 0], ['b', 20], ['mine', 30]))
    // Key b moved from 10 to 20 and 'mine' is new, while a is unchanged and stays the agent's.
    expect(moved.manual?.opacity?.keyframeIds).toEqual(['b', 'mine'])
    // The owner is a list of key ids when only some keys are the person's, 'agent' for an unmarked
    // group, and 'person' for a layer without any ownership.
    expect(propertyOwner(moved, 'opacity')).toEqual(['b', 'mine'])
    expect(propertyOwner(moved, 'rotation')).toBe('agent')
    expect(propertyOwner(undefined, 'rotation')).toBe('person')
    // Going back to the agent's keys clears the marks, as it does for values.
    expect(edit(keys(['a', 0], ['b', 20], ['mine', 30]), agentKeys, moved)).toEqual(byAgent)
  })
})

describe('agent edits', () => {
  const ownership: ItemOwnership = {
    ...byAgent,
    manual: { opacity: { agentValue: 0.5 }, text: { agentValue: 'old' } },
  }

  it('conflict where the person was, not where a clip stands in time', () => {
    const before = layer(0.8, { ownership })
    const after = layer(0.2, { ownership, from: 50, durationInFrames: 20, label: 'new' })
    // The text is marked but did not change, and the label changed but is not marked. The new
    // start and length are no conflict either, so only the opacity remains.
    expect(manualConflicts(before, after, [])).toEqual(['opacity'])
    // Here the layers are equal, so the conflict comes from the animated properties alone, and
    // only the marked one counts.
    expect(manualConflicts(before, before, ['opacity', 'rotation'])).toEqual(['opacity'])
  })

  it('take over what they overwrite; the person’s keys that still stand stay theirs', () => {
    const edit = {
      before: layer(0.8, { ownership }),
      after: layer(0.2),
      conflicts: ['opacity'],
      animatedProperties: [],
    }
    // The agent has overwritten the opacity, so that mark goes. The text was no conflict and keeps
    // its own.
    expect(ownershipAfterAgentEdit(edit)).toEqual({ ...byAgent, manual: { text: { agentValue: 'old' } } })
    const agentAnimation = splitAnimationByGroup(keys(['a', 0]), 'opacity')
    // The person owns two keys, of which only 'mine' is still there after the agent's edit.
    const keyed = { ...byAgent, manual: { opacity: { keyframeIds: ['mine', 'gone'], agentAnimation } } }
    const after = ownershipAfterAgentEdit({
      before: layer(1, { ownership: keyed }),
      after: layer(1),
      conflicts: ['opacity'],
      animatedProperties: ['opacity'],
      keyframes: keys(['a', 5], ['mine', 9]),
    })
    // The lost id drops out, and the remembered animation becomes the agent's new one: key a at 5
    // instead of 0, without the person's key at 9.
    expect(after?.manual?.opacity).toMatchObject({
      keyframeIds: ['mine'],
      agentAnimation: { properties: [{ keyframes: [{ id: 'a', frame: 5 }] }] },
    })
  })

  it('keep the person’s fields when a layer is built anew', () => {
    const existing = layer(0.8, { ownership, text: 'mine' })
    const rebuilt = layer(0.1, { id: 'next', text: 'new', label: 'Next' })
    // Marked groups, here text and opacity, come from the existing layer, and so do its id and its
    // marks. The unmarked label follows the rebuilt one.
    expect(mergeRebuiltItem(rebuilt, existing)).toMatchObject({
      id: 'layer',
      text: 'mine',
      label: 'Next',
      transform: { opacity: 0.8 },
      ownership,
    })
  })
})

it('puts a group’s animation back beside the others', () => {
  const agent = splitAnimationByGroup(keys(['a', 0]), 'opacity')
  const merged = mergeGroupAnimation(keys(['mine', 5]), 'layer', 'opacity', agent)
  // The group's current lane, with the key 'mine', is replaced and not joined to the agent's. The
  // restored lane goes after those that were left alone.
  expect(merged.properties.map((lane) => [lane.property, lane.keyframes[0]?.id])).toEqual([
    ['rotation', 'r'],
    ['opacity', 'a'],
  ])
})

it('loads what it knows of stored marks', () => {
  // Parsed from text because JSON.parse makes '__proto__' an ordinary own key, whereas an object
  // literal would set the prototype and the case would go untested.
  const stored = JSON.parse(
    '{"madeByAgent":{"callId":"c","x":1},"protected":"yes","manual":{"opacity":{"agentValue":1},"__proto__":{"agentValue":2},"from":{"agentValue":3},"text":7}}',
  )
  // Only the opacity entry survives: 'from' is no group that can be marked, and 7 is not a record.
  // The unknown x and the 'protected' that holds a string are dropped without rejecting the rest.
  expect(normalizeOwnership(stored)).toEqual({
    madeByAgent: { callId: 'c' },
    manual: { opacity: { agentValue: 1 } },
  })
  // When nothing usable is left, the result is undefined and not an empty object.
  expect(normalizeOwnership({ manual: [] })).toBeUndefined()
})
