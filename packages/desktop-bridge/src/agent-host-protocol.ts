import { idSchema } from '@quobrix/agent-core/fields'
import {
  type AgentScope,
  capabilityCallSchema,
  receiptSchema,
  scopeSchema,
} from '@quobrix/agent-core/records'
import { z } from 'zod'
import type { Reason } from './reason'

/** In the order of discovery and of every provider list. */
export const PROVIDER_IDS = ['codex', 'claude-code', 'copilot'] as const
export const providerIdSchema = z.enum(PROVIDER_IDS)
export type ProviderId = z.infer<typeof providerIdSchema>

export const PROVIDER_LABELS: Readonly<Record<ProviderId, string>> = {
  codex: 'Codex CLI',
  'claude-code': 'Claude Code',
  copilot: 'GitHub Copilot',
}

const approvalModeSchema = z.enum(['review', 'auto-edit', 'full-access'])
export type ApprovalMode = z.infer<typeof approvalModeSchema>

const modelIdSchema = z
  .string()
  .max(128)
  .regex(/^[A-Za-z0-9][A-Za-z0-9._:/-]*(\[1m\])?$/)
export const effortIdSchema = z
  .string()
  .max(40)
  .regex(/^[A-Za-z0-9][A-Za-z0-9._:-]*$/)
const promptSchema = z.string().trim().min(1).max(16_000)

const runOutcomeSchema = z.strictObject({
  tool: z.string().max(80),
  status: z.string().max(40),
  summary: z.string().max(2000),
  changedItemIds: z.array(idSchema).max(1000),
  undoToken: idSchema.optional(),
  undone: z.boolean(),
  editState: z.enum(['applied', 'undone', 'unknown']).optional(),
})
export type RunOutcome = z.infer<typeof runOutcomeSchema>

const agentRunRequestSchema = z.strictObject({
  runId: idSchema,
  conversationId: idSchema.optional(),
  providerId: providerIdSchema,
  modelId: modelIdSchema.optional(),
  reasoningEffort: effortIdSchema.optional(),
  approvalMode: approvalModeSchema.optional(),
  /** `home` when the request was handed over from the home composer. */
  entrySurface: z.enum(['home', 'editor']).optional(),
  scope: scopeSchema,
  prompt: promptSchema,
  history: z
    .array(z.strictObject({ role: z.enum(['user', 'assistant']), text: z.string().max(20_000) }))
    .max(12),
  outcomes: z.array(runOutcomeSchema).max(12).optional(),
})
export type AgentRunRequest = z.infer<typeof agentRunRequestSchema>

export interface ProviderInfo {
  id: ProviderId
  label: string
  location: 'local'
  status: 'ready' | 'sign-in' | 'unavailable'
  /** What the status means for the person. */
  detail: Reason
  version?: string
  /** What the host needs for it is on its way: another check will find it. */
  installing?: true
  /** It asks more than it would with the programs that keep its commands in. */
  lacksSandbox?: boolean
}

export const modelInfoSchema = z.strictObject({
  id: modelIdSchema,
  label: z.string().min(1).max(160),
  description: z.string().max(1000).default(''),
  isDefault: z.boolean().default(false),
  reasoningEfforts: z.array(effortIdSchema).max(20).default([]),
  reasoningOptions: z
    .array(
      z.strictObject({
        id: effortIdSchema,
        label: z.string().min(1).max(80),
        description: z.string().max(500).optional(),
      }),
    )
    .max(20)
    .optional(),
  /** False while the efforts are not loaded. */
  reasoningEffortsKnown: z.boolean().optional(),
  defaultReasoningEffort: effortIdSchema.optional(),
})
export type ModelInfo = z.infer<typeof modelInfoSchema>

export const MAX_MODELS = 300
/** Characters of JSON that the agent host takes. */
export const MAX_RECEIPT = 512_000
export const modelListSchema = z.array(modelInfoSchema).max(MAX_MODELS)

