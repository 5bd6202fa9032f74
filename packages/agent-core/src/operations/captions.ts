/*
 * Describes two operations on one cue of a caption item: an edit to its words, timing or layout,
 * and a patch to the look of chosen words. The operation names the item and the cue, so the edit
 * inside it carries only what its kind needs, often just the ID of a word.
 */
import { z } from 'zod'
import { idSchema, idsSchema } from '../fields'
import { flag, fontWeight, madeOnUse, optionalColor, trimmedText } from './shared-fields'

/** One change to one cue; times are seconds of the source. */
const captionEdit = madeOnUse(() => {
  // Has an upper bound only, so each use adds its own lower one: a start or a boundary may be 0,
  // while an end must lie above 0.
  const sourceSeconds = z.number().max(10_000_000)
  const neighbour = z.enum(['previous', 'next'])
  // The shift is signed and reaches ten minutes either way. An emoji may be null, which is how it
  // is taken away, but the field itself must be present.
  return z.discriminatedUnion('type', [
    z.strictObject({ type: z.literal('word-text'), wordId: idSchema, text: trimmedText(300) }),
    z.strictObject({
      type: z.literal('word-timing'),
      wordId: idSchema,
      startSeconds: sourceSeconds.min(0),
      endSeconds: sourceSeconds.gt(0),
    }),
    z.strictObject({ type: z.literal('word-boundary'), wordId: idSchema, seconds: sourceSeconds.min(0) }),
    z.strictObject({ type: z.literal('shift-cue'), deltaSeconds: z.number().min(-600).max(600) }),
    z.strictObject({ type: z.literal('split-at-word'), wordId: idSchema }),
    z.strictObject({ type: z.literal('merge-cue'), direction: neighbour }),
    z.strictObject({ type: z.literal('merge-word'), wordId: idSchema, direction: neighbour }),
    z.strictObject({ type: z.literal('remove-word'), wordId: idSchema }),
    z.strictObject({ type: z.literal('move-word-line'), wordId: idSchema, direction: neighbour }),
    z.strictObject({ type: z.literal('hidden'), hidden: z.boolean() }),
    z.strictObject({ type: z.literal('emoji'), emoji: z.string().max(32).nullable() }),
  ])
})

export type CaptionEdit = z.infer<typeof captionEdit>

/**
 * The const assertion keeps the literal names, so the enum built from this list infers them and
 * not just string.
 */
export const CAPTION_CASINGS = ['source', 'upper', 'lower'] as const

export const EMPHASIS_TIERS = ['primary', 'secondary', 'accent'] as const

export const captionEditOperation = z.strictObject({
  type: z.literal('caption_edit'),
  itemId: idSchema,
  cueId: idSchema,
  edit: captionEdit,
})

/**
 * In the patch, a missing field and a null are both accepted and stay distinct after parsing.
 * Inside a style, the family, size multiplier and casing may be missing but not null.
 */
export const styleCaptionWords = z.strictObject({
  type: z.literal('style_caption_words'),
  itemId: idSchema,
  cueId: idSchema,
  wordIds: idsSchema,
  patch: z.strictObject({
    emphasis: z.enum(EMPHASIS_TIERS).nullable().optional(),
    breakAfter: z.enum(['auto', 'none', 'line', 'page']).nullable().optional(),
    style: z
      .strictObject({
        color: optionalColor,
        /** May hold quotes and backslashes. */
        fontFamily: trimmedText(100).optional(),
        fontWeight,
        fontSizeMultiplier: z.number().min(0.5).max(3).optional(),
        underline: flag,
        casing: z.enum(CAPTION_CASINGS).optional(),
      })
      .nullable()
      .optional(),
  }),
})
