import { z } from 'zod'
import {
  editArguments,
  idSchema,
  revisionSchema,
  soundRoleSchema,
  sourceRangeSchema,
  versionSchema,
} from '../fields'
import { optionalFrame, optionalLength, trimmedText, volumeDb } from './shared-fields'

export const mediaTrackTargetSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('existing'), trackId: idSchema }),
  z.strictObject({ type: z.literal('new'), name: trimmedText(100).optional() }),
])

export type MediaTrackTarget = z.infer<typeof mediaTrackTargetSchema>

const optionalSourceRange = sourceRangeSchema.optional()

/** Video and audio need a source range, pictures a length; "append" takes no frame. */
export const mediaInsertionSchema = z.strictObject({
  assetId: idSchema,
  expectedRevision: revisionSchema,
  mode: z.enum(['append', 'insert', 'overwrite']),
  atFrame: optionalFrame,
  target: mediaTrackTargetSchema,
  sourceRange: optionalSourceRange,
  durationFrames: optionalLength,
  audio: z
    .discriminatedUnion('mode', [
      z.strictObject({ mode: z.literal('none') }),
      z.strictObject({ mode: z.literal('linked'), target: mediaTrackTargetSchema }),
    ])
    .optional(),
})

export type MediaInsertion = z.infer<typeof mediaInsertionSchema>

const placedSound = z
  .strictObject({
    assetId: idSchema,
    /** Where the sound's hit falls. */
    atFrame: optionalFrame,
    alignTo: z
      .strictObject({
        itemId: idSchema,
        /** "land" is when the layer's entrance comes to rest. */
        event: z.enum(['land', 'start', 'end']).default('land'),
        offsetFrames: z.int().min(-60).max(60).default(0),
      })
      .optional(),
    sourceRange: optionalSourceRange,
    volumeDb: volumeDb.optional(),
    role: soundRoleSchema.optional(),
    /** The moment of the sound that is placed, in place of the role's choice. */
    hit: z.enum(['onset', 'peak', 'start']).optional(),
  })
  .refine(
    ({ atFrame, alignTo }) => (atFrame === undefined) !== (alignTo === undefined),
    'Give each clip exactly one of atFrame or alignTo.',
  )

export const audioPlacementSchema = editArguments({
  target: mediaTrackTargetSchema,
  clips: z.array(placedSound).min(1).max(64),
})

export type AudioPlacement = z.infer<typeof audioPlacementSchema>

/** A range of an asset, or whole words of a clip that plays forward. */
const assemblySegmentSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('media'), assetId: idSchema, sourceRange: sourceRangeSchema }),
  z.strictObject({
    type: z.literal('speech'),
    itemId: idSchema,
    transcriptVersion: versionSchema,
    sourceRange: optionalSourceRange,
    firstEntryId: idSchema,
    lastEntryId: idSchema,
  }),
])

export type AssemblySegment = z.infer<typeof assemblySegmentSchema>

export const rangeAssemblySchema = mediaInsertionSchema
  .omit({ assetId: true, sourceRange: true, durationFrames: true })
  .extend({
    segments: z.array(assemblySegmentSchema).min(1).max(20),
    /** Ends each media segment on the nearest beat or bar of the music. */
    cutOn: z.enum(['beats', 'bars']).optional(),
  })

export type RangeAssembly = z.infer<typeof rangeAssemblySchema>
