/*
 * Creates layer behaviours with default settings, checks a behaviour against the layer it sits on,
 * and turns the states of a group into keyframes. Creation and checking both hinge on whether the
 * target is a vector: creation then gives `{ x, y }` amounts, and the check refuses points on a
 * plain number. The group states are handled apart from the behaviours: their changes are walked
 * in list order, the property is read in the state before and after each, and a pair of keys is
 * written where the two differ. None of the functions changes its inputs.
 */
import type { Point } from '@/base/geometry'
import type {
  BehaviourAmount,
  GroupStateLayer,
  GroupStates,
  Keyframe,
  LayerBehaviour,
  TimelineItem,
} from '@/document/records'
import { animatablePropertiesOf } from '../properties/animatable-properties'
import { propertyAccess } from '../properties/property-access'
import { isVectorProperty, VECTOR_COMPONENTS } from '../properties/vector-components'
import type { Lane } from '../records'

type BehaviourType = LayerBehaviour['type']

/** Where a new behaviour of the type goes when the layer offers several properties. */
const USUAL_TARGETS: Record<BehaviourType, string> = {
  oscillate: 'position',
  wiggle: 'position',
  inertia: 'position',
  bounce: 'position',
  'spring-follow': 'position',
  'look-at': 'rotation',
  'follow-path': 'position',
  audio: 'scale',
}

/** A new behaviour with its defaults; `layers` are those that it may follow. */
export function createBehaviour(
  type: BehaviourType,
  id: string,
  properties: readonly string[],
  layers: readonly TimelineItem[],
): LayerBehaviour {
  const targetProperty = targetOf(type, properties)
  const head = { id, targetProperty, enabled: true }
  // A vector target gets the same amount on both axes: 20 becomes `{ x: 20, y: 20 }` for
  // `position`, and stays 20 for a plain number.
  const amount = (value: number): BehaviourAmount =>
    isVectorProperty(targetProperty) ? { x: value, y: value } : value
  // The first layer on offer becomes the source, so the caller's order decides.
  const sourceItemId = layers[0]?.id ?? ''
  switch (type) {
    case 'oscillate':
      return { ...head, type, amplitude: amount(20), frequency: 1, phase: 0, wave: 'sine', decay: 0 }
    case 'wiggle':
      return { ...head, type, frequency: 2, amplitude: 20, octaves: 1, octaveMultiplier: 0.5, seed: 1 }
    case 'inertia':
      return { ...head, type, amplitude: 0.05, frequency: 4, decay: 2 }
    case 'bounce':
      return { ...head, type, elasticity: 0.5, gravity: 4000, maxBounces: 4 }
    case 'spring-follow':
      return { ...head, type, sourceItemId, stiffness: 120, damping: 12, mass: 1 }
    case 'look-at':
      return { ...head, type, sourceItemId, angleOffset: 0 }
    case 'follow-path': {
      // The path needs a shape layer, so it is looked for apart from `sourceItemId` and may be a
      // later entry of the list.
      const pathItemId = layers.find((layer) => layer.type === 'shape')?.id ?? ''
      return { ...head, type, pathItemId, progress: 0, orientToPath: false, angleOffset: 0 }
    }
    case 'audio':
      return {
        ...head,
        type,
        source: 'mix',
        lowDb: -48,
        highDb: 0,
        min: amount(0),
        max: amount(20),
        attack: 0.02,
        release: 0.2,
        band: 'full',
      }
  }
}

export interface BehaviourIssue {
  code: 'invalid'
  pointer: string
  message: string
}

/** What its type does not allow on this layer. */
export function checkBehaviour(
  item: TimelineItem,
  behaviour: LayerBehaviour,
  pointer: string,
): BehaviourIssue | undefined {
  // `pointer` leads to the behaviour itself; with `/behaviours/0` and the field `end` the issue
  // points at `/behaviours/0/end`.
  const issue = (field: string, message: string): BehaviourIssue => ({
    code: 'invalid',
    pointer: `${pointer}/${field}`,
    message,
  })
  const { targetProperty, type } = behaviour
  const offered = new Set(animatablePropertiesOf(item))
  // A vector is allowed only when the layer offers each of its components, since those are what
  // the list is searched for.
  const parts = isVectorProperty(targetProperty) ? VECTOR_COMPONENTS[targetProperty] : [targetProperty]
  if (!parts.every((part) => offered.has(part))) {
    return issue('targetProperty', `The ${targetProperty} property does not animate on ${item.type} layers.`)
  }
  if (!isVectorProperty(targetProperty)) {
    // Looks through the fields of whichever type this is and reports the first that holds a point.
    // The reverse, a plain number on a vector target, passes.
    const field = Object.entries(behaviour).find(([, value]) => isPoint(value))?.[0]
    if (field) return issue(field, `${targetProperty} takes a number, not [x, y].`)
  }
  // A missing start counts as 0, so an end of -1 is refused on its own. An end equal to the start
  // passes.
  if (type === 'oscillate' && behaviour.end !== undefined && behaviour.end < (behaviour.start ?? 0)) {
    return issue('end', 'The oscillation ends before it starts.')
  }
  if (type === 'audio' && behaviour.source === 'item' && !behaviour.sourceItemId) {
    return issue('sourceItemId', 'Name the clip to listen to, or take the whole mix.')
  }
  // Catches only a layer that names itself; loops through a second layer take the driver graph to
  // find.
  if ((type === 'spring-follow' || type === 'look-at') && behaviour.sourceItemId === item.id) {
    return issue('sourceItemId', 'A layer cannot follow itself.')
  }
  return undefined
}

