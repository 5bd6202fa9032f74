import { z } from 'zod'
import { frameSchema, idSchema } from '../fields'
import { lengthSchema } from '../operations/shared-fields'

/** The index of a page's first entry. */
export const pageOffset = z.int().min(0).max(100_000).default(0)

/** Timeline frames, the end exclusive. Whoever takes one refuses an empty or reversed range. */
export const frameRangeSchema = z.strictObject({ fromFrame: frameSchema, toFrame: lengthSchema })

export const noArguments = z.strictObject({})

export function idList(maxIds: number) {
  return z.array(idSchema).min(1).max(maxIds)
}
