import { z } from 'zod'
import { effectParams, idSchema, idsSchema } from '../fields'
import { flag, share } from './shared-fields'

export const addEffectOperation = z.strictObject({
  type: z.literal('add_effect'),
  itemIds: idsSchema,
  effectType: idSchema,
  params: effectParams,
})

export const updateEffectOperation = z.strictObject({
  type: z.literal('update_effect'),
  itemId: idSchema,
  effectId: idSchema,
  params: effectParams,
  enabled: flag,
})

export const removeEffectOperation = z.strictObject({
  type: z.literal('remove_effect'),
  itemId: idSchema,
  effectId: idSchema,
})

/** A share of the frame; a stroke may start and end beyond its edges. */
const framePlace = z.number().min(-1).max(2)

const brushStroke = z.strictObject({
  tool: z.enum(['warp', 'twirlClockwise', 'twirlCounterclockwise', 'pucker', 'bloat', 'reconstruct']),
  /** The brush's radius in frame heights. */
  size: z.number().min(0.0001).max(2),
  pressure: z.number().min(0).max(100),
  points: z
    .array(z.strictObject({ x: framePlace, y: framePlace }))
    .min(1)
    .max(500),
})

export const paintLiquify = z.strictObject({
  type: z.literal('paint_liquify'),
  itemId: idSchema,
  effectId: idSchema,
  strokes: z.array(brushStroke).min(1).max(20),
  replace: flag,
})

export const applyLook = z.strictObject({
  type: z.literal('apply_look'),
  itemId: idSchema,
  lookId: idSchema,
  intensity: share,
  /** The grade that the look replaces; null adds one. */
  effectId: idSchema.nullable().default(null),
})
