import { z } from 'zod'
import { idSchema, keyedRecord, revisionSchema, timelineNameSchema } from './fields'
import { capabilityNames, effectOf } from './tools/names'

export type { SoundRole, VideoKind } from './fields'
export type { SafeArea } from './safe-areas'

/** The `version` of calls, receipts and manifests. */
export const EDITOR_API_VERSION = 1

export type LayerKind =
  | 'video'
  | 'text'
  | 'image'
  | 'graphic'
  | 'lottie'
  | 'shape'
  | 'adjustment'
  | 'composition'
  | 'subtitle'
  | 'controller'
  | 'model'
  | 'camera'
  | 'light'
  | 'audio'

export type ToolEffect = 'read' | 'navigate' | 'edit' | 'service' | 'visual' | 'delivery' | 'asset'

export interface ToolInfo {
  title: string
  effect: ToolEffect
  /** The text that the agent reads about the tool. */
  description: string
}

export type ToolRecord<Schema extends z.ZodType = z.ZodType> = ToolInfo & { schema: Schema }

const toolNameSchema = z.enum(capabilityNames)

/** What a run may touch; without a composition it works on the main timeline. */
export const scopeSchema = z.strictObject({
  accountKey: idSchema,
  workspaceId: idSchema,
  projectId: idSchema,
  compositionId: idSchema.nullable(),
  epoch: idSchema,
})

export type AgentScope = z.infer<typeof scopeSchema>

/** Whether two scopes lie in one open project, on whichever of its timelines. */
export function sameEditorScope(a: AgentScope, b: AgentScope): boolean {
  return (
    a.accountKey === b.accountKey &&
    a.workspaceId === b.workspaceId &&
    a.projectId === b.projectId &&
    a.epoch === b.epoch
  )
}

/** `args` is checked with the tool's own schema by whoever runs the call. */
export const capabilityCallSchema = z.strictObject({
  version: z.literal(EDITOR_API_VERSION),
  runId: idSchema,
  callId: idSchema,
  scope: scopeSchema,
  tool: toolNameSchema,
  args: keyedRecord(z.string(), z.unknown()),
  sequence: timelineNameSchema.optional(),
})

export type CapabilityCall = z.infer<typeof capabilityCallSchema>

/** Of the decoded picture file. */
export const MAX_EVIDENCE_IMAGE_BYTES = 256 * 1024

const MAX_EVIDENCE_IMAGE_SIDE = 1536
const FILE_START = { 'image/png': 'iVBORw0KGgo', 'image/jpeg': '/9j/' }

export const evidenceImageSchema = z
  .strictObject({
    id: z.string().regex(/^[a-f0-9]{64}$/),
    mimeType: z.enum(['image/jpeg', 'image/png']),
    width: z.int().min(1).max(MAX_EVIDENCE_IMAGE_SIDE),
    height: z.int().min(1).max(MAX_EVIDENCE_IMAGE_SIDE),
    // A pattern alone overflows the stack on long texts.
    data: z
      .string()
      .min(4)
      .max(4 * Math.ceil(MAX_EVIDENCE_IMAGE_BYTES / 3), { abort: true })
      .refine((data) => data.length % 4 === 0, { abort: true })
      .regex(/^[A-Za-z0-9+/]*={0,2}$/),
    alt: z.string().min(1).max(300),
  })
  .refine(
    ({ data, mimeType }) =>
      decodedSize(data) <= MAX_EVIDENCE_IMAGE_BYTES && data.startsWith(FILE_START[mimeType]),
    'Invalid or overlarge raster evidence',
  )

export type EvidenceImage = z.infer<typeof evidenceImageSchema>

const receiptStatusSchema = z.enum(['success', 'no-op', 'denied', 'stale', 'cancelled', 'invalid', 'error'])

export type ReceiptStatus = z.infer<typeof receiptStatusSchema>

export const receiptSchema = z
  .strictObject({
    version: z.literal(EDITOR_API_VERSION),
    runId: idSchema,
    callId: idSchema,
    tool: toolNameSchema,
    status: receiptStatusSchema,
    summary: z.string().max(2000),
    /** Of the document, after the call. */
    revision: revisionSchema,
    changedItemIds: z.array(idSchema).max(1000),
    undoToken: idSchema.optional(),
    data: z.unknown().optional(),
    images: z.tuple([evidenceImageSchema]).optional(),
  })
  .refine(
    ({ images, tool, status }) => !images || (effectOf(tool) === 'visual' && status === 'success'),
    'Images require a successful visual capability',
  )

export type ToolReceipt = z.infer<typeof receiptSchema>

/** Tells two processes whether they carry the same tools. */
export const capabilityManifestSchema = z.strictObject({
  version: z.literal(EDITOR_API_VERSION),
  catalogVersion: z.string().regex(/^\d+\.\d+$/),
  /** SHA-256 of the tool catalogue. */
  fingerprint: z.string().regex(/^[a-f0-9]{64}$/),
  tools: z.array(toolNameSchema).min(1).max(capabilityNames.length),
})

export type CapabilityManifest = z.infer<typeof capabilityManifestSchema>

function decodedSize(base64: string): number {
  const padding = base64.endsWith('==') ? 2 : base64.endsWith('=') ? 1 : 0
  return (base64.length * 3) / 4 - padding
}
