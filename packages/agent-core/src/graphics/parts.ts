import { z } from 'zod'
import { colorSchema, keyedRecord } from '../fields'
import { controlIdSchema } from './controls'

const MAX_GRAPHIC_PARTS = 64

/** An element of a scene's page, by its `data-part` attribute or its id. */
export const graphicPartIdSchema = z.string().regex(/^[A-Za-z_][\w:.-]{0,79}$/)

/** Changes on top of the scene's own animation: scene pixels, degrees, and the turn about the part's centre. */
export const graphicPartOverrideSchema = z.strictObject({
  x: z.number().min(-20_000).max(20_000).optional(),
  y: z.number().min(-20_000).max(20_000).optional(),
  scale: z.number().min(0.01).max(50).optional(),
  rotation: z.number().min(-3600).max(3600).optional(),
  /** Multiplies the scene's own. */
  opacity: z.number().min(0).max(1).optional(),
  hidden: z.boolean().optional(),
  locked: z.boolean().optional(),
  text: z.string().max(2000).optional(),
  /** Of the text, or the fill of an SVG part. */
  color: colorSchema.optional(),
  background: colorSchema.optional(),
})

export type GraphicPartOverride = z.infer<typeof graphicPartOverrideSchema>

export const graphicPartOverridesSchema = keyedRecord(
  graphicPartIdSchema,
  graphicPartOverrideSchema,
  MAX_GRAPHIC_PARTS,
  `Override at most ${MAX_GRAPHIC_PARTS} parts.`,
)

export type GraphicPartOverrides = z.infer<typeof graphicPartOverridesSchema>

/** Where the beats of a scene land now, in scene frames; the time between them stretches to fit. */
export const graphicRetimeSchema = z
  .array(
    z.strictObject({
      id: controlIdSchema,
      from: z.number().min(0),
      to: z.number().min(0),
    }),
  )
  .max(12)
  .refine(
    (moves) =>
      moves.every((move, index) => {
        const previous = moves[index - 1]
        return !previous || (move.from > previous.from && move.to > previous.to)
      }),
    'Keep retimed beats in their order.',
  )

export type GraphicRetime = z.infer<typeof graphicRetimeSchema>
