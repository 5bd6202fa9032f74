import { z } from 'zod'
import { frameSchema, idSchema, revisionSchema, sourceRangeSchema, versionSchema } from '../fields'
import { lengthSchema, optionalShare } from './shared-fields'

/** A media asset of the library, or the visible part of a clip. */
export const sourceTargetSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('asset'), assetId: idSchema }),
  z.strictObject({ type: z.literal('clip'), itemId: idSchema }),
])

export type SourceTarget = z.infer<typeof sourceTargetSchema>

/** The version and the window are those of the read that the edit was made from. */
export const transcriptClipSchema = z.strictObject({
  itemId: idSchema,
  transcriptVersion: versionSchema,
  sourceRange: sourceRangeSchema.optional(),
})

export type TranscriptClip = z.infer<typeof transcriptClipSchema>

/** Each span goes from its first entry to its last, both included. */
export const transcriptCutSchema = transcriptClipSchema.extend({
  spans: z
    .array(z.strictObject({ firstEntryId: idSchema, lastEntryId: idSchema }))
    .min(1)
    .max(100),
})

export type TranscriptCut = z.infer<typeof transcriptCutSchema>

const transcriptEntrySchema = z.strictObject({
  id: idSchema,
  kind: z.enum(['word', 'segment']),
  text: z.string().max(500),
  textTruncated: z.boolean(),
  sourceRange: sourceRangeSchema,
  /** The part inside the window that was read. */
  visibleSourceRange: sourceRangeSchema,
  partial: z.boolean(),
  /** Where a clip plays it; both frames are one where it is shorter than a frame. */
  timelineRange: z.strictObject({ fromFrame: frameSchema, toFrame: frameSchema }).nullable(),
  confidence: optionalShare,
})

export type TranscriptEntry = z.infer<typeof transcriptEntrySchema>

const count = z.int().min(0)
const rate = z.number().gt(0)
const ranges = z.array(sourceRangeSchema).max(50)

/** How a clip lays its source on the timeline. */
const clipMapping = z.strictObject({
  itemId: idSchema,
  trackId: idSchema,
  fromFrame: frameSchema,
  durationFrames: lengthSchema,
  sourceFps: rate,
  sourceFpsBasis: z.enum(['clip', 'asset', 'timeline-fallback']),
  speed: rate,
})

/** The lists hold the first ranges, the counts are of all. */
const transcriptCoverage = z.strictObject({
  basis: z.enum(['explicit-ranges', 'legacy-whole-source', 'none']),
  complete: z.boolean(),
  covered: ranges,
  missing: ranges,
  coveredCount: count,
  missingCount: count,
  truncated: z.boolean(),
})

/** One page of a transcript, in rising source time. */
export const transcriptReadSchema = z.strictObject({
  revision: revisionSchema,
  target: sourceTargetSchema,
  assetId: idSchema,
  version: versionSchema,
  availability: z.enum(['available', 'missing']),
  /** The file's bytes are not checked against the cached transcript. */
  sourceBytesVerified: z.literal(false),
  jobStatus: z.enum(['idle', 'queued', 'transcribing', 'ready', 'error', 'unknown']),
  language: z.string().max(80).nullable(),
  outputMode: z.enum(['native', 'english', 'romanized']).nullable(),
  model: z.string().max(100).nullable(),
  sourceRange: sourceRangeSchema,
  timelineFps: rate,
  mapping: clipMapping.nullable(),
  playbackDirection: z.enum(['forward', 'reverse']).nullable(),
  timing: z.enum(['word', 'segment', 'mixed', 'none']),
  coverage: transcriptCoverage,
  entries: z.array(transcriptEntrySchema).max(100),
  total: count,
  nextOffset: count.nullable(),
  warnings: z.array(z.string().max(500)).max(8),
})

export type TranscriptRead = z.infer<typeof transcriptReadSchema>
