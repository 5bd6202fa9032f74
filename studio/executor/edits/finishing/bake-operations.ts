/*
 * Turns expressions and behaviours into keyframes and runs keyframe assistants over a lane. For
 * the two bakes, check refuses a layer with nothing to bake, prepare samples ahead of time, and
 * apply writes from the samples without awaiting. Weak maps keyed by the operation object carry
 * results from prepare to apply, so both need the same object.
 */
import { runAtOnce, runInSlices } from '@quobrix/agent-core/event-loop'
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { loadExpressionEngine } from '@/animation/drivers/expressions'
import type { AudioEnvelopes } from '@/animation/records'
import { audioBehaviourEnvelopes } from '@/audio/analysis/behaviour-audio'
import { idSeries } from '@/base/ids'
import { lookUp } from '@/base/known-entries'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import type { LaneKeyframes } from '@/document/core/keyframes-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import type { LayerBehaviour } from '@/document/records'
import { keyframeAssist } from '@/editing/keys/assistants'
import { bakeBehaviours, bakePropertyExpression, sampleExpression } from '@/editing/keys/bakes'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { refuseInvalid } from '../../core/errors'
import { clipName, editableClip } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'

type BakeExpression = Extract<FinishingOperation, { type: 'bake_expression' }>
type BakeBehaviours = Extract<FinishingOperation, { type: 'bake_behaviours' }>

/** The sound that behaviours follow, measured while the batch is prepared. */
const envelopesOf = new WeakMap<BakeBehaviours, AudioEnvelopes>()

const expressionSamples = sampledAhead(({ itemId, property }: BakeExpression) =>
  sampleExpression(editableClip(itemId).id, property),
)
/**
 * The envelopes are looked up when sampling starts, so they must be stored before take is called.
 * A later resampling uses the same envelopes.
 */
const behaviourSamples = sampledAhead((operation: BakeBehaviours) =>
  bakeBehaviours(editableClip(operation.itemId).id, envelopesOf.get(operation)),
)

/**
 * Keyed by the reason that keyframeAssist returns; a reason without an entry gets a general
 * sentence in apply.
 */
const ASSIST_REFUSALS = new Map([
  ['no-lane', 'This property has no keyframes. Set some with set_keyframes first.'],
  ['too-few-keys', 'The assistant needs at least two keyframes in the range.'],
  ['not-numeric', 'The assistant works on number, position and scale keyframes.'],
  ['splits-roving', 'Include the fixed keyframes on either side of the roving ones.'],
  ['scale-only', 'exponential-scale works on scale keyframes.'],
  ['scale-crosses-zero', 'An exponential zoom cannot pass through zero scale.'],
])

