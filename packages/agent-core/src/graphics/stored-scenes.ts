import { z } from 'zod'
import { keyedRecord } from '../fields'
import { hashBytes } from '../hash-bytes'
import { graphicValuesSchema } from './controls'
import {
  contentHashSchema,
  graphicResourceNameSchema,
  graphicResourceSchema,
  graphicSourceFileSchema,
  resourceSizeSchema,
  sceneHeadSchema,
} from './records'

/** How a project names one stored revision of a scene. */
export const graphicSceneReferenceSchema = sceneHeadSchema
  .pick({
    version: true,
    kind: true,
    name: true,
    width: true,
    height: true,
    fps: true,
    durationFrames: true,
    controls: true,
    backgroundInput: true,
  })
  .extend({
    projectId: z.string().regex(/^[a-zA-Z0-9_-]{1,160}$/),
    revision: contentHashSchema,
    assetIds: z.array(z.string().min(1).max(160)).max(256),
  })

export type GraphicSceneReference = z.infer<typeof graphicSceneReferenceSchema>

/** A stored scene, its texts and files named by their content. */
export const graphicSceneManifestSchema = z.strictObject({
  source: sceneHeadSchema,
  files: z.strictObject({
    html: contentHashSchema,
    css: contentHashSchema,
    javascript: contentHashSchema,
    modules: keyedRecord(graphicResourceNameSchema, contentHashSchema).optional(),
  }),
  assets: z
    .array(graphicResourceSchema.extend({ hash: contentHashSchema, size: resourceSizeSchema }))
    .max(256),
})

export type GraphicSceneManifest = z.infer<typeof graphicSceneManifestSchema>

/** A graphic as it was drawn into a clip. */
export const graphicInstanceSchema = z.strictObject({
  version: z.literal(1),
  source: graphicSourceFileSchema,
  values: graphicValuesSchema,
  sourceHash: contentHashSchema,
  outputHash: contentHashSchema,
  rendererVersion: z.string().min(1).max(80),
  resourceHashes: keyedRecord(
    z.string().max(100),
    contentHashSchema,
    12,
    'Too many graphic resources.',
  ).default({}),
})

/** Hangs on the order in which the schemas declare their fields, not on that of the input. */
export async function graphicSceneRevision(manifest: GraphicSceneManifest): Promise<string> {
  const text = JSON.stringify(graphicSceneManifestSchema.parse(manifest))
  return hashBytes(new TextEncoder().encode(text))
}

export { hashBytes as graphicBytesFingerprint }
