import { z } from 'zod'
import { addAudioEffect, removeAudioEffect, setAudio, setDucking, updateAudioEffect } from './audio'
import { bakeBehaviours, setBehaviours } from './behaviours'
import { captionEditOperation, styleCaptionWords } from './captions'
import { addEffect, applyLook, paintLiquify, removeEffect, updateEffect } from './effects'
import { setGroupStates } from './group-states'
import {
  bakeExpression,
  keyframeAssist,
  removeKeyframes,
  setExpression,
  setKeyframes,
  setPropertyLink,
} from './keyframes'
import { addAdjustmentLayer, layout, setBlendMode, setCrop, setLayerStyles } from './layer-styles'
import { setPuppet } from './puppet'
import { addShape, styleShape } from './shapes'
import { batchFields, MAX_BATCH_OPERATIONS } from './shared-fields'
import { setTextAnimators, setTextMotion } from './text-animators'
import { setTextPreset, setTextStyle, styleText } from './text-styles'
import { removeTransition, updateTransition } from './transitions'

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
  addEffect,
  updateEffect,
  removeEffect,
  paintLiquify,
  applyLook,
  setKeyframes,
  removeKeyframes,
  setBehaviours,
  setExpression,
  bakeExpression,
  bakeBehaviours,
  keyframeAssist,
  setGroupStates,
  setPropertyLink,
  setTextMotion,
  setPuppet,
  setTextAnimators,
  updateTransition,
  removeTransition,
  setDucking,
  captionEditOperation,
  styleCaptionWords,
])

export type FinishingOperation = z.infer<typeof finishingOperationSchema>

/** Applied in order as one undo step, all or none. */
export const finishingBatchSchema = z.strictObject({
  ...batchFields,
  operations: z.array(finishingOperationSchema).min(1).max(MAX_BATCH_OPERATIONS),
})

export type FinishingBatch = z.infer<typeof finishingBatchSchema>
