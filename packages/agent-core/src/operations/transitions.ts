/*
 * Defines the operations that change or remove an existing transition, both of which find it by
 * `transitionId`.
 */
import { z } from 'zod'
import { idSchema, keyedRecord, paramKey } from '../fields'
import { easing } from './keyframes'
import { opaqueColor, optionalId, optionalLength, optionalShare } from './shared-fields'

/**
 * The patch is strict too, so a misspelt field fails the parse instead of being dropped. A value
 * in `properties` must be a number or pass `opaqueColor`.
 */
export const updateTransitionOperation = z.strictObject({
  type: z.literal('update_transition'),
  transitionId: idSchema,
  patch: z.strictObject({
    durationInFrames: optionalLength,
    presentation: optionalId,
    /** The share of its length that lies before the cut. */
    alignment: optionalShare,
    timing: z.enum(['linear', 'ease-in', 'ease-out', 'ease-in-out']).optional(),
    easing: easing.optional(),
    direction: z.enum(['from-left', 'from-right', 'from-top', 'from-bottom']).optional(),
    compositionId: optionalId,
    properties: keyedRecord(paramKey, z.union([z.number(), opaqueColor])).optional(),
  }),
})

export const removeTransition = z.strictObject({
  type: z.literal('remove_transition'),
  transitionId: idSchema,
})
