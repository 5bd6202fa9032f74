/*
 * Defines the stored form of a plan as zod schemas and infers the types from them, so checks and
 * types cannot drift apart. Small pieces build up to the content, and the plan extends that
 * content with its identity, its history and its approval; thus a plan can be read wherever
 * content is expected. Parsing trims texts, fills in defaults and rejects unknown keys of the
 * strict objects. References between parts, such as scene ids, are checked for form only, not for
 * whether their target exists. The comments module takes only types from here, which keeps the
 * mutual import from becoming a cycle at run time.
 */
import { z } from 'zod'
import { idSchema, keyedRecord, webLinkSchema } from '../fields'
import { MAX_PLAN_COMMENTS } from './comments'

export { isPlanApproved, planAssetIds, planContent, remapPlanAssets } from './contents'

export const MAX_PLAN_VERSIONS = 50
/**
 * Limits the plan's own scenes, those of each outline and the lists of scene ids that facts and
 * assets carry.
 */
export const MAX_PLAN_SCENES = 60

/**
 * The constant tuple feeds both `z.enum` and the `PlanPlatform` type. A new entry also needs a row
 * in the platform defaults of the figures, or that record no longer compiles.
 */
const PLAN_PLATFORMS = [
  'youtube',
  'shorts',
  'tiktok',
  'reels',
  'instagram-feed',
  'linkedin',
  'x',
  'website',
  'presentation',
  'other',
] as const
const PLAN_FRAMES = ['16:9', '9:16', '1:1', '4:5'] as const
const PLAN_PACINGS = ['calm', 'steady', 'brisk'] as const
const PLAN_VISUAL_KINDS = ['footage', 'stock', 'generated', 'avatar', 'code-layer'] as const
const PLAN_SCENE_STATUSES = ['queued', 'making', 'ready', 'failed'] as const
/**
 * These are the keys of `planContentSchema`, by which a change says what it touched; the two lists
 * have to be kept in step by hand.
 */
export const PLAN_PARTS = [
  'title',
  'brief',
  'scenes',
  'voice',
  'music',
  'references',
  'assets',
  'alternatives',
  'outlines',
  'comments',
] as const
/**
 * The fields of a scene that make up its script, without its id, build and marker.
 * `planOutlineSceneSchema` has the same set.
 */
export const PLAN_SCENE_FIELDS = [
  'beat',
  'narration',
  'onScreenText',
  'visual',
  'voice',
  'pacing',
  'seconds',
] as const

export type PlanPlatform = (typeof PLAN_PLATFORMS)[number]
export type PlanFrame = (typeof PLAN_FRAMES)[number]
export type PlanPacing = (typeof PLAN_PACINGS)[number]

/** A text with something in it, of at most so many characters. */
export const words = (max: number) => z.string().trim().min(1).max(max)

const optionalId = idSchema.optional()
const optionalPacing = z.enum(PLAN_PACINGS).optional()
/**
 * A missing list becomes an empty one, so readers can go through it without a check.
 */
const sceneIds = z.array(idSchema).max(MAX_PLAN_SCENES).default([])
/** Milliseconds. */
const time = z.int().min(0)
const versionNumber = z.int().min(1)

/**
 * Settings are flat: a value is a text, a number or a boolean, and nested objects or lists fail.
 * Names start with a letter and have at most 40 letters and digits.
 */
export const generationParamsSchema = keyedRecord(
  z.string().regex(/^[a-zA-Z][a-zA-Z0-9]{0,39}$/),
  z.union([z.string().max(200), z.number(), z.boolean()]),
  24,
  'At most 24 settings.',
)

export type GenerationParams = z.infer<typeof generationParamsSchema>

/**
 * Only the goal is required. The platform falls back to `other`, so a format can be found for any
 * parsed brief, while frame and pacing stay absent to show that they were not chosen.
 */
export const planBriefSchema = z.strictObject({
  goal: words(300),
  audience: words(300).optional(),
  platform: z.enum(PLAN_PLATFORMS).default('other'),
  /** Only where it departs from the platform's own; so is the pacing. */
  frame: z.enum(PLAN_FRAMES).optional(),
  pacing: optionalPacing,
  tone: z.array(words(40)).max(6).default([]),
  /** The length asked for; the narration gives the real one. */
  lengthSeconds: z.int().min(3).max(1800).optional(),
  callToAction: words(200).optional(),
  brandKit: words(120).optional(),
  /** The person's wishes, word for word. */
  notes: z.array(words(500)).max(30).default([]),
  questions: z
    .array(z.strictObject({ question: words(300), answer: words(1000) }))
    .max(12)
    .default([]),
})

