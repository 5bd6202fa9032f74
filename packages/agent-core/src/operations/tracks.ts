import { z } from 'zod'
import { idSchema, idsSchema } from '../fields'
import { flag, trimmedText, volumeDb } from './shared-fields'

/** Paging of the track and marker lists. */
export const structurePageSchema = z.strictObject({
  offset: z.int().min(0).max(100_000).default(0),
  limit: z.int().min(1).max(100).default(40),
})

const trackName = trimmedText(100).optional()

const trackPatchSchema = z.strictObject({
  name: trackName,
  locked: flag,
  muted: flag,
  visible: flag,
  solo: flag,
  syncLock: flag,
  volumeDb: volumeDb.optional(),
  /** Hidden in the timeline while shy layers are, but still rendered. */
  shy: flag,
  /** Seen in the preview alone. */
  guide: flag,
})

export type TrackPatch = z.infer<typeof trackPatchSchema>

export const trackOperationSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('add'), kind: z.enum(['video', 'audio']), name: trackName }),
  z.strictObject({ type: z.literal('update'), trackId: idSchema, patch: trackPatchSchema }),
  z.strictObject({ type: z.literal('remove_empty'), trackIds: idsSchema }),
  /** Every track of one kind under one parent, in the order wanted. */
  z.strictObject({ type: z.literal('reorder'), trackIds: idsSchema }),
  z.strictObject({ type: z.literal('group'), trackIds: idsSchema, name: trackName }),
  z.strictObject({ type: z.literal('ungroup'), trackId: idSchema }),
  z.strictObject({ type: z.literal('collapse'), trackId: idSchema }),
  z.strictObject({ type: z.literal('expand'), trackId: idSchema }),
])

export type TrackOperation = z.infer<typeof trackOperationSchema>
