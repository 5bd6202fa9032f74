/*
 * Describes graphics as data: sources of kind html or lottie that carry their content, edits to
 * such sources, and scenes and sequences that name files for their page texts. The html scene is
 * the root of most shapes here: the head omits its texts, the scene file adds paths to that head,
 * and a scene of a sequence extends the scene file. Objects are strict, so an unknown field is
 * refused. Rules that span several fields sit in checks behind the plain shapes, and the size of
 * the whole JSON is limited only for sources and edits that come as arguments.
 */
import { z } from 'zod'
import { frameSchema, idSchema, keyedRecord, versionSchema } from '../fields'
import { controlIdSchema, graphicControlsSchema, graphicValuesSchema } from './controls'
import { fitsAsJson } from './json-budget'

const KIB = 1024
const MIB = 1024 * KIB
/**
 * Shared by the modules given as text and those given as file paths, so both forms of a scene hold
 * equally many.
 */
const MAX_MODULES = 32

/** SHA-256 of a file's bytes. */
export const contentHashSchema = versionSchema

/** A relative path. Whoever reads it from disk still resolves links and checks where the file lies. */
export const graphicResourceNameSchema = z
  .string()
  .max(240, { abort: true })
  .regex(/^[a-zA-Z0-9_@-][a-zA-Z0-9_@./-]*$/, {
    abort: true,
    error:
      'Use a path inside the project folder, of letters, digits and _ @ - . / only: rename the file, or copy it there.',
  })
  .refine(
    (name) => name.split('/').every((step) => step !== '' && step !== '.' && step !== '..'),
    'Use a relative resource path without traversal.',
  )

/**
 * The match is exact, so a type with a parameter behind it, such as a charset, is refused.
 */
const graphicResourceMimeSchema = z.enum([
  'image/png',
  'image/jpeg',
  'image/webp',
  'image/svg+xml',
  'video/mp4',
  'video/webm',
  'font/woff2',
  'font/woff',
  'font/ttf',
  'font/otf',
  'text/javascript',
  'text/css',
  'text/plain',
  'application/json',
  'application/octet-stream',
  'model/gltf+json',
  'model/gltf-binary',
  'application/wasm',
])

export const graphicResourceSchema = z.strictObject({
  name: graphicResourceNameSchema,
  mimeType: graphicResourceMimeSchema,
})

/**
 * An empty file is refused; the largest size allowed is 134,217,728 bytes.
 */
export const resourceSizeSchema = z
  .int()
  .min(1)
  .max(128 * MIB)

export const graphicResourceReferenceSchema = graphicResourceSchema.extend({
  sha256: contentHashSchema,
  size: resourceSizeSchema,
})

export type GraphicResourceReference = z.infer<typeof graphicResourceReferenceSchema>

/** A declared beat of a scene. */
const graphicStateSchema = z.strictObject({
  id: controlIdSchema,
  frame: z.int().min(0).max(999_999),
  title: z.string().trim().min(1).max(100),
  action: z.string().trim().min(1).max(400),
  reference: z
    .strictObject({
      assetId: idSchema,
      atSeconds: z.number().min(0).max(86_400),
      role: z.enum(['product', 'style']),
    })
    .optional(),
})

/**
 * The maximum counts UTF-16 units, not bytes, so a text beyond ASCII may take more than 4 MiB once
 * encoded.
 */
const pageText = z.string().max(4 * MIB)
/**
 * Trimming comes before the length checks: a name of blanks alone is refused, and blanks around
 * 120 letters do no harm.
 */
const sceneName = z.string().trim().min(1).max(120)
const sceneSide = z.int().min(16).max(4096)