export type PlanBrief = z.infer<typeof planBriefSchema>

/**
 * One shape serves all the kinds, and no rule ties a field to a kind: a `generated` visual without
 * `modelId` is valid, but its cost then counts as unpriced. An absent resolution is priced as
 * 480p.
 */
const planVisualSchema = z.strictObject({
  kind: z.enum(PLAN_VISUAL_KINDS),
  description: words(500),
  assetIds: z.array(idSchema).max(20).optional(),
  /** Search terms for stock footage. */
  query: words(200).optional(),
  /** Of a presenter, the model that draws the portrait. */
  modelId: words(80).optional(),
  prompt: words(4000).optional(),
  params: generationParamsSchema.optional(),
  actorId: words(160).optional(),
  resolution: z.enum(['480p', '720p']).optional(),
})

export type PlanVisual = z.infer<typeof planVisualSchema>

/**
 * Status and the other fields are independent here, so `failed` can stand without an error and
 * `ready` without a preview. Progress is a fraction from 0 to 1, not a percentage.
 */
export const planSceneBuildSchema = z.strictObject({
  status: z.enum(PLAN_SCENE_STATUSES),
  progress: z.number().min(0).max(1).optional(),
  /** The background job that makes the scene. */
  taskKey: words(200).optional(),
  /** A frame of the timeline. */
  previewFrame: z.int().min(0).optional(),
  previewAssetId: optionalId,
  itemIds: z.array(idSchema).max(40).optional(),
  error: words(400).optional(),
})

export type PlanSceneBuild = z.infer<typeof planSceneBuildSchema>

/**
 * Absent texts become empty strings, which lets words be counted without a check for undefined.
 * When `seconds` is present it decides the length even if there is narration; its minimum of 0.5
 * also keeps the words per second finite.
 */
export const planSceneSchema = z.strictObject({
  id: idSchema,
  beat: words(80),
  narration: z.string().trim().max(2000).default(''),
  onScreenText: z.string().trim().max(300).default(''),
  visual: planVisualSchema,
  voice: words(160).optional(),
  pacing: optionalPacing,
  /** Only for a scene that its narration does not time. */
  seconds: z.number().min(0.5).max(600).optional(),
  build: planSceneBuildSchema.optional(),
  /** The range marker that covers the built scene. */
  markerId: optionalId,
})

export type PlanScene = z.infer<typeof planSceneSchema>

/**
 * Outline scenes are not part of the plan yet, so they have no id and nothing built. The schema is
 * strict like its source, so a whole plan scene passed here fails on its `id`.
 */
export const planOutlineSceneSchema = planSceneSchema.omit({ id: true, build: true, markerId: true })

export type PlanOutlineScene = z.infer<typeof planOutlineSceneSchema>

export const planVoiceSchema = z.strictObject({
  kind: z.enum(['built-in', 'clone', 'person', 'none']),
  voiceId: words(160).optional(),
  name: words(80).optional(),
  language: words(20).optional(),
  direction: words(300).optional(),
})

export type PlanVoice = z.infer<typeof planVoiceSchema>

/**
 * Only the source `generated` is priced, by its model and settings. Without a prompt the price
 * request uses the mood, and without that a general text.
 */
export const planMusicSchema = z.strictObject({
  source: z.enum(['built-in', 'generated', 'library', 'none']),
  mood: words(80).optional(),
  bpm: z.int().min(40).max(220).optional(),
  assetId: optionalId,
  modelId: words(80).optional(),
  prompt: words(4000).optional(),
  params: generationParamsSchema.optional(),
  direction: words(300).optional(),
})

export type PlanMusic = z.infer<typeof planMusicSchema>

export const planReferenceSchema = z.strictObject({
  id: idSchema,
  kind: z.enum(['link', 'page', 'media', 'brand-kit', 'note']),
  title: words(200),
  url: webLinkSchema.optional(),
  assetId: optionalId,
  facts: z
    .array(z.strictObject({ text: words(500), sceneIds }))
    .max(30)
    .default([]),
})

export type PlanReference = z.infer<typeof planReferenceSchema>

