import type { AgentHostEvent, ProviderId, ProviderInfo } from '@quobrix/desktop-bridge/agent-host-protocol'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newId } from '@/base/ids'
import { createStore, type Store } from '@/base/store'
import type { SavedConversation } from '../history/saved-conversations'
import type { ApprovalMode, ConversationEntry, RunMode } from '../records'
import { joinTexts } from './prompt'

type HostEvent<Type extends AgentHostEvent['type']> = Extract<AgentHostEvent, { type: Type }>

type AgentPhase = 'idle' | 'starting' | 'working' | 'approval' | 'stopping'
type AgentActivity = NonNullable<HostEvent<'status'>['activity']> | 'tool' | 'saving'

/** One window's conversation with the agent. Times are milliseconds since 1970. */
export interface ConversationState {
  conversationId: string
  conversationTitle: string
  conversationCreatedAt: number
  /** Of the project, newest first. */
  savedConversations: SavedConversation[]
  historyStatus: 'idle' | 'loading' | 'ready'
  historyBusy: boolean
  historyChecked: boolean
  historyError: Reason | null
  entries: ConversationEntry[]
  providers: ProviderInfo[]
  providerId: ProviderId | null
  /** Null leaves the choice to the agent. */
  selectedModelId: string | null
  selectedReasoningEffort: string | null
  runMode: RunMode
  approvalMode: ApprovalMode
  /** Credits that may be spent in this chat without asking. */
  allowance: number | null
  /** Programs that the agent may run in this chat without asking. */
  allowedPrograms: string[]
  /** The person chose a mode. */
  modeChosen: boolean
  /** The card that suggests another mode was shown. */
  nudged: boolean
  /** The last run failed and may go on. */
  canContinue: boolean
  discovery: 'idle' | 'loading' | 'ready'
  phase: AgentPhase
  /** The state line. */
  status: Reason | null
  intent: string | null
  thought: string | null
  activity: AgentActivity | null
  plan: HostEvent<'plan'>['steps']
  error: Reason | null
  runId: string | null
  lastRequestId: string | null
  runStartedAt: number | null
  lastActivityAt: number | null
  /** In use by the agent, null where unknown. */
  model: Pick<HostEvent<'model'>, 'model' | 'effort'> | null
  /** Milliseconds of the run at which it reached a stage. */
  timings: Partial<Record<HostEvent<'timing'>['stage'], number>>
  /** What the person is asked to agree to before the draft is sent. */
  consent: Reason | null
  draft: string
  /** What the person is writing while another request waits in the draft's place; it comes back once that starts. */
  laterDraft: string
  /** For the agent, beside the next prompt. */
  requestContext: string | null
  /** A request that was handed over waits for its start. */
  pendingStart: boolean
  setupProviderId: ProviderId | null
}

export type AgentConversationStore = Store<ConversationState>

/** All that is written and not sent. */
export function writtenText({ draft, laterDraft }: Pick<ConversationState, 'draft' | 'laterDraft'>): string {
  return laterDraft ? joinTexts([laterDraft, draft]) : draft
}

export const UNTITLED_CONVERSATION = 'New conversation'

/** What a conversation begins with, whatever the window's agent and modes are. */
export function freshConversation() {
  return {
    ...IDLE_RUN,
    ...FRESH_APPROVALS,
    conversationId: newId(),
    conversationTitle: UNTITLED_CONVERSATION,
    conversationCreatedAt: Date.now(),
    entries: [],
    draft: '',
    laterDraft: '',
    requestContext: null,
    pendingStart: false,
    consent: null,
    lastRequestId: null,
  }
}

/** What the person has allowed holds for one chat; the next begins with these. */
const FRESH_APPROVALS = {
  allowance: null as number | null,
  allowedPrograms: [] as string[],
  nudged: false,
}

/** No run, and nothing left of an earlier one. */
export const IDLE_RUN: Pick<
  ConversationState,
  | 'phase'
  | 'status'
  | 'intent'
  | 'thought'
  | 'activity'
  | 'plan'
  | 'error'
  | 'canContinue'
  | 'runId'
  | 'runStartedAt'
  | 'lastActivityAt'
  | 'model'
  | 'timings'
> = {
  phase: 'idle',
  status: null,
  intent: null,
  thought: null,
  activity: null,
  plan: [],
  error: null,
  canContinue: false,
  runId: null,
  runStartedAt: null,
  lastActivityAt: null,
  model: null,
  timings: {},
}

export function createConversationStore(): AgentConversationStore {
  return createStore<ConversationState>(() => ({
    ...freshConversation(),
    savedConversations: [],
    historyStatus: 'idle',
    historyBusy: false,
    historyChecked: false,
    historyError: null,
    providers: [],
    providerId: null,
    selectedModelId: null,
    selectedReasoningEffort: null,
    runMode: 'auto',
    approvalMode: 'auto-edit',
    modeChosen: false,
    discovery: 'idle',
    setupProviderId: null,
  }))
}
