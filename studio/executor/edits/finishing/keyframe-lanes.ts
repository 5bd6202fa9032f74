/*
 * Finds out which lane a keyframe operation may touch and what its keys hold. laneToEdit resolves
 * the clip, turns away properties whose keys would be hidden by a link or a competing lane, and
 * classifies the rest as discrete, colour, vector or number. Its result carries what the value
 * checks need, such as limits or the discrete definition. Removal skips the tests that ask whether
 * the layer still has the setting, and laneKeys reads the keys themselves from the store.
 */
import {
  type DiscretePropertyDefinition,
  discretePropertyDefinition,
} from '@quobrix/agent-core/catalogue/discrete-properties'
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import {
  colorPropertyReader,
  propertyLimits,
  propertyMatches,
} from '@/animation/properties/animatable-properties'
import {
  isVectorProperty,
  VECTOR_COMPONENTS,
  vectorPropertyOf,
} from '@/animation/properties/vector-components'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, TimelineItem, VectorProperty } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { fontOptionsOf } from '@/text/fonts/catalogue'
import { refuseInvalid } from '../../core/errors'
import { editableClip } from '../edit-targets'
import { refuseField } from '../refusals'
import { drivenPropertyRefusal } from './driven-properties'

type KeyframeOperation = Extract<FinishingOperation, { type: 'set_keyframes' | 'remove_keyframes' }>

/** What the keys of a lane hold. */
export type LaneValues =
  | { kind: 'discrete'; definition: DiscretePropertyDefinition }
  | { kind: 'vector'; property: VectorProperty }
  | { kind: 'color' }
  | { kind: 'number'; limits: readonly [min: number, max: number] }

const MAX_LISTED_AXES = 20
const UNLIMITED = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY] as const

/** The lane that an operation works on; refused where its keys would not be what moves the property. */
export function laneToEdit({ type, itemId, property }: KeyframeOperation): {
  item: TimelineItem
  values: LaneValues
} {
  const item = editableClip(itemId)
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  if (isVectorProperty(property)) {
    // Links are refused for removal as well as for setting; the test for keyed parts concerns
    // setting alone, so the vector's own keys can be removed while a part has keys.
    refuseLinked(keyframes, property)
    if (type === 'set_keyframes') refuseKeyedParts(keyframes, property)
    return { item, values: { kind: 'vector', property } }
  }
  // The reverse case: a single component cannot be edited while its vector has a lane. This holds
  // for removal too, as the keys belong to the vector.
  const vector = vectorPropertyOf(property)
  if (vector && findKeyframeLane(keyframes, vector)) {
    refuseInvalid(
      `${property} of this layer is keyed as a part of ${vector}. Key ${vector}, or remove its keyframes first.`,
    )
  }
  refuseLinked(keyframes, property)
  // Keys can be added to an existing time remap but cannot start one, so a lane without keys is
  // refused.
  if (type === 'set_keyframes' && property === 'timeRemap' && laneKeys(item.id, property).length === 0) {
    refuseInvalid('This clip has no time remap to key: give it one with set_time_remap of edit_timeline.')
  }
  return { item, values: laneValues(item, property, type === 'remove_keyframes') }
}

/**
 * Looks through the scalar, vector and discrete lanes alike, so callers need not know the kind. An
 * item without keyframes or a property without a lane gives an empty list. The store is asked on
 * each call, so a call after a write sees its result.
 */
export function laneKeys(itemId: string, property: string): readonly { id: string; frame: number }[] {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(itemId)
  const { properties = [], vectorProperties = [], discreteProperties = [] } = keyframes ?? {}
  const lanes = [...properties, ...vectorProperties, ...discreteProperties]
  return lanes.find((lane) => lane.property === property)?.keyframes ?? []
}

/** Keys can go whose setting is gone already. */
function laneValues(item: TimelineItem, property: string, isRemoval: boolean): LaneValues {
  // Discrete definitions are tried first, then colours; whatever neither knows is taken for a
  // number. The layer type is tested for discrete properties even on removal.
  const definition = discretePropertyDefinition(property)
  if (definition) {
    if (definition.appliesTo.includes(item.type)) return { kind: 'discrete', definition }
    refuseInvalid(`The ${property} property does not animate on ${item.type} layers.`)
  }
  const color = colorPropertyReader(property)
  if (color) {
    if (!isRemoval) checkColor(item, property, color)
    return { kind: 'color' }
  }
  // Removal writes no value, so it needs no limits and skips the refusals that come with looking
  // them up.
  return { kind: 'number', limits: isRemoval ? UNLIMITED : numberLimits(item, property) }
}