export const agentHostRequestSchema = z.discriminatedUnion('op', [
  z.strictObject({ op: z.literal('discover'), refresh: z.boolean().optional() }),
  z.strictObject({
    op: z.literal('models'),
    providerId: providerIdSchema,
    modelId: modelIdSchema.optional(),
  }),
  z.strictObject({ op: z.literal('start'), request: agentRunRequestSchema }),
  z.strictObject({ op: z.literal('cancel'), runId: idSchema }),
  z.strictObject({ op: z.literal('forget'), conversationId: idSchema, scope: scopeSchema }),
  z.strictObject({ op: z.literal('steer'), runId: idSchema, text: promptSchema }),
  z.strictObject({ op: z.literal('reply'), receipt: receiptSchema }),
  z.strictObject({
    op: z.literal('progress'),
    runId: idSchema,
    callId: idSchema,
    /** Empty when the wait is over. */
    text: z.string().max(300),
  }),
  z.strictObject({ op: z.literal('attach'), scope: scopeSchema.nullable() }),
  z.strictObject({ op: z.literal('help'), providerId: providerIdSchema }),
  z.strictObject({ op: z.literal('sign-in'), providerId: providerIdSchema }),
])
export type AgentHostRequest = z.infer<typeof agentHostRequestSchema>

/** `discover` answers `providers`, `models` answers `models`, `steer` answers `accepted`. */
export type AgentHostResult =
  | { ok: true; providers?: ProviderInfo[]; models?: ModelInfo[]; accepted?: boolean }
  | ({ ok: false } & Reason)

const LONGEST_RUN_MS = 24 * 60 * 60 * 1000

const fileChangeSchema = z.strictObject({
  path: z.string().min(1).max(512),
  kind: z.enum(['create', 'edit', 'delete']),
  added: z.int().nonnegative(),
  removed: z.int().nonnegative(),
  diff: z.string().max(2000),
})
export type AgentFileChange = z.infer<typeof fileChangeSchema>

const planStepSchema = z.strictObject({
  title: z.string().trim().min(1).max(500),
  status: z.enum(['pending', 'in_progress', 'completed']),
})

const messageSchema = z.string().max(2000)
const keySchema = z.string().max(100)
const reasonSchema: z.ZodType<Reason> = z.lazy(() =>
  z.strictObject({ message: messageSchema, ...textFields }),
)
/** The text that people read in place of the message, as in `Reason`. */
const textFields = {
  key: keySchema.optional(),
  values: z.record(z.string().max(100), z.union([z.string().max(500), z.number(), reasonSchema])).optional(),
}
const shortLineSchema = z.string().trim().min(1).max(200)

export const agentHostEventSchema = z.discriminatedUnion('type', [
  z.strictObject({ type: z.literal('plan'), runId: idSchema, steps: z.array(planStepSchema).max(32) }),
  z.strictObject({
    type: z.literal('timing'),
    runId: idSchema,
    stage: z.enum(['connected', 'submitted', 'first-output', 'completed']),
    elapsedMs: z.int().min(0).max(LONGEST_RUN_MS),
  }),
  z.strictObject({
    type: z.literal('model'),
    runId: idSchema,
    model: z.string().min(1).max(128).nullable(),
    effort: z.string().min(1).max(40).nullable(),
  }),
  z.strictObject({
    type: z.literal('status'),
    runId: idSchema,
    status: z.enum(['starting', 'working']),
    message: messageSchema,
    ...textFields,
    activity: z
      .enum([
        'waiting',
        'continuing',
        'thinking',
        'authoring',
        'responding',
        'settling',
        'retrying',
        'compacting',
      ])
      .optional(),
    intent: shortLineSchema.optional(),
    thought: shortLineSchema.optional(),
  }),
  z.strictObject({ type: z.literal('revoked'), runId: idSchema }),
  z.strictObject({
    type: z.literal('runtime'),
    runId: idSchema,
    activityId: idSchema,
    parentId: idSchema.optional(),
    stage: z.enum(['connection', 'execution', 'tool']),
    status: z.enum(['running', 'completed', 'recovering', 'failed']),
    message: messageSchema,
    ...textFields,
    title: z.string().max(160).optional(),
    titleKey: keySchema.optional(),
    output: z.string().max(8000).optional(),
    files: z.array(fileChangeSchema).max(32).optional(),
  }),
  z.strictObject({
    type: z.literal('text'),
    runId: idSchema,
    itemId: idSchema,
    text: z.string().max(100_000),
    mode: z.enum(['append', 'replace']),
    final: z.literal(true).optional(),
  }),
  z.strictObject({
    type: z.literal('tool'),
    runId: idSchema,
    call: capabilityCallSchema,
    purpose: z.string().trim().min(1).max(120).optional(),
  }),
  /** A call of the command line, outside any run. */
  z.strictObject({
    type: z.literal('attach-call'),
    runId: z.literal('attached'),
    call: capabilityCallSchema,
  }),
  z.strictObject({
    type: z.literal('complete'),
    runId: idSchema,
    status: z.enum(['completed', 'cancelled', 'failed']),
    message: messageSchema.optional(),
    ...textFields,
  }),
])
export type AgentHostEvent = z.infer<typeof agentHostEventSchema>