export const BAKE_OPERATIONS: FamiliesOf<FinishingOperation> = {
  bake_expression: {
    check({ itemId, property }) {
      const expressions = KeyframesStore.getState().getKeyframesForItem(editableClip(itemId).id)?.expressions
      // A disabled expression does not count, nor does one on another property.
      if (expressions?.some((entry) => entry.enabled && entry.targetProperty === property)) return
      refuseInvalid(`${property} has no expression to bake.`)
    },
    describe: ({ itemId, property }) => `Turn the expression of ${property} of ${clipName(itemId)} into keys`,
    async prepare(operation) {
      // Has to come before sampling. It also serves apply, which may need to sample again and
      // cannot wait for a load there.
      await loadExpressionEngine()
      await expressionSamples.take(operation)
    },
    apply(operation) {
      const { itemId, property } = operation
      const baked = bakePropertyExpression(
        editableClip(itemId).id,
        property,
        expressionSamples.read(operation),
      )
      // A failed bake comes back as a value and is turned into a refusal here.
      if (!baked.ok) refuseInvalid(baked.error)
    },
  },
  bake_behaviours: {
    check({ itemId }) {
      if (behavioursOf(itemId).some(({ enabled }) => enabled)) return
      refuseInvalid('The layer has no behaviours to bake.')
    },
    describe: ({ itemId }) => `Turn the behaviours of ${clipName(itemId)} into keys`,
    async prepare(operation) {
      await loadExpressionEngine()
      // Sound is analysed only when an enabled behaviour follows it. If no levels come back,
      // sampling goes on without envelopes.
      if (behavioursOf(operation.itemId).some(({ type, enabled }) => type === 'audio' && enabled)) {
        const { activeCompositionId } = CompositionNavigationStore.getState()
        const levels = await audioBehaviourEnvelopes(getTimelineForComposition(activeCompositionId))
        if (levels) envelopesOf.set(operation, levels)
      }
      await behaviourSamples.take(operation)
    },
    apply(operation) {
      const { id } = editableClip(operation.itemId)
      // Read before the lanes are written, and used below to put the same behaviours back.
      const behaviours = behavioursOf(id)
      const baked = behaviourSamples.read(operation)
      // Refuses before the first write, so a failed bake leaves this layer's lanes and behaviours
      // alone.
      if (!baked.ok) refuseInvalid(baked.error)
      const { _replaceLaneKeyframes, _replaceBehaviours } = KeyframesStore.getState()
      // One series serves all properties of this bake, so their keys do not repeat ids among
      // themselves.
      const nextId = idSeries()
      for (const [property, values] of baked.samples) {
        // The index is the frame: values 0, 5 and 10 become linear keys at frames 0, 1 and 2.
        const keyframes = values.map((value, frame) => ({ id: nextId(), frame, value, easing: 'linear' }))
        // The first value decides for the whole lane.
        const kind = typeof values[0] === 'number' ? 'scalar' : 'vector'
        _replaceLaneKeyframes(id, { kind, property, keyframes } as LaneKeyframes)
      }
      // Behaviours stay on the layer but are switched off; left enabled, they would act on top of
      // the keys that now hold their motion.
      _replaceBehaviours(
        id,
        behaviours.map((behaviour) => ({ ...behaviour, enabled: false })),
      )
    },
  },
  keyframe_assist: {
    check({ itemId, property }) {
      const keyframes = KeyframesStore.getState().getKeyframesForItem(editableClip(itemId).id)
      if (!findKeyframeLane(keyframes, property)) refuseInvalid(lookUp(ASSIST_REFUSALS, 'no-lane'))
    },
    describe: ({ itemId, property, assistant }) =>
      `Run ${assistant.type} over the ${property} keyframes of ${clipName(itemId)}`,
    // Without limits the range runs from frame 0 with no end, which takes in the whole lane from
    // there on.
    apply({ itemId, property, fromFrame = 0, toFrame = Number.POSITIVE_INFINITY, assistant }) {
      const { id } = editableClip(itemId)
      const result = keyframeAssist(id, [{ property, from: fromFrame, to: toFrame }], assistant)
      if (result.ok) return
      refuseInvalid(
        ASSIST_REFUSALS.get(result.reason) ?? `${assistant.type} leaves these keyframes as they are.`,
      )
    },
  },
}

/**
 * Samples of a long layer are taken while the batch is prepared and the page stays free, and once more where an earlier
 * edit of the batch has changed the film.
 */
function sampledAhead<Operation extends object, Samples>(
  sample: (operation: Operation) => Generator<void, Samples>,
) {
  // The two lists are compared by identity later, which works as long as an edit puts a new list
  // in the store instead of changing the old one.
  const readFilm = () => [ItemsStore.getState().items, KeyframesStore.getState().keyframes]
  const taken = new WeakMap<Operation, { film: readonly unknown[]; samples: Samples }>()
  return {
    async take(operation: Operation): Promise<void> {
      // Read before sampling begins. If an edit lands between slices, the remembered lists are
      // already out of date and read samples again.
      const film = readFilm()
      taken.set(operation, { film, samples: await runInSlices(sample(operation)) })
    },
    read(operation: Operation): Samples {
      const known = taken.get(operation)
      // With nothing taken, the comparison is with undefined and fails, so read also works without
      // an earlier take.
      const isCurrent = readFilm().every((list, at) => list === known?.film[at])
      // Sampling here runs in one go and holds up the page, since read has to return its samples
      // at once.
      return known && isCurrent ? known.samples : runAtOnce(sample(operation))
    },
  }
}

function behavioursOf(itemId: string): LayerBehaviour[] {
  return KeyframesStore.getState().getKeyframesForItem(editableClip(itemId).id)?.behaviours ?? []
}
