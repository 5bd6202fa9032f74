/*
 * Turns motion that is computed on each frame into stored keyframes, and takes the source of that
 * motion away or turns it off. Sampling is kept apart from writing: generators evaluate a clip
 * frame by frame, yielding in between, and answer samples or an error before anything is changed.
 * Expressions are then written in one history command, planned motion in one turn of the history,
 * while behaviour samples go back to the caller. Beat pulses can also be removed without a bake,
 * and resets of effect parameters are only worked out here, not applied.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { evaluatePropertyExpression } from '@/animation/drivers/expressions'
import type { MotionBakePlan } from '@/animation/drivers/motion-bakes'
import { isVectorProperty } from '@/animation/properties/vector-components'
import type { AudioEnvelopes, DrivenValue } from '@/animation/records'
import { createEvaluationSession } from '@/animation/values/evaluate-item'
import { valueBeforeExpression } from '@/animation/values/property-values'
import { groupBy } from '@/base/group-by'
import { idSeries } from '@/base/ids'
import { createLogger, newOperationId } from '@/base/logger'
import { getGpuEffect } from '@/document/core/effect-registry'
import { runHistoryCommand, runInTurn } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore, type LaneKeyframes } from '@/document/core/keyframes-store'
import { isOutsideTransitionRegion } from '@/document/core/transition-repair'
import type {
  EffectEntry,
  EffectValues,
  ItemKeyframes,
  Keyframe,
  PropertyExpression,
} from '@/document/records'
import { editableItem } from './editable-item'
import { openEvaluationSession, openExpressionContext } from './evaluation-context'

const log = createLogger('Timeline')

const NO_LAYER = 'The layer does not exist.'

interface BakeSample {
  frame: number
  value: DrivenValue
}

/**
 * The expression travels with its samples, so the bake can turn off the very one that was sampled.
 */
type ExpressionSamples =
  { ok: true; samples: BakeSample[]; expression: PropertyExpression } | { ok: false; error: string }

/** One linear key a frame, from what `sampleExpression` answered; the expression stays, turned off. */
export function bakePropertyExpression(
  itemId: string,
  property: string,
  sampled: ExpressionSamples,
): { ok: true; samples: BakeSample[] } | { ok: false; error: string } {
  // A failed sampling is handed straight on, before the history command, so it leaves no step.
  if (!sampled.ok) return sampled
  const { samples, expression } = sampled
  runHistoryCommand(
    'BAKE_PROPERTY_EXPRESSION',
    () => {
      const { _replaceLaneKeyframes, _setPropertyExpression } = KeyframesStore.getState()
      const nextId = idSeries()
      // A number fits a scalar lane and anything else a vector lane. A sample of the wrong kind
      // gets no key.
      const isOfLane = ({ value }: BakeSample) => (typeof value === 'number') !== isVectorProperty(property)
      const keyframes = samples
        .filter(isOfLane)
        .map(({ frame, value }) => ({ id: nextId(), frame, value, easing: 'linear' }))
      const kind = isVectorProperty(property) ? 'vector' : 'scalar'
      // The old keys of the lane are replaced as a whole. Turning the expression off belongs to
      // the same step, as it would otherwise still apply on top of its own baked values.
      _replaceLaneKeyframes(itemId, { kind, property, keyframes } as LaneKeyframes)
      _setPropertyExpression(itemId, { ...expression, enabled: false })
    },
    { itemId, property, frames: samples.length },
  )
  return { ok: true, samples }
}

/** What an item's behaviours give every frame of it; the caller keys that and turns them off. */
export function* bakeBehaviours(
  itemId: string,
  audioBehaviourEnvelopes?: AudioEnvelopes,
): Generator<void, { ok: true; samples: ReadonlyMap<string, DrivenValue[]> } | { ok: false; error: string }> {
  const item = editableItem(itemId)
  const keyframes = KeyframesStore.getState().getKeyframesForItem(itemId)
  if (!item) return { ok: false, error: NO_LAYER }
  const properties = behaviourTargets(keyframes)
  if (!keyframes || properties.length === 0) {
    return { ok: false, error: 'The layer has no behaviours to bake.' }
  }
  // All properties are checked before the first frame is sampled. If rotation springs after x and
  // x is itself driven, the bake stops here and names x as the one to bake first.
  for (const property of properties) {
    const followed = followedOnSameLayer(keyframes, property)
    if (followed) {
      const error = `${property} follows ${followed}, which a behaviour or link also drives; bake ${followed} first.`
      return { ok: false, error }
    }
  }
  const samples = new Map(properties.map((property): [string, DrivenValue[]] => [property, []]))
  // One map serves all frames, so what evaluation stores in it on one frame is there on the next.
  // The loop therefore has to run upwards from frame 0.
  const springs = new Map<string, unknown>()
  // A fractional duration is rounded down: 4.5 frames give samples for 0 to 3.
  for (let frame = 0; frame < Math.floor(item.durationInFrames); frame++) {
    // Gives the runner a chance to pause between frames, so a long clip need not be sampled in one
    // go.
    yield
    // Each frame gets a new session, with the envelopes of the caller added to it.
    const session = { ...createEvaluationSession(), audioBehaviourEnvelopes }
    const context = { ...openExpressionContext(item.from + frame), springs, session }
    for (const [property, values] of samples) {
      // Read without the expression of the property, so that its effect is not baked into the
      // keys.
      const value = valueBeforeExpression(item, property, context)
      // One unreadable property fails the whole bake; samples gathered so far are dropped.
      if (value === undefined) return { ok: false, error: `${property} cannot be read on this layer.` }
      values.push(value)
    }
  }
  return { ok: true, samples }
}