/** Cuts texts and lists to what the event's schema allows. */
export function capHostEvent(event: AgentHostEvent): AgentHostEvent {
  switch (event.type) {
    case 'status':
      return { ...event, message: event.message.slice(0, 2000) }
    case 'plan': {
      const steps = event.steps.slice(0, 32)
      return { ...event, steps: steps.map((step) => ({ ...step, title: step.title.slice(0, 500) })) }
    }
    case 'timing':
      return { ...event, elapsedMs: Math.min(LONGEST_RUN_MS, Math.max(0, Math.round(event.elapsedMs))) }
    case 'model':
      return {
        ...event,
        model: event.model?.slice(0, 128) || null,
        effort: event.effort?.slice(0, 40) || null,
      }
    case 'runtime':
      return {
        ...event,
        activityId: toId(event.activityId),
        message: event.message.slice(0, 2000),
        ...(event.title !== undefined && { title: event.title.slice(0, 160) }),
        // The end of a command's output tells how it went.
        ...(event.output !== undefined && { output: event.output.slice(-8000) }),
        ...(event.files && { files: event.files.slice(0, 32).map(capFileChange) }),
      }
    case 'text':
      return { ...event, itemId: toId(event.itemId), text: event.text.slice(0, 100_000) }
    case 'complete':
      return event.message === undefined ? event : { ...event, message: event.message.slice(0, 2000) }
    default:
      return event
  }
}

function capFileChange(change: AgentFileChange): AgentFileChange {
  return { ...change, path: change.path.slice(0, 512) || 'file', diff: change.diff.slice(0, 2000) }
}

function toId(text: string): string {
  return text.replace(/[^A-Za-z0-9_:.-]/g, '-').slice(-160) || 'item'
}

/** Moments of the agent that need the person while the window is not in front. */
export interface AgentAttention {
  state: 'needs-you' | 'finished' | 'clear'
  title: string
  body: string
}

/** What a run may touch on disk. */
export interface AgentWorkspaceRoots {
  cwd: string
  writableRoots: string[]
  readableRoots: string[]
}

/** What the desktop host gives its agent host as the process starts. */
export interface AgentHostPlaces {
  /** Provider sessions and profiles. */
  dataFolder: string
  /** Holds `agent-runs`. */
  logFolder: string
  /** The app's support folder, where the command line looks for the open app. */
  supportFolder: string
  /** The folder of the `quobrix` command, for the shells of coding agents. */
  bin: string
  /** Holds the guides for agents. */
  skillPack?: string
  toolbelt?: { bin: string }
  /** The library that drives Claude Code. */
  claudeLibrary?: string
  copilotRuntime?: { executable: string; sdkPath: string }
}

/** A question of the agent host is answered by an `answer` of its id, a request by a `result`. */
export type MessageToAgentHost =
  | { kind: 'start'; places: AgentHostPlaces }
  | { kind: 'request'; id: number; request: AgentHostRequest }
  | { kind: 'answer'; id: number; roots?: AgentWorkspaceRoots; failure?: string }
  | { kind: 'workspace-closed'; accountKey: string; workspaceId: string }

export type MessageFromAgentHost =
  | { kind: 'event'; event: AgentHostEvent }
  | { kind: 'result'; id: number; result: AgentHostResult }
  /** Whether a run may go on in its scope. */
  | { kind: 'authorize'; id: number; scope: AgentScope }
  /** The folders of a run. */
  | { kind: 'open-workspace'; id: number; scope: AgentScope }
  | { kind: 'open-link'; url: string }