function checkColor(
  item: TimelineItem,
  property: string,
  { appliesTo, read }: NonNullable<ReturnType<typeof colorPropertyReader>>,
): void {
  // The type is tested before the colour is read, so a wrong kind of layer is told so instead of
  // being sent to set a colour that it cannot animate. The hint helps when a clip was named where
  // its caption item was meant.
  if (!appliesTo.includes(item.type)) {
    const hint = appliesTo.includes('subtitle')
      ? " Key the caption item: list_clips gives a clip's captionId."
      : ''
    refuseInvalid(`The ${property} colour does not animate on ${item.type} layers.${hint}`)
  }
  const key = parsePropertyKey(property)
  if (key?.kind === 'graphicControl' && item.type === 'graphic') {
    // The control must exist in this graphic and be of kind colour; a control of another kind with
    // the same ID does not do.
    if (!item.scene.controls.some(({ id, kind }) => id === key.controlId && kind === 'color')) {
      refuseInvalid(
        `${outsideText(item.label)} has no colour control ${key.controlId}; graphic read lists them.`,
      )
    }
  }
  // The property exists for this type of layer, but there is nothing to animate until the layer
  // has a colour. The refusal names the tool that gives one, which differs for captions.
  if (read(item) !== undefined) return
  const missing = `This layer has no ${property} colour to animate`
  const giver =
    item.type === 'subtitle'
      ? 'set_caption_style with a recipeId'
      : 'set_text_style, style_shape or set_layer_styles'
  refuseField(
    {
      code: 'not_allowed',
      pointer: '/property',
      message: `${missing}: give it one first (${giver}).`,
    },
    `${missing}.`,
  )
}

function numberLimits(item: TimelineItem, property: string): readonly [number, number] {
  const key = parsePropertyKey(property)
  // Axes leave early, because their limits come from the font and not from the property tables.
  if (key?.kind === 'fontAxis') return fontAxisLimits(item, key.tag)
  const refusal = drivenPropertyRefusal(item, property)
  if (refusal) refuseInvalid(refusal)
  // A property without known limits gets infinite bounds, so the range test can run without a
  // special case.
  return propertyLimits(item, property) ?? UNLIMITED
}

function fontAxisLimits(item: TimelineItem, tag: string): readonly [number, number] {
  if (item.type !== 'text') refuseInvalid('Font axes animate on text layers.')
  // A layer that names no family is judged by the default text font.
  const family = item.fontFamily ?? textDefaults.fontFamily
  const { axes } = fontOptionsOf(family)
  const axis = axes.find((candidate) => candidate.tag === tag)
  if (axis) return [axis.min, axis.max]
  const tags = axes.map((candidate) => candidate.tag)
  const missing = `${family} has no ${tag} axis.`
  // The message names the family's axes in full, while expected holds at most the first 20,
  // written as property keys: an axis tagged wght becomes fontAxis:wght. A family without axes
  // reads as none and has no expected field.
  return refuseField(
    {
      code: 'not_allowed',
      pointer: '/property',
      message: `${missing} Its axes: ${tags.join(', ') || 'none'}.`,
      ...(tags.length > 0 && {
        expected: tags
          .slice(0, MAX_LISTED_AXES)
          .map((name) => `fontAxis:${name}`)
          .join(', '),
      }),
    },
    missing,
  )
}

function refuseLinked(keyframes: ItemKeyframes | undefined, property: string): void {
  const links = keyframes?.propertyLinks ?? []
  // A disabled link drives nothing and is passed over.
  if (!links.some((link) => link.enabled && propertyMatches(link.targetProperty, property))) return
  refuseInvalid(
    `${property} follows a property link, so keyframes would have no effect. Remove the link with set_property_link first.`,
  )
}

/** The keys of a single number hide what the vector gives it. */
function refuseKeyedParts(keyframes: ItemKeyframes | undefined, property: VectorProperty): void {
  // One keyed component is enough to refuse; with x and y as parts, scalar keys on x alone would
  // already hide half of the vector.
  const keyed = VECTOR_COMPONENTS[property].find(
    (part) => findKeyframeLane(keyframes, part)?.kind === 'scalar',
  )
  if (!keyed) return
  refuseInvalid(
    `${keyed} of this layer has keyframes of its own, which would hide those of ${property}. Key ${VECTOR_COMPONENTS[property].join(' and ')} instead, or remove them first.`,
  )
}
