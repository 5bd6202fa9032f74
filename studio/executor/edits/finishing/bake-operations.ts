import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import { loadExpressionEngine } from '@/animation/drivers/expressions'
import type { AudioEnvelopes } from '@/animation/records'
import { audioBehaviourEnvelopes } from '@/audio/analysis/behaviour-audio'
import { newId } from '@/base/ids'
import { lookUp } from '@/base/known-entries'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import type { LaneKeyframes } from '@/document/core/keyframes-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import type { LayerBehaviour } from '@/document/records'
import { keyframeAssist } from '@/editing/keys/assistants'
import { bakeBehaviours, bakePropertyExpression } from '@/editing/keys/bakes'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { refuseInvalid } from '../../core/errors'
import { clipName, editableClip } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'

type BakeBehaviours = Extract<FinishingOperation, { type: 'bake_behaviours' }>

/** The sound that behaviours follow, measured while the batch is prepared. */
const envelopesOf = new WeakMap<BakeBehaviours, AudioEnvelopes>()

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
      if (expressions?.some((entry) => entry.enabled && entry.targetProperty === property)) return
      refuseInvalid(`${property} has no expression to bake.`)
    },
    describe: ({ itemId, property }) => `Turn the expression of ${property} of ${clipName(itemId)} into keys`,
    prepare: async () => void (await loadExpressionEngine()),
    apply({ itemId, property }) {
      const baked = bakePropertyExpression(editableClip(itemId).id, property)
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
      if (!behavioursOf(operation.itemId).some(({ type, enabled }) => type === 'audio' && enabled)) return
      const { activeCompositionId } = CompositionNavigationStore.getState()
      const levels = await audioBehaviourEnvelopes(getTimelineForComposition(activeCompositionId))
      if (levels) envelopesOf.set(operation, levels)
    },
    apply(operation) {
      const { id } = editableClip(operation.itemId)
      const behaviours = behavioursOf(id)
      const baked = bakeBehaviours(id, envelopesOf.get(operation))
      if (!baked.ok) refuseInvalid(baked.error)
      const { _replaceLaneKeyframes, _replaceBehaviours } = KeyframesStore.getState()
      for (const [property, values] of baked.samples) {
        const keyframes = values.map((value, frame) => ({ id: newId(), frame, value, easing: 'linear' }))
        const kind = typeof values[0] === 'number' ? 'scalar' : 'vector'
        _replaceLaneKeyframes(id, { kind, property, keyframes } as LaneKeyframes)
      }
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

function behavioursOf(itemId: string): LayerBehaviour[] {
  return KeyframesStore.getState().getKeyframesForItem(editableClip(itemId).id)?.behaviours ?? []
}
