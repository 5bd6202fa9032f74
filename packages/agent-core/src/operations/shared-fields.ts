import { z } from 'zod'
import { FONT_WEIGHTS } from '../catalogue/discrete-properties'
import type { NumberLimits } from '../catalogue/setting-limits'
import { colorSchema, frameSchema, idSchema, MAX_FRAME, revisionSchema } from '../fields'

// One instance serves every operation: making schemas is most of what a new `quobrix` process waits for.
export const flag = z.boolean().optional()
export const optionalId = idSchema.optional()
export const optionalColor = colorSchema.optional()
export const optionalFrame = frameSchema.optional()
export const lengthSchema = z.int().min(1).max(MAX_FRAME)
export const optionalLength = lengthSchema.optional()

export const share = z.number().min(0).max(1)
export const optionalShare = share.optional()

export const volumeDb = z.number().min(-60).max(12)

export const seed = z.int().min(0).max(2_147_483_647)

export const layerName = trimmedText(80).optional()

/** `#rrggbb`, without alpha. */
export const opaqueColor = z.string().regex(/^#[0-9a-fA-F]{6}$/)

export const fontWeight = z.enum(FONT_WEIGHTS).optional()

export const MAX_BATCH_OPERATIONS = 24

/** What opens every batch; the summary labels its undo step. */
export const batchFields = { expectedRevision: revisionSchema, summary: trimmedText(160) }

export function numberBetween([low, high]: NumberLimits) {
  return z.number().min(low).max(high)
}

export function wholeBetween([low, high]: NumberLimits) {
  return z.int().min(low).max(high)
}

export function trimmedText(maxLength: number) {
  return z.string().trim().min(1).max(maxLength)
}

/** The same fields, each of which null clears. */
export function clearableFields<Fields extends z.ZodRawShape>(fields: Fields) {
  return Object.fromEntries(Object.entries(fields).map(([name, field]) => [name, z.nullable(field)])) as {
    [Name in keyof Fields]: z.ZodNullable<Fields[Name]>
  }
}

/** Whether an operation sets anything besides its type and the fields that only say what it acts on. */
export function changesSomething(...addressFields: string[]): (operation: object) => boolean {
  return (operation) =>
    Object.entries(operation).some(
      ([name, value]) => value !== undefined && name !== 'type' && !addressFields.includes(name),
    )
}

/** A schema that is made when it is first needed, then kept. */
export function madeOnUse<Schema extends z.ZodType>(make: () => Schema): z.ZodLazy<Schema> {
  let made: Schema | undefined
  return z.lazy(() => {
    made ??= make()
    return made
  })
}