type StateValue = number | string | Point

export interface StateKey {
  frame: number
  value: StateValue
  easing: Keyframe['easing']
}

/** The keys that move a layer's property between the states of its group; null when it stays as it is. */
export function stateAnimationKeys(
  groupStates: GroupStates,
  groupStart: number,
  layer: TimelineItem,
  property: string,
  kind: Lane['kind'],
): { itemId: string; property: string; kind: Lane['kind']; keys: StateKey[] } | null {
  const { states, changes } = groupStates
  // A state that doesn't list the layer yields an empty record, so `stateValue` falls back to the
  // layer's own value. `hasOwn` keeps inherited names from passing as layer ids.
  const valueIn = (state: GroupStates['states'][number] | undefined) =>
    stateValue(state && Object.hasOwn(state.layers, layer.id) ? state.layers[layer.id]! : {}, layer, property)
  const keys = new Map<number, StateKey>()
  let current = states[0]
  let previousEnd = Number.NEGATIVE_INFINITY
  for (const change of changes) {
    const next = states.find((state) => state.id === change.stateId)
    if (!next) continue
    // Changes count frames from the start of the group, keys from the start of the layer: group at
    // 100, change at 30 and layer at 110 give 20. The result is negative if the layer starts after
    // the change. A change that would overlap the one before waits for its end.
    const start = Math.max(groupStart + change.frame - layer.from, previousEnd)
    // At least one frame long, so that the two keys never share a frame: a duration of 0 at frame
    // 20 gives keys at 20 and 21.
    const end = start + Math.max(1, change.durationFrames)
    const from = valueIn(current)
    const to = valueIn(next)
    // Both move on before the check for equal values. A change that leaves this property alone
    // still takes up its time, and the next one starts from the right state.
    current = next
    previousEnd = end
    if (from === undefined || to === undefined || isSameValue(from, to)) continue
    // Two keys on one frame: the later one carries the easing of the next change.
    keys.set(start, { frame: start, value: from, easing: change.easing ?? 'ease-in-out' })
    // If the next change starts on this frame, its opening key replaces this one. Both hold the
    // value of the same state, so nothing jumps.
    keys.set(end, { frame: end, value: to, easing: 'linear' })
  }
  if (keys.size === 0) return null
  return { itemId: layer.id, property, kind, keys: [...keys.values()].sort((a, b) => a.frame - b.frame) }
}

function targetOf(type: BehaviourType, properties: readonly string[]): string {
  const usual = USUAL_TARGETS[type]
  // These two types keep their usual target even if the layer doesn't offer it; `checkBehaviour`
  // is what refuses it then. Other types fall back to the first property offered, so `bounce` with
  // only `opacity` on offer targets `opacity`.
  if (type === 'look-at' || type === 'follow-path' || properties.includes(usual)) return usual
  return properties[0] ?? usual
}

/** What a state doesn't name keeps the layer's own value. */
function stateValue(
  { values = {}, colors = {}, hidden }: GroupStateLayer,
  layer: TimelineItem,
  property: string,
): StateValue | undefined {
  // Hiding outranks an opacity that the same state names.
  if (property === 'opacity' && hidden) return 0
  const own = propertyAccess(property)?.read(layer)
  // An on/off value has nothing between its ends; `undefined` makes the caller skip the change.
  if (typeof own === 'boolean') return undefined
  // Each axis falls back by itself: a layer at (10, 20) in a state that names only x as 50 stands
  // at (50, 20).
  if (isPoint(own)) return { x: values.x ?? own.x, y: values.y ?? own.y }
  if (Object.hasOwn(colors, property)) return colors[property]
  return Object.hasOwn(values, property) ? values[property as 'x'] : own
}

function isSameValue(a: StateValue, b: StateValue): boolean {
  // `stateValue` builds a new point on each read, so comparing by identity would find a difference
  // every time.
  if (isPoint(a) && isPoint(b)) return a.x === b.x && a.y === b.y
  return a === b
}

function isPoint(value: unknown): value is Point {
  return typeof value === 'object' && value !== null && 'x' in value && 'y' in value
}
