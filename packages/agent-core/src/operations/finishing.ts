/*
 * Gathers the finishing operations declared across the sibling modules into one union, then wraps
 * a list of them in a batch. Zod reads the `type` literal of an entry to pick the schema that
 * checks it, so a `type` may belong to just one member. The batch spreads `batchFields` next to
 * `operations`, and as a strict object it refuses keys that neither of them declares.
 */
import { z } from 'zod'
import { addAudioEffect, removeAudioEffect, setAudio, setDucking, updateAudioEffect } from './audio'
import { bakeBehavioursOperation, setBehavioursOperation } from './behaviours'
import { captionEditOperation, styleCaptionWords } from './captions'
import {
  addEffectOperation,
  applyLook,
  paintLiquify,
  removeEffectOperation,
  updateEffectOperation,
} from './effects'
import { setGroupStates } from './group-states'
import {
  bakeExpression,
  keyframeAssistOperation,
  removeKeyframesOperation,
  setExpression,
  setKeyframesOperation,
  setPropertyLink,
} from './keyframes'
import { addAdjustmentLayer, layout, setBlendMode, setCrop, setLayerStyles } from './layer-styles'
import { setPuppet } from './puppet'
import { addShape, styleShape } from './shapes'
import { batchFields, MAX_BATCH_OPERATIONS } from './shared-fields'
import { setTextAnimatorsOperation, setTextMotion } from './text-animators'
import { setTextPreset, setTextStyle, styleText } from './text-styles'
import { removeTransition, updateTransitionOperation } from './transitions'

/** The commands keep this order. */
const finishingOperationSchema = z.discriminatedUnion('type', [
  setTextStyle,
  styleText,
  setTextPreset,
  setCrop,
  styleShape,
  addShape,
  addAdjustmentLayer,
  setBlendMode,
  setLayerStyles,
  layout,
  setAudio,
  addAudioEffect,
  updateAudioEffect,
  removeAudioEffect,
  addEffectOperation,
  updateEffectOperation,
  removeEffectOperation,
  paintLiquify,
  applyLook,
  setKeyframesOperation,
  removeKeyframesOperation,
  setBehavioursOperation,
  setExpression,
  bakeExpression,
  bakeBehavioursOperation,
  keyframeAssistOperation,
  setGroupStates,
  setPropertyLink,
  setTextMotion,
  setPuppet,
  setTextAnimatorsOperation,
  updateTransitionOperation,
  removeTransition,
  setDucking,
  captionEditOperation,
  styleCaptionWords,
])

/**
 * The parsed form of one entry, so fields with a default count as present. Code can narrow it by
 * `type`; a schema added to the union widens it without further edits.
 */
export type FinishingOperation = z.infer<typeof finishingOperationSchema>

/** Applied in order as one undo step, all or none. */
export const finishingBatchSchema = z.strictObject({
  ...batchFields,
  operations: z.array(finishingOperationSchema).min(1).max(MAX_BATCH_OPERATIONS),
})

/**
 * An `operations` list of this type that came out of parsing holds at least one entry.
 */
export type FinishingBatch = z.infer<typeof finishingBatchSchema>
