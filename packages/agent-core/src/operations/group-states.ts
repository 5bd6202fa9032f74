import { z } from 'zod'
import { EASING_IDS } from '../catalogue/easings'
import { colorSchema, idSchema, keyedRecord } from '../fields'
import { flag, madeOnUse, optionalShare, trimmedText } from './shared-fields'

const stateId = trimmedText(64)

/** What a layer has while the group is in a state; the rest stays the layer's own. */
const layerSettings = madeOnUse(() => {
  const side = z.number().min(0).max(100_000).optional()
  return z.strictObject({
    values: z
      .strictObject({
        x: z.number().optional(),
        y: z.number().optional(),
        width: side,
        height: side,
        rotation: z.number().optional(),
        opacity: optionalShare,
      })
      .optional(),
    colors: keyedRecord(z.string().min(1).max(80), colorSchema).optional(),
    hidden: flag,
  })
})

const groupState = z.strictObject({
  id: stateId,
  name: trimmedText(80),
  captureFrame: z.int().min(0).max(1_000_000).optional(),
  layers: keyedRecord(idSchema, layerSettings).optional(),
})

/** Frames count from the group's start; the later piece of a split group has moves that began before it. */
const stateChange = z.strictObject({
  frame: z.int().min(-1_000_000).max(1_000_000),
  stateId,
  durationFrames: z.int().min(1).max(10_000),
  easing: z.enum(EASING_IDS).optional(),
})

export const setGroupStates = z.strictObject({
  type: z.literal('set_group_states'),
  itemId: idSchema,
  states: z.array(groupState).min(1).max(12).nullable(),
  changes: z.array(stateChange).max(200).optional(),
})
