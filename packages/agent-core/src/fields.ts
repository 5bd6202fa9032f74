import { z } from 'zod'
import { EASING_ALIAS_TO_ID, isEasingId, suggestEasingName } from './catalogue/easings'
import './no-generated-code'
import { SAFE_AREAS } from './safe-areas'

export const idSchema = z
  .string()
  .min(1)
  .max(160)
  .regex(/^[a-zA-Z0-9_:.-]+$/)

export const idsSchema = z.array(idSchema).min(1).max(100)

/** An id that stands as one part of a lane key, so without a colon. */
export const laneId = z
  .string()
  .min(1)
  .max(160)
  .regex(/^[a-zA-Z0-9_.-]+$/)

/** SHA-256 that identifies one read of a transcript. */
export const versionSchema = z.string().regex(/^[a-f0-9]{64}$/)

/** A timeline by its name or id. */
export const timelineNameSchema = z.string().trim().min(1).max(200)

export const MAX_FRAME = 100_000_000

export const frameSchema = z.int().min(0).max(MAX_FRAME)

/** A keyframe may lie between two frames. */
export const keyframeFrame = z.number().min(0).max(MAX_FRAME)

/** The editor's revision count as the caller read it. */
export const revisionSchema = z.int().min(0)

export const optionalRevision = revisionSchema.optional()

/** Of an edit, which holds for one revision of the timeline. */
export function editArguments<Fields extends z.ZodRawShape>(fields: Fields) {
  return z.strictObject({ expectedRevision: revisionSchema, ...fields })
}

const sourceSeconds = z.number().min(0).max(100_000_000)

/** Seconds of the source media, the end exclusive. Whoever takes one refuses an empty or reversed range. */
export const sourceRangeSchema = z.strictObject({ startSeconds: sourceSeconds, endSeconds: sourceSeconds })

export type SourceSeconds = z.infer<typeof sourceRangeSchema>

export const webLinkSchema = z
  .string()
  .trim()
  .max(4000)
  .regex(/^https?:\/\/[^\s]+$/i, 'a full http(s) link')

export const scriptSourceSchema = z.string().min(1).max(60_000)

export const videoKindSchema = z.enum(['promo', 'social', 'explainer', 'other'])

export type VideoKind = z.infer<typeof videoKindSchema>

export const soundRoleSchema = z.enum(['voice', 'music', 'bed', 'ui', 'whoosh', 'impact', 'sfx'])

export type SoundRole = z.infer<typeof soundRoleSchema>

export const safeAreaSchema = z.enum(SAFE_AREAS)

export const spokenLanguageSchema = z
  .string()
  .regex(/^(auto|[a-z]{2,3}(-[A-Za-z]{2,4})?)$/)
  .default('auto')