/** Motion layers, modifiers and beat pulses become the keys that are planned for them; answers the items baked. */
export async function bakeMotionToKeyframes(
  plan: () => Generator<void, readonly MotionBakePlan[]>,
): Promise<number> {
  const event = log.startEvent('bakeMotionToKeyframes', newOperationId())
  try {
    const { baked, ...outcome } = await runInTurn('BAKE_MOTION_TO_KEYFRAMES', function* () {
      // The plan is drawn up inside the same turn that writes the keys, with no gap between the
      // two for another turn.
      return yield* bakeInSteps(yield* plan())
    })
    event.success({ baked, ...outcome })
    return baked
  } catch (error) {
    event.failure(error)
    // The error is logged and passed on, so a caller still has to handle it.
    throw error
  }
}

function* bakeInSteps(plans: readonly MotionBakePlan[]) {
  const outcome = { baked: 0, addedKeyframes: 0, blockedKeyframes: 0 }
  const { _removeKeyframesForProperty, _replaceLaneKeyframes } = KeyframesStore.getState()
  const nextId = idSeries()
  for (const plan of plans) {
    const { itemId, keyframes, clearProperties } = plan
    // A layer that is gone or cannot be edited is skipped and not counted as baked.
    if (!editableItem(itemId)) continue
    // Clearing comes first, or a property that is both cleared and planned would lose its new keys
    // again.
    for (const property of clearProperties) _removeKeyframesForProperty(itemId, property)
    for (const [property, planned] of groupBy(keyframes, (key) => key.property)) {
      const keys: Keyframe[] = []
      for (const { frame, value, easing = 'linear' } of planned) {
        yield
        // Keys in a transition region are left out. With 10 planned and 3 of them in the region, 7
        // count as added and 3 as blocked.
        if (isOutsideTransitionRegion(itemId, frame)) keys.push({ id: nextId(), frame, value, easing })
      }
      // This takes the place of all keys of the lane, even where every planned key was blocked and
      // the new list is empty.
      _replaceLaneKeyframes(itemId, { kind: 'scalar', property, keyframes: keys })
      outcome.addedKeyframes += keys.length
      outcome.blockedKeyframes += planned.length - keys.length
    }
    // The source of the motion goes once its keys are in place, so that the two do not add up.
    ItemsStore.getState()._updateItems([[itemId, clearedMotion(plan)]])
    outcome.baked++
  }
  return outcome
}

/** From layers that pulse; what is turned off on them goes too. */
export function removeAudioPulse(itemIds: readonly string[]): number {
  const patches = itemIds.flatMap((id) => {
    const effects = editableItem(id)?.effects ?? []
    // One enabled pulse is enough for the layer to lose all of them. A layer whose pulses are all
    // off is left alone.
    const pulses = effects.some((entry) => entry.audioPulse?.enabled)
    return pulses ? [[id, { effects: effects.map(withoutPulse) }] as const] : []
  })
  return patchItems('REMOVE_AUDIO_PULSE', patches, { count: itemIds.length })
}

/** Plans only: which of these effect parameters have a default, and the effects that differ from it. */
export function resetPropertiesToDefaults(
  effects: readonly EffectEntry[],
  properties: readonly string[],
): { resettableProperties: string[]; effectUpdates: { effectId: string; effect: EffectEntry['effect'] }[] } {
  // Filled by the filter below as a side effect, so the filter has to run before the updates are
  // worked out.
  const defaults = new Map<string, EffectValues>()
  const resettableProperties = properties.filter((property) => {
    const key = parsePropertyKey(property)
    if (key?.kind !== 'effect') return false
    const { effectType, effectId, param } = key
    const params = getGpuEffect(effectType)?.params
    // `hasOwn` keeps inherited names such as `toString` from passing as parameters.
    if (!params || !Object.hasOwn(params, param)) return false
    // Several parameters of one effect gather under its id and end up in a single update.
    defaults.set(effectId, { ...defaults.get(effectId), [param]: params[param]!.default })
    return true
  })
  const effectUpdates = effects.flatMap(({ id, effect }) => {
    const reset = defaults.get(id) ?? {}
    // An effect without any default to restore passes as already reset, because `every` is true
    // for an empty list. A radius of 9 with a default of 4 does not.
    const isReset = Object.entries(reset).every(([param, value]) => effect.params[param] === value)
    return isReset ? [] : [{ effectId: id, effect: { ...effect, params: { ...effect.params, ...reset } } }]
  })
  return { resettableProperties, effectUpdates }
}