/** The order of the fields is part of every stored scene's revision. */
export const htmlGraphicSchema = z.strictObject({
  version: z.literal(1),
  kind: z.literal('html'),
  name: sceneName,
  width: sceneSide,
  height: sceneSide,
  fps: z.number().min(1).max(120),
  durationFrames: z.int().min(1).max(1_000_000),
  html: pageText,
  css: pageText,
  javascript: pageText,
  libraries: z
    .array(
      z.enum([
        'three',
        'gsap',
        'animejs',
        'html-to-image',
        'gsap/DrawSVGPlugin',
        'gsap/MorphSVGPlugin',
        'gsap/MotionPathPlugin',
        'gsap/SplitText',
        'gsap/TextPlugin',
        'gsap/CustomEase',
        'gsap/Flip',
      ]),
    )
    .max(11)
    .refine((names) => new Set(names).size === names.length, 'Scene libraries must be unique.')
    .refine(
      (names) => names.includes('gsap') || !names.some((name) => name.startsWith('gsap/')),
      'Declare gsap alongside its plugins.',
    )
    .optional(),
  modules: keyedRecord(
    graphicResourceNameSchema,
    z.string().max(128 * KIB),
    MAX_MODULES,
    'Too many scene modules.',
  ).optional(),
  resources: z.array(graphicResourceReferenceSchema).max(256).optional(),
  /** The scene reads the picture beneath it. */
  backgroundInput: z.literal('composition').optional(),
  controls: graphicControlsSchema,
  storyboard: z.array(graphicStateSchema).min(1).max(12).optional(),
  background: z
    .string()
    .regex(/^(#[0-9a-fA-F]{6}|transparent)$/)
    .default('transparent'),
  assets: z
    .array(z.strictObject({ name: graphicResourceNameSchema, assetId: idSchema }))
    .max(256)
    .default([]),
  fonts: z
    .array(z.enum(['inter', 'hubot-regular', 'hubot-black', 'junicode-regular']))
    .max(4)
    .default([]),
})

/**
 * This is the type after parsing, so background, assets and fonts are present although an input
 * may leave them out.
 */
export type GraphicScene = z.infer<typeof htmlGraphicSchema>

/**
 * Adds the storyboard rules on top of the plain object. The schemas for heads and scene files
 * derive from the plain object and do not carry this check.
 */
export const runtimeHtmlGraphicSchema = htmlGraphicSchema.superRefine((scene, context) => {
  const ids = new Set<string>()
  // Lets the first beat stand on frame 0.
  let previousFrame = -1
  for (const [index, { id, frame }] of (scene.storyboard ?? []).entries()) {
    // Frames count from 0, so with a duration of 60 the last one allowed is 59. A beat that breaks
    // several of these rules still gets a single issue.
    if (ids.has(id) || frame <= previousFrame || frame >= scene.durationFrames) {
      context.addIssue({
        code: 'custom',
        path: ['storyboard', index],
        message: 'Use unique state IDs and ascending frames inside the graphic duration.',
      })
    }
    // A refused beat is recorded too, so the next is measured against its direct neighbour: 40,
    // 20, 30 tells only of the 20.
    ids.add(id)
    previousFrame = frame
  }
})

const lottieSide = z.int().min(16).max(1920)

/**
 * Bounds are tighter than for an html scene: 900 frames last 15 seconds at the full 60 fps. The
 * data is checked as a string only, not parsed as JSON here.
 */
const lottieGraphicSchema = z.strictObject({
  version: z.literal(1),
  kind: z.literal('lottie'),
  name: sceneName,
  width: lottieSide,
  height: lottieSide,
  fps: z.number().min(1).max(60),
  durationFrames: z.int().min(1).max(900),
  /** The animation's JSON. */
  data: z.string().max(512 * KIB),
})

export type LottieGraphic = z.infer<typeof lottieGraphicSchema>

/** A source that lies in files. */
export const graphicSourceFileSchema = z.discriminatedUnion('kind', [
  runtimeHtmlGraphicSchema,
  lottieGraphicSchema,
])

export type GraphicSource = z.infer<typeof graphicSourceFileSchema>

/** A source that stands in the arguments of a call. */
export const graphicSourceSchema = graphicSourceFileSchema.refine(
  (source) => fitsAsJson(source, 384 * KIB),
  'Serialized graphic source exceeds the editable source budget.',
)

const editText = z.string().max(32 * KIB)

/**
 * The text to find must not be empty, while the replacement may be. A module name and the field
 * 'module' go together: either one without the other is refused. Sixteen edits with two full texts
 * each would come to 1 MiB, which is why the list as a whole has a smaller budget of 96 KiB.
 */
export const graphicSourceEditsSchema = z
  .array(
    z
      .strictObject({
        field: z.enum(['html', 'css', 'javascript', 'module']),
        module: graphicResourceNameSchema.optional(),
        find: editText.min(1),
        replace: editText,
      })
      .refine(
        ({ field, module }) => (field === 'module') === (module !== undefined),
        'Name a module only for a module edit.',
      ),
  )
  .min(1)
  .max(16)
  .refine((edits) => fitsAsJson(edits, 96 * KIB), 'Source edits exceed the request budget.')

export type GraphicSourceEdits = z.infer<typeof graphicSourceEditsSchema>

/**
 * The fields that remain keep their declared order, on which the revision of a stored scene hangs.
 * The object stays strict, so a page text slipped into a head is refused and not dropped in
 * silence.
 */
export const sceneHeadSchema = htmlGraphicSchema.omit({
  html: true,
  css: true,
  javascript: true,
  modules: true,
})

/** A `scene.json` whose page lies in files beside it. */
export const sceneFileSchema = sceneHeadSchema.extend({
  files: z.strictObject({
    html: graphicResourceNameSchema,
    css: graphicResourceNameSchema,
    javascript: graphicResourceNameSchema,
    modules: keyedRecord(
      graphicResourceNameSchema,
      graphicResourceNameSchema,
      MAX_MODULES,
      'Too many scene modules.',
    ).optional(),
  }),
})

export type SceneFile = z.infer<typeof sceneFileSchema>

/**
 * Used for the list of tracks and for the track a scene names, so both are trimmed alike before
 * they are compared.
 */
const trackName = z.string().trim().min(1).max(80)

/** A `sequence.json`: scenes that become one clip each. */
export const sequenceFileSchema = z
  .strictObject({
    version: z.literal(1).default(1),
    kind: z.literal('sequence'),
    fps: htmlGraphicSchema.shape.fps,
    /** From the bottom up. */
    tracks: z.array(trackName).min(1).max(16),
    scenes: z
      .array(
        sceneFileSchema.extend({
          id: controlIdSchema,
          track: trackName,
          atFrame: frameSchema,
          values: graphicValuesSchema.default({}),
        }),
      )
      .min(1)
      .max(64),
  })
  .superRefine(({ fps, tracks, scenes }, context) => {
    // Adds an issue and lets the checks go on, so one parse can tell several problems.
    const refuse = (path: (string | number)[], message: string) =>
      context.addIssue({ code: 'custom', path, message })
    // The names are already trimmed at this point, so 'Titles' and 'Titles ' count as the same
    // track.
    if (new Set(tracks).size < tracks.length) refuse(['tracks'], 'Track names must be unique.')
    const ids = new Set<string>()
    for (const [index, scene] of scenes.entries()) {
      // The issue falls on the later scene of a pair; the first one to use an ID keeps it.
      if (ids.has(scene.id)) refuse(['scenes', index, 'id'], 'Scene IDs must be unique.')
      ids.add(scene.id)
      if (!tracks.includes(scene.track)) refuse(['scenes', index, 'track'], 'Name a track of the sequence.')
      // The rates must be exactly equal: fractions are allowed, so 29.97 does not pass for 30.
      if (scene.fps !== fps) refuse(['scenes', index, 'fps'], 'Give every scene the fps of the sequence.')
    }
  })