export const colorSchema = z.string().regex(/^#[0-9a-fA-F]{6}([0-9a-fA-F]{2})?$/)

export const matteColorSchema = z.string().regex(/^#[0-9a-fA-F]{6}$/, 'use #rrggbb')

export const backgroundColorSchema = z.string().regex(/^(#[0-9a-fA-F]{6}([0-9a-fA-F]{2})?|transparent)$/)

export const projectFpsSchema = z.literal([23.976, 24, 25, 29.97, 30, 50, 59.94, 60, 120, 240])

/** The shutter in degrees. */
export const motionBlurSettingsSchema = z
  .strictObject({
    shutterAngle: z.number().min(0).max(720),
    shutterPhase: z.number().min(-360).max(360),
    samplesPerFrame: z.int().min(2).max(64),
    adaptiveSampleLimit: z.int().min(2).max(128),
  })
  .refine(
    ({ samplesPerFrame, adaptiveSampleLimit }) => adaptiveSampleLimit >= samplesPerFrame,
    'adaptiveSampleLimit must be at least samplesPerFrame.',
  )

/** The families whose names are taken with a direction and values, as in "back.out(1.7)". */
export const TWEEN_FAMILIES = [
  'power1',
  'power2',
  'power3',
  'power4',
  'sine',
  'quad',
  'cubic',
  'quart',
  'quint',
  'expo',
  'circ',
  'back',
  'elastic',
  'bounce',
] as const

export const easingNameSchema = easingNameSchemaOf(TWEEN_FAMILIES)

/** Names of easings, those of the tweening library for the given families among them. */
export function easingNameSchemaOf(families: readonly string[]) {
  const familyName = new RegExp(`^(?:${families.join('|')})\\.(?:in|out|inOut|in-out)(?:\\([^)]*\\))?$`)
  const isKnown = (name: string) =>
    isEasingId(name) || EASING_ALIAS_TO_ID.has(name) || familyName.test(name) || /^steps\(\d+\)$/.test(name)
  return z.string().superRefine((name, context) => {
    if (isKnown(name)) return
    const suggestion = suggestEasingName(name)
    context.addIssue(
      suggestion
        ? {
            code: 'custom',
            message: `Unknown easing; did you mean "${suggestion}"?`,
            params: { suggestion },
          }
        : { code: 'custom', message: 'Unknown easing.' },
    )
  })
}

const offset = z.number().min(-100_000).max(100_000).optional()
const side = z.number().min(1).max(32_768).optional()
const turn = z.number().min(-3600).max(3600).optional()
const orientation = z.number().min(-360).max(360).optional()
const choice = z.boolean().optional()

/** Pixels from the canvas centre and degrees; depth and tilt act while the layer's 3D switch is on. */
export const transformSchema = z.strictObject({
  x: offset,
  y: offset,
  width: side,
  height: side,
  rotation: turn,
  skew: z.number().min(-85).max(85).optional(),
  skewAxis: turn,
  opacity: z.number().min(0).max(1).optional(),
  flipHorizontal: choice,
  flipVertical: choice,
  z: offset,
  rotationX: turn,
  rotationY: turn,
  orientationX: orientation,
  orientationY: orientation,
  orientationZ: orientation,
  anchorZ: offset,
})

export type Transform = z.infer<typeof transformSchema>

/** A share of the layer's box; a mask may reach beyond it. */
export const unitSchema = z.number().min(-4).max(5)

export const maskPointSchema = z.tuple([unitSchema, unitSchema])

const maskFeather = z.number().min(0).max(500).optional()
const maskHandle = maskPointSchema.default([0, 0])
const maskSide = z.number().min(0.001).max(10).default(1)

export const maskShapeSchema = z.discriminatedUnion('shape', [
  z.strictObject({
    shape: z.enum(['rectangle', 'ellipse']),
    x: unitSchema.default(0),
    y: unitSchema.default(0),
    width: maskSide,
    height: maskSide,
  }),
  z.strictObject({
    shape: z.literal('path'),
    vertices: z
      .array(
        z.strictObject({
          position: maskPointSchema,
          inHandle: maskHandle,
          outHandle: maskHandle,
          feather: maskFeather,
        }),
      )
      .min(3)
      .max(256),
  }),
])

export type MaskShape = z.infer<typeof maskShapeSchema>

export const layerMaskSchema = z.strictObject({
  path: maskShapeSchema,
  mode: z.enum(['add', 'subtract', 'intersect', 'lighten', 'darken', 'difference', 'none']).default('add'),
  name: z.string().trim().min(1).max(100).optional(),
  feather: maskFeather,
  opacity: z.number().min(0).max(100).optional(),
  expansion: z.number().min(-500).max(500).optional(),
  inverted: choice,
  enabled: choice,
})

export type LayerMask = z.infer<typeof layerMaskSchema>

/** A share of a clip's picture, from its top left. */
export const pictureSchema = z.number().min(0).max(1)

const sourcePixel = z.number().min(-100_000).max(100_000)
const sourceLength = z.number().min(4).max(100_000)

export const sourcePointSchema = z.strictObject({ x: sourcePixel, y: sourcePixel })

export const sourceBoxSchema = z.strictObject({
  left: sourcePixel,
  top: sourcePixel,
  width: sourceLength,
  height: sourceLength,
})

export type SourceBox = z.infer<typeof sourceBoxSchema>

/** The clip and the timeline frames of a tracking run; the whole clip without frames. */
export const trackRunFields = {
  itemId: idSchema,
  fromFrame: frameSchema.optional(),
  toFrame: z.int().min(1).max(MAX_FRAME).optional(),
  label: z.string().trim().min(1).max(60).optional(),
}

const inset = z.number().min(0).max(4096)

/** One value for all, or one each: corners from the top left, sides from the top, both clockwise. */
export const insetsSchema = z.union([inset, z.tuple([inset, inset, inset, inset])])

/** The look and auto layout of a group's box; null removes a fill, an outline or the layout. */
export const groupStyleSchema = z.strictObject({
  fillColor: colorSchema.nullable().optional(),
  strokeColor: colorSchema.nullable().optional(),
  strokeWidth: z.number().min(0).max(200).optional(),
  cornerRadius: insetsSchema.optional(),
  padding: insetsSchema.optional(),
  clipContent: choice,
  compositeAsOne: choice,
  layout: z
    .strictObject({
      direction: z.enum(['row', 'column', 'grid']),
      gap: z.number().min(0).max(10_000).optional(),
      columns: z.int().min(1).max(100).optional(),
      align: z.enum(['start', 'center', 'end']).optional(),
      justify: z.enum(['start', 'center', 'end', 'space-between']).optional(),
      sizing: z.enum(['hug', 'fixed-width', 'fixed-height', 'fixed']).optional(),
    })
    .nullable()
    .optional(),
})

export type RequestedGroupStyle = z.infer<typeof groupStyleSchema>

export const outputFileNameSchema = z
  .string()
  .trim()
  .min(1)
  .max(100, { abort: true })
  .refine(isSafeOutputFileName)

/** Whoever writes the file still refuses ":" and the device names that some systems reserve. */
export function isSafeOutputFileName(name: string): boolean {
  return !name.startsWith('.') && !/[/\\]/.test(name) && [...name].every((character) => character >= ' ')
}

/** The key of an effect parameter or setting. */
export const paramKey = z
  .string()
  .min(1)
  .max(80)
  .regex(/^[a-zA-Z][a-zA-Z0-9_]*$/)

const MAX_RECORD_ENTRIES = 2000

export const effectParams = keyedRecord(paramKey, z.union([z.number(), z.boolean(), z.string().max(100)]))

/**
 * A record with free keys. The schema library drops an entry called "__proto__" without a word, so it is
 * refused before; so are too many entries, before any of them is checked.
 */
export function keyedRecord<Key extends z.core.$ZodRecordKey, Value extends z.ZodType>(
  key: Key,
  value: Value,
  maxEntries = MAX_RECORD_ENTRIES,
  message = `At most ${maxEntries} entries.`,
) {
  return z.preprocess(
    (input, context) => {
      if (typeof input !== 'object' || input === null || Array.isArray(input)) return input
      if (Object.hasOwn(input, '__proto__')) {
        context.addIssue({ code: 'custom', path: ['__proto__'], message: 'This name is reserved.' })
      } else if (Object.keys(input).length > maxEntries) {
        context.addIssue({ code: 'custom', message })
      }
      return input
    },
    z.record(key, value),
  )
}
