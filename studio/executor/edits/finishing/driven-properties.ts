/*
 * Decides whether a property of a layer can be driven, and words the refusal when it can't.
 * drivenPropertyRefusal tries its cases in order and the first that applies answers: null lets the
 * property through, a string is the message to show. What the layer's type and the layer itself
 * offer is asked before the key is searched for a part that is missing. That last step lists the
 * IDs the layer does have, so that a request can be corrected from the message alone.
 */
import { type PropertyKey, parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import {
  animatableKeysForType,
  animatablePropertiesOf,
  propertyLimits,
} from '@/animation/properties/animatable-properties'
import { isVectorProperty, VECTOR_COMPONENTS } from '@/animation/properties/vector-components'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemType, TimelineItem } from '@/document/records'
import { ownerOfProperty } from '../edit-targets'

/** What the layer's font or model has tells nothing of the layer itself. */
const OPEN_KEYS: Partial<Record<PropertyKey['kind'], ItemType>> = {
  fontAxis: 'text',
  morph: 'model',
  modelMaterial: 'model',
}

/** Why nothing can drive the property of this layer, else null. */
export function drivenPropertyRefusal(
  item: TimelineItem,
  property: string,
  behaviours = KeyframesStore.getState().getKeyframesForItem(item.id)?.behaviours,
): string | null {
  if (property === 'counterValue' && !item.textCounter) {
    return 'counterValue drives a counter; turn the counter on first with set_text_style.'
  }
  // A property may belong to a linked clip instead of this one. The message gives that clip's ID,
  // so the same request can be made there.
  const owner = ownerOfProperty(item, property)
  if (owner !== item) {
    return `${quoteOutside(item.label)} is heard through its linked clip: use the ID ${owner.id}.`
  }
  const key = parsePropertyKey(property)
  // Effect keys are settled here and never reach the lists below; having limits is what marks a
  // number setting.
  if (key?.kind === 'effect') {
    if (propertyLimits(item, property)) return null
    return `${property} is not a number setting of an effect on this layer: drive an effect's number settings (inspect_finishing lists its effects).`
  }
  if (key?.kind === 'behaviourProgress') {
    // Just the follow-path behaviours count. An ID of another behaviour type is reported as
    // missing, and a match returns null, which allows the property.
    const followed = behaviours?.filter(({ type }) => type === 'follow-path')
    return missingEntry('follow-path behaviour', key.behaviourId, followed)
  }
  // A vector property is tested by its components, and each of them must be offered. Any other
  // property is its own single part.
  const parts = isVectorProperty(property) ? VECTOR_COMPONENTS[property] : [property]
  const needs3D = missing3DSwitch(item, property)
  if (needs3D) return needs3D
  const known = animatableKeysForType(item.type)
  const offered = new Set([...known.map(({ key: name }) => name), ...animatablePropertiesOf(item)])
  // The kinds in OPEN_KEYS pass by layer type alone: a fontAxis key is accepted on a text layer
  // without a look at whether its font has that axis.
  if (parts.every((part) => offered.has(part)) || (key && OPEN_KEYS[key.kind] === item.type)) return null
  const unknown = `The ${property} property does not animate on ${item.type} layers.`
  // The message about a missing part comes first because it is more exact; the general one is used
  // when missingPart returns null.
  return missingPart(item, property) ?? `${unknown}${wayToPlace(item, property)}`
}

/** Where to turn for a place that the layer has, but that is none of its properties. */
export function wayToPlace({ type }: TimelineItem, property: string): string {
  return type === 'model' && ['x', 'y', 'position'].includes(property)
    ? ' Place a model with set_transform; to move it, let it follow a layer that moves (set_parent).'
    : ''
}

/** Why the property shows nothing on this layer yet. */
export function missing3DSwitch({ type, threeD }: TimelineItem, property: string): string | null {
  if (threeD || !animatableKeysForType(type).some(({ key, needs3D }) => needs3D && key === property))
    return null
  return `${property} needs the layer's 3D switch; turn it on with set_layer_switches first.`
}

/** Of a key that names a part which this layer lacks, with the parts that it has. */
function missingPart(item: TimelineItem, property: string): string | null {
  const key = parsePropertyKey(property)
  const missingKey = (family: string) => {
    // Keys of one family share the prefix before the colon, so the message lists the layer's own
    // keys of that family instead of everything it can animate.
    const own = animatablePropertiesOf(item).flatMap((id) => (id.startsWith(`${family}:`) ? { id } : []))
    return missingEntry('property', property, own)
  }
  switch (key?.kind) {
    case 'textAnimator': {
      if (item.type !== 'text') return null
      const { animatorId, selectorId, field } = key
      const selectors = item.textAnimators?.find(({ id }) => id === animatorId)?.selectors
      // The order runs from outside in: first the animator, then the selector if the key names
      // one. When both are there, what is missing is the field itself.
      return (
        missingEntry('text animator', animatorId, item.textAnimators) ??
        (selectorId === undefined ? null : missingEntry('selector', selectorId, selectors)) ??
        `Its text animator ${animatorId} has no ${field} yet. Set it with set_text_animators first.`
      )
    }
    case 'puppetPin':
      return missingEntry('puppet pin', key.pinId, item.puppet?.pins)
    case 'audioMix':
      return missingEntry('audio effect', key.effectId, item.audioEffects)
    case 'graphicControl':
      return item.type === 'graphic' ? missingEntry('control', key.controlId, item.scene.controls) : null
    case 'listField':
      return item.type === 'shape' ? missingKey(key.list) : null
    case 'settingField':
      return item.type === 'shape' ? missingKey(key.setting) : null
    case 'rigIk':
    case 'rigParent':
      return missingKey(key.kind)
    default:
      return null
  }
}

/**
 * Wanted p3 among p1 and p2 gives "Those it has: p1, p2."; an absent or empty list gives "none".
 * Null means that the entry exists.
 */
function missingEntry(kind: string, wanted: string, parts: readonly { id: string }[] = []): string | null {
  if (parts.some(({ id }) => id === wanted)) return null
  const known = parts.length > 0 ? parts.map(({ id }) => id).join(', ') : 'none'
  return `This layer has no ${kind} ${wanted}. Those it has: ${known}.`
}
