/*
 * Describes the settings that each type of behaviour has, and reads and changes them without
 * altering the object passed in. One table lists numeric fields with their limits, the other lists
 * fields with named values, and an editor can build its rows from both. Fields are reached by key
 * at run time, past the checks of the union type, so keys should come from these tables or from
 * layerFieldOf.
 */
import { isVectorProperty } from '@/animation/properties/vector-components'
import type { TextIn } from '@/base/translate'
import type { BehaviourAmount, LayerBehaviour } from '@/document/records'

export type BehaviourType = LayerBehaviour['type']
type FieldName = TextIn<'editor.behaviours.fields'>

/** A number of a behaviour; a `pair` has two of them where the behaviour moves a pair. */
export interface BehaviourField {
  key: FieldName
  min?: number
  max?: number
  step: number
  pair?: boolean
}

/**
 * Sets no limits. Wiggle adds a minimum of 0 to its amplitude, while inertia has a single number
 * under the same key.
 */
const amount = (key: FieldName): BehaviourField => ({ key, step: 1, pair: true })
const angle: BehaviourField = { key: 'angleOffset', min: -36000, max: 36000, step: 1 }
const frequency: BehaviourField = { key: 'frequency', min: 0, max: 1000, step: 0.1 }
const decay: BehaviourField = { key: 'decay', min: 0, max: 1000, step: 0.1 }

/**
 * The record type demands an entry for every behaviour type, so a new one won't compile until it
 * is listed here. The order within a list is the order of the rows.
 */
export const BEHAVIOUR_FIELDS: Record<BehaviourType, readonly BehaviourField[]> = {
  oscillate: [amount('amplitude'), frequency, { key: 'phase', min: -36000, max: 36000, step: 1 }, decay],
  wiggle: [
    { ...amount('amplitude'), min: 0 },
    frequency,
    { key: 'octaves', min: 1, max: 10, step: 1 },
    { key: 'octaveMultiplier', min: 0, max: 1, step: 0.05 },
    { key: 'seed', min: 0, max: 2147483647, step: 1 },
  ],
  inertia: [{ key: 'amplitude', min: -1000, max: 1000, step: 0.01 }, frequency, decay],
  bounce: [
    { key: 'elasticity', min: 0, max: 1, step: 0.05 },
    { key: 'gravity', min: 0, max: 100_000, step: 100 },
    { key: 'maxBounces', min: 1, max: 100, step: 1 },
  ],
  'spring-follow': [
    { key: 'stiffness', min: 0, max: 100_000, step: 1 },
    { key: 'damping', min: 0, max: 100_000, step: 1 },
    { key: 'mass', min: 0.001, max: 1000, step: 0.1 },
    amount('offset'),
  ],
  'look-at': [angle],
  'follow-path': [{ key: 'progress', min: 0, max: 100, step: 1 }, angle],
  audio: [
    { key: 'lowDb', min: -240, max: 240, step: 1 },
    { key: 'highDb', min: -240, max: 240, step: 1 },
    amount('min'),
    amount('max'),
    { key: 'attack', min: 0, max: 60, step: 0.01 },
    { key: 'release', min: 0, max: 60, step: 0.01 },
  ],
}

/** Fields with a few named values. */
export const BEHAVIOUR_CHOICES: Partial<
  Record<BehaviourType, { readonly [Field in FieldName]?: readonly TextIn<'editor.behaviours.options'>[] }>
> = {
  oscillate: { wave: ['sine', 'triangle', 'square', 'sawtooth'] },
  audio: { source: ['mix', 'item'], band: ['full', 'low', 'mid', 'high'] },
}

/** The field that names the layer which the behaviour reads. */
export function layerFieldOf(behaviour: LayerBehaviour): 'sourceItemId' | 'pathItemId' | null {
  switch (behaviour.type) {
    case 'spring-follow':
    case 'look-at':
      return 'sourceItemId'
    case 'follow-path':
      return 'pathItemId'
    case 'audio':
      // With any other source the behaviour names no layer, even if an id is still stored.
      return behaviour.source === 'item' ? 'sourceItemId' : null
    default:
      return null
  }
}

/** What the behaviour may move, of all that the layer offers. */
export function allowedTargets(type: BehaviourType, offered: readonly string[]): readonly string[] {
  // Fixed, whether or not the layer offers it.
  if (type === 'look-at') return ['rotation']
  return type === 'follow-path' ? ['position'] : offered
}

/** Pairs become single numbers where the new property is one. */
export function retargetBehaviour(behaviour: LayerBehaviour, targetProperty: string): LayerBehaviour {
  const moved = { ...behaviour, targetProperty }
  if (isVectorProperty(targetProperty)) return moved
  const pairs = BEHAVIOUR_FIELDS[behaviour.type].filter(({ pair }) => pair)
  // Each step works on the result of the last, so both pairs of an audio behaviour, min and max,
  // are reduced. An offset of { x: 10, y: 4 } becomes 10 and the y is lost; plain numbers pass
  // unchanged.
  return pairs.reduce((next, { key }) => {
    const value = fieldValue(next, key)
    return typeof value === 'object' ? withField(next, key, value.x) : next
  }, moved)
}

export function fieldValue(behaviour: LayerBehaviour, key: string): BehaviourAmount {
  // An absent field reads as 0, even one that would hold an id or a named value, so callers that
  // want text must allow for it.
  return (behaviour as LayerBehaviour & Record<string, BehaviourAmount | undefined>)[key] ?? 0
}

export function withField(behaviour: LayerBehaviour, key: string, value: unknown): LayerBehaviour {
  return { ...behaviour, [key]: value }
}
