import type { AgentQuestion } from '@quobrix/agent-core/operations/questions'
import type { CapabilityCall, ReceiptStatus, ToolReceipt } from '@quobrix/agent-core/records'
import type {
  AgentFileChange,
  AgentHostEvent,
  ApprovalMode,
  ProviderId,
  ProviderInfo,
} from '@quobrix/desktop-bridge/agent-host-protocol'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { Approval, ApprovalKind } from '@/executor/records'
import type { WorkspaceScope } from '@/storage/records'
import type { PointedTargetInput } from './targets/pointed-targets'

export type { ApprovalMode }

export type RunMode = 'ask' | 'plan' | 'auto'

/** `approval` waits for the person; `interrupted` is known only of kept conversations. */
export type StepStatus = ReceiptStatus | 'running' | 'approval' | 'interrupted'

export interface MessageEntry {
  id: string
  kind: 'message'
  role: 'user' | 'assistant'
  text: string
  /** Written while the agent worked: it waits, or the agent has it. */
  pending?: 'queued' | 'sent'
  /** What a waiting message points at. */
  targets?: PointedTargetInput[]
}

/** The text that people read in place of the English one, as in `Reason`. */
type TextFields = Pick<Reason, 'key' | 'values'>

export interface NoticeEntry extends TextFields {
  id: string
  kind: 'notice'
  text: string
}

type RuntimeEvent = Extract<AgentHostEvent, { type: 'runtime' }>

/** What the agent does by itself, such as a command or a pause for thought. Times are milliseconds since 1970. */
export interface RuntimeEntry extends TextFields {
  id: string
  kind: 'runtime'
  stage: RuntimeEvent['stage']
  status: RuntimeEvent['status']
  message: string
  title?: string
  titleKey?: string
  output?: string
  files?: AgentFileChange[]
  startedAt?: number
  finishedAt?: number
  /** Activities inside this one. */
  parts?: RuntimeEntry[]
}

/** What an approval card shows beside its summary and details. */
export interface ApprovalDetails {
  risk?: 'routine' | 'destructive'
  command?: string
  programs?: string[]
  reason?: string
  /** Null when the price is not known. */
  credits?: number | null
  /** Suggests to let such edits through. */
  nudge?: true
  /** `auto-edit` would not have asked. */
  autoCovers?: true
  /** Asked each time, whatever the mode. */
  required?: true
  /** The person's organisation wants it so. */
  managed?: true
}

/** A call of an editor tool. */
export interface ToolEntry extends TextFields {
  id: string
  kind: 'tool'
  call: CapabilityCall
  title: string
  titleKey?: string
  summary: string
  status: StepStatus
  startedAt: number
  finishedAt?: number
  receipt?: ToolReceipt
  /** The edit is undone in the editor now. */
  undone?: boolean
  editState?: 'applied' | 'undone' | 'unknown'
  /** The person decided on it. */
  review?: 'asked'
  approval?: ApprovalDetails
  approvalKind?: ApprovalKind
  details?: Approval['details']
  question?: AgentQuestion
}

/** A step as a kept conversation has it, or a result that landed by itself. */
export interface KeptStep extends TextFields {
  id: string
  kind: 'history'
  title: string
  titleKey?: string
  tool?: string
  status: string
  summary: string
  startedAt?: number
  finishedAt?: number
  changedItemIds: string[]
  /** The edit was taken back when the conversation was last saved. */
  undone?: boolean
  assetIds?: string[]
  operationId?: string
  native?: { output: string; files: AgentFileChange[] }
}

export type ConversationEntry = MessageEntry | NoticeEntry | RuntimeEntry | ToolEntry | KeptStep

/** What home asked for: kept as it is with the project and in blueprints. */
export interface CreationRequest {
  prompt: string
  /** `custom` marks a request without source footage. */
  quickstart?: string
  [field: string]: unknown
}

/** What home hands over beside the source footage. */
export type SupportingFile = File | FileSystemFileHandle

/** A request that home leaves for a project, to be sent once the editor is ready. */
export interface PendingAgentRequest {
  id: string
  projectId: string
  scope: WorkspaceScope
  source: FileSystemFileHandle | null
  supporting: SupportingFile[]
  intakeId?: string
  request: CreationRequest | null
  setup: null
  contextConsent?: Record<string, unknown>
  /** The side panel to open with the project. */
  panel?: string
}

/** A request as home composed it, with the agent that it was meant for. */
export interface SavedAgentRequest {
  prompt: string
  providers?: ProviderInfo[]
  providerId?: ProviderId
  modelId?: string | null
  effort?: string | null
  runMode?: RunMode
  /** For the agent, beside the prompt. */
  context?: string | null
  /** The person agreed to hand the context over. */
  consent?: boolean
}

/** What the planner's screen does through the open session. */
export interface PlannerPort {
  projectId: string
  agentReady: boolean
  runMode: RunMode
  running: boolean
  request: CreationRequest | null
  send(text: string): void
  /** With the estimate that the person saw. */
  approve(credits: number): Promise<{ status: string; error?: Reason }>
}
