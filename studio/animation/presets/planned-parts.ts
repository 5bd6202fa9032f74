/*
 * Turns what a preset generates into parts that a layer can store. Scalar keys and behaviours are
 * fitted to the lanes that the layer has: where it keys position as a point, x and y are joined.
 * Effects become an entry and keys that share one id, with the strength applied around the value
 * at rest. Inputs are left unchanged, and results carry the source of the application.
 */
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { effectPropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { newId } from '@/base/ids'
import type {
  EffectEntry,
  LayerBehaviour,
  PresetSource,
  VectorKeyframe,
  VectorLane,
} from '@/document/records'
import { VECTOR_COMPONENTS } from '../properties/vector-components'
import type {
  GeneratedEffectKey,
  NewBehaviour,
  PlannedKey,
  PresetContext,
  PresetEffect,
  PresetSlot,
} from './records'

const FOLDED = ['position', 'scale'] as const

/** Keys of x, y, width and height as points, where the layer keys its position or scale so. */
export function foldVectorKeys(
  keys: readonly PlannedKey[],
  context: PresetContext,
): { keys: PlannedKey[]; vectorKeys: VectorLane[] } {
  let left = [...keys]
  const vectorKeys: VectorLane[] = []
  for (const property of FOLDED) {
    if (!context.vectorLanes[property]) continue
    const [first, second] = VECTOR_COMPONENTS[property]
    const folded = left.filter((key) => key.property === first || key.property === second)
    if (folded.length === 0) continue
    left = left.filter((key) => !folded.includes(key))
    // One point per frame on which either component has a key.
    const frames = [...new Set(folded.map((key) => key.frame))].sort((a, b) => a - b)
    const keyframes = frames.map((frame): VectorKeyframe => {
      // The first match wins, whereas inOrder keeps the last. Double keys on a frame must be
      // settled before folding if the later one is to count.
      const keyOf = (component: string) =>
        folded.find((key) => key.frame === frame && key.property === component)
      const partOf = (component: typeof first | typeof second) => {
        // A component without a key on this frame takes the layer's pose there, so the point does
        // not pull it elsewhere.
        const value = Number(keyOf(component)?.value ?? context.poseAt(frame)[component])
        if (property === 'position') return value
        const size = context.base[component]
        // Scale is stored in percent of the base size: 600 on a base of 400 gives 150. A base of 0
        // cannot be divided by and counts as 100.
        return size === 0 ? 100 : (value / size) * 100
      }
      // One of the two exists, as the frame came from these keys. If both do, the easing of the
      // first component holds for the point.
      const { easing, easingConfig, source } = (keyOf(first) ?? keyOf(second))!
      return {
        id: newId(),
        frame,
        value: { x: partOf(first), y: partOf(second) },
        easing,
        ...(easingConfig && { easingConfig }),
        source,
      }
    })
    vectorKeys.push({ property, keyframes })
  }
  return { keys: left, vectorKeys }
}

/** The preset's behaviours as the layer can have them, in the strength that was asked for. */
export function planBehaviours(
  behaviours: readonly NewBehaviour[],
  source: PresetSource,
  intensity: number,
  context: PresetContext,
): LayerBehaviour[] {
  const moving = new Set<string>()
  const fitting = behaviours.flatMap((behaviour): NewBehaviour[] => {
    const { targetProperty, type } = behaviour
    if (!context.vectorLanes.position || (targetProperty !== 'x' && targetProperty !== 'y'))
      return [behaviour]
    // One behaviour of a kind moves the whole point.
    if (moving.has(type)) return []
    moving.add(type)
    return [{ ...behaviour, targetProperty: 'position' }]
  })
  return fitting.map((behaviour) => {
    const entry = { ...behaviour, id: makeId(context), presetSource: source } as LayerBehaviour
    // Other kinds pass without regard to the intensity.
    if (entry.type !== 'oscillate' && entry.type !== 'wiggle') return entry
    const { amplitude } = entry
    const scaled =
      typeof amplitude === 'number'
        ? amplitude * intensity
        : { x: amplitude.x * intensity, y: amplitude.y * intensity }
    return { ...entry, amplitude: scaled }
  })
}

/** By frame; of two keys of a property on one frame the later one stays. */
export function inOrder(keys: readonly PlannedKey[]): PlannedKey[] {
  // A repeated property and frame overwrites the earlier entry in the map.
  const kept = new Map(keys.map((key) => [`${key.property}@${key.frame}`, key]))
  return [...kept.values()].sort((a, b) => a.frame - b.frame)
}

interface EffectPlan {
  slot: PresetSlot
  /**
   * Moves a generated frame to its place in the plan.
   */
  retime(frame: number): number
  intensity: number
  source: PresetSource
  context: PresetContext
}

/** Nothing where the preset gives no keys. */
export function planEffect(
  effect: PresetEffect,
  generated: readonly GeneratedEffectKey[],
  { slot, retime, intensity, source, context }: EffectPlan,
): { entry: EffectEntry; keys: PlannedKey[] } | undefined {
  if (generated.length === 0) return undefined
  const { gpuEffectType, params, ranges } = effect
  // The id is part of the property keys below, so the entry and its keys belong together.
  const id = makeId(context)
  const restOf = (param: string) => {
    // An entrance comes to rest at its last key, whatever the effect starts from.
    const settled = slot === 'in' ? generated.findLast((key) => key.param === param)?.value : params[param]
    return typeof settled === 'number' ? settled : 0
  }
  const keys = generated.map(({ param, value, ...key }): PlannedKey => {
    const base = restOf(param)
    const { min, max } = ranges[param] ?? { min: Number.NEGATIVE_INFINITY, max: Number.POSITIVE_INFINITY }
    // The distance from rest is scaled, then held in range. With rest 0 and a key of 40, an
    // intensity of 0.5 gives 20, while 1.5 gives 60 and is cut to 50.
    return {
      ...key,
      property: effectPropertyKey(gpuEffectType, id, param),
      frame: retime(key.frame),
      value: Math.min(max, Math.max(min, base + (value - base) * intensity)),
      source,
    }
  })
  const entry: EffectEntry = {
    id,
    enabled: true,
    effect: { type: 'gpu-effect', gpuEffectType, params: { ...params } },
    source,
  }
  // Retiming can bring two keys onto one frame; the later one then stays.
  return { entry, keys: inOrder(keys) }
}

export function withinLimits(property: string, value: number): number {
  // A property without known limits passes unchanged.
  const [low, high] = propertyDefinition(property)?.limits ?? [
    Number.NEGATIVE_INFINITY,
    Number.POSITIVE_INFINITY,
  ]
  return Math.min(high, Math.max(low, value))
}

export function makeId(context: PresetContext): string {
  return context.newId?.() ?? newId()
}