/** What the expression of a property comes to on every frame of its clip. */
export function* sampleExpression(itemId: string, property: string): Generator<void, ExpressionSamples> {
  const fail = (error: string) => ({ ok: false as const, error })
  const item = editableItem(itemId)
  if (!item) return fail(NO_LAYER)
  const expressions = KeyframesStore.getState().getKeyframesForItem(itemId)?.expressions
  // An expression that is turned off is not found, so a property that was baked once cannot be
  // baked again until it is turned on.
  const expression = expressions?.find((entry) => entry.enabled && entry.targetProperty === property)
  if (!expression) return fail(`${property} has no expression to bake.`)
  // Shared by all frames for the same reason as when behaviours are sampled.
  const springs = new Map<string, unknown>()
  const samples: BakeSample[] = []
  for (let frame = 0; frame < Math.floor(item.durationInFrames); frame++) {
    yield
    const context = { ...openExpressionContext(item.from + frame), springs, session: openEvaluationSession() }
    const { value, error } = evaluatePropertyExpression(itemId, property, expression.source, context)
    // The first failing frame ends the sampling, and the frame named in the message counts from
    // the start of the clip.
    if (error) return fail(`The expression fails at frame ${frame}: ${error}`)
    samples.push({ frame, value })
  }
  // A clip shorter than one frame never enters the loop and ends up here without samples.
  return samples.length > 0
    ? { ok: true as const, samples, expression }
    : fail('The clip has no frames to bake.')
}

function behaviourTargets(keyframes: ItemKeyframes | undefined): string[] {
  const behaviours = keyframes?.behaviours?.filter((behaviour) => behaviour.enabled) ?? []
  // Two behaviours on one property give it once, so it is sampled once with both in effect.
  return [...new Set(behaviours.map((behaviour) => behaviour.targetProperty))]
}

/** Another property of the layer that this one springs after, when that one does not stand still by its keys. */
function followedOnSameLayer(keyframes: ItemKeyframes, property: string): string | undefined {
  // Holds what moves by an enabled behaviour or link; a property with keys alone is not in it.
  const driven = new Set([
    ...behaviourTargets(keyframes),
    ...(keyframes.propertyLinks ?? []).flatMap((link) => (link.enabled ? link.targetProperty : [])),
  ])
  const follower = keyframes.behaviours?.find(
    (behaviour) =>
      behaviour.enabled &&
      behaviour.targetProperty === property &&
      behaviour.type === 'spring-follow' &&
      behaviour.sourceItemId === keyframes.itemId,
  )
  // The type is tested again because the callback of `find` does not narrow the union for the
  // compiler.
  const followed = follower?.type === 'spring-follow' ? follower.sourceProperty : undefined
  // A property that springs after itself does not block its own bake.
  return followed && followed !== property && driven.has(followed) ? followed : undefined
}

function clearedMotion(plan: MotionBakePlan): ItemPatch {
  const { itemId, clearMotionModifiers, clearMotionLayers, clearAudioPulseEffectIds } = plan
  const effects = editableItem(itemId)?.effects
  // Spreading `false` adds nothing, so a field that is not to be cleared is missing from the patch
  // and stays as it is.
  return {
    ...(clearMotionModifiers && { motionModifiers: [] }),
    ...(clearMotionLayers && { motionLayers: [] }),
    ...(clearAudioPulseEffectIds.length > 0 &&
      effects && {
        effects: effects.map((entry) =>
          clearAudioPulseEffectIds.includes(entry.id) ? withoutPulse(entry) : entry,
        ),
      }),
  }
}

function withoutPulse(entry: EffectEntry): EffectEntry {
  // The field is left out altogether rather than set to undefined. An entry without a pulse is
  // returned as the same object.
  const { audioPulse: _, ...still } = entry
  return entry.audioPulse ? still : entry
}

function patchItems(
  command: StepName,
  patches: readonly (readonly [id: string, patch: ItemPatch])[],
  details: Record<string, unknown>,
): number {
  // Without patches no command runs, so the history gets no empty step.
  if (patches.length === 0) return 0
  runHistoryCommand(command, () => ItemsStore.getState()._updateItems(patches), details)
  return patches.length
}