/** Material that is there already; what is still to be made stands in the scenes. */
export const planAssetSchema = z.strictObject({
  id: idSchema,
  origin: z.enum(['person', 'found']),
  kind: z.enum(['video', 'image', 'audio', 'music', 'graphic', 'font', 'document']),
  title: words(200),
  assetId: optionalId,
  sceneIds,
  licence: words(200).optional(),
})

export type PlanAsset = z.infer<typeof planAssetSchema>

/**
 * The limits match those of `addPlanComment`, which cuts the quote to 300 and the text to 1000
 * characters, and 2000 is the longest narration. The quote is trimmed on parsing, so `start` has
 * to point at its first visible character; otherwise the two would no longer agree.
 */
const planCommentSchema = z.strictObject({
  id: idSchema,
  sceneId: idSchema,
  field: z.enum(['narration', 'onScreenText']),
  quote: words(300),
  /** Where the quote stood, to tell equal ones apart. */
  start: z.int().min(0).max(2000),
  text: words(1000),
  at: time,
  resolved: z.boolean().optional(),
})

export type PlanComment = z.infer<typeof planCommentSchema>

/** A whole other script, for the person to choose. */
export const planOutlineSchema = z.strictObject({
  id: idSchema,
  title: words(80),
  summary: words(300),
  scenes: z.array(planOutlineSceneSchema).min(1).max(MAX_PLAN_SCENES),
})

/** Other wordings of one field of a scene. */
export const planAlternativeSchema = z.strictObject({
  id: idSchema,
  sceneId: idSchema,
  field: z.enum(['narration', 'onScreenText', 'beat']),
  options: z.array(words(2000)).min(2).max(5),
})

/**
 * `sceneId` and `fields` are optional because a change to a part such as the title concerns no
 * scene.
 */
const planChangeSchema = z.strictObject({
  part: z.enum(PLAN_PARTS),
  sceneId: optionalId,
  kind: z.enum(['added', 'removed', 'moved', 'edited']),
  fields: z.array(z.enum(PLAN_SCENE_FIELDS)).max(PLAN_SCENE_FIELDS.length).optional(),
})

export type PlanChange = z.infer<typeof planChangeSchema>

/**
 * Title, brief and at least one scene are enough; the lists become empty, while voice and music
 * stay absent. The comment limit is the one that `addPlanComment` enforces by dropping resolved
 * comments, so a full plan still parses after an addition.
 */
export const planContentSchema = z.strictObject({
  title: words(120),
  brief: planBriefSchema,
  scenes: z.array(planSceneSchema).min(1).max(MAX_PLAN_SCENES),
  voice: planVoiceSchema.optional(),
  music: planMusicSchema.optional(),
  references: z.array(planReferenceSchema).max(40).default([]),
  assets: z.array(planAssetSchema).max(100).default([]),
  alternatives: z.array(planAlternativeSchema).max(10).default([]),
  outlines: z.array(planOutlineSchema).max(3).default([]),
  comments: z.array(planCommentSchema).max(MAX_PLAN_COMMENTS).default([]),
})

export type PlanContent = z.infer<typeof planContentSchema>

/**
 * An earlier version may lack content too. It then stays in the history with its note, but it
 * cannot be read or described.
 */
const planVersionSchema = z.strictObject({
  version: versionNumber,
  note: words(160),
  at: time,
  by: z.enum(['agent', 'person']),
  changes: z.array(planChangeSchema).max(200).default([]),
  /** The current version has none: the plan itself holds it. */
  content: planContentSchema.optional(),
})

export type PlanVersion = z.infer<typeof planVersionSchema>

/**
 * Content lies at the top level for the current version and under `versions` for earlier ones, so
 * code that renames or collects ids must visit both. The schema does not check that `version`
 * matches the last entry; whoever writes a plan has to keep them equal. Approval is tied to a
 * version number, so raising the version ends it without deleting the record.
 */
export const projectPlanSchema = planContentSchema.extend({
  id: idSchema,
  version: versionNumber,
  createdAt: time,
  updatedAt: time,
  /** Oldest first; the last is the current one. */
  versions: z.array(planVersionSchema).min(1).max(MAX_PLAN_VERSIONS),
  /** Holds while it names the current version. */
  approval: z
    .strictObject({ version: versionNumber, at: time, credits: z.int().min(0).optional() })
    .optional(),
})

export type ProjectPlan = z.infer<typeof projectPlanSchema>
