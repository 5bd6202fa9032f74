/*
 * Keeps a port registered through which the planner's screen sees the state of this session and
 * sends messages to its agent. A port is a snapshot: when one of the watched store fields changes,
 * a new one is registered and the one before it removed. The creation request is read in the
 * background and joins the port once that is done. Approving a plan stores the approval first and
 * only then tells the agent to build.
 */
import { isPlanApproved } from '@quobrix/agent-core/plan/contents'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newReason, reasonOf } from '@/base/text-error'
import { PlanStore } from '@/document/core/plan-store'
import { readCreationRecord } from '@/storage/workspace/project-files'
import { editProjectPlan, registerPlannerPort } from '../planner-port'
import type { CreationRequest, PlannerPort } from '../records'
import { pendingCreationRequest } from '../requests/pending-request'
import { storeScriptDrafts } from '../script-drafts'
import type { AgentSessionController } from './agent-session-controller'
import type { AgentConversationStore, ConversationState } from './conversation-store'

const BUILD_PLAN = 'I approved the plan. Build it now.'
const GO_ON_BUILDING = 'Go on building the plan: make the scenes that are not ready, and keep those that are.'

/** What the port is made of. */
const PORT_FIELDS = [
  'entries',
  'phase',
  'providers',
  'providerId',
  'runMode',
  'setupProviderId',
  'pendingStart',
  'historyBusy',
] as const satisfies readonly (keyof ConversationState)[]

/** Lets the planner's screen work through this session until the answer is called. */
export function publishPlannerPort(
  projectId: string,
  store: AgentConversationStore,
  controller: AgentSessionController,
): () => void {
  // Stays null until readRequest settles, so the first port goes out without it.
  let request: CreationRequest | null = null
  let remove = () => {}
  let isOver = false
  const send = (text: string) => controller.submitBesideDraft(text)

  const publish = () => {
    // The request may be found after the port was closed; publishing then would register a port
    // that nobody removes.
    if (isOver) return
    // The old port goes only after the new one is registered, which avoids a gap without any.
    const previous = remove
    remove = registerPlannerPort({
      projectId,
      request,
      ...plannerState(store.getState()),
      send,
      // Being async, it turns an unexpected throw into a rejected promise.
      approve: async (credits) => approvePlan(projectId, send, credits),
    })
    previous()
  }
  const unsubscribe = store.subscribe((state, previous) => {
    // Compares by reference. A field that plannerState reads must be listed in PORT_FIELDS, or the
    // port would show an old value.
    if (PORT_FIELDS.some((field) => state[field] !== previous[field])) publish()
  })
  publish()
  void readRequest(projectId).then((found) => {
    request = found
    publish()
  })
  return () => {
    isOver = true
    unsubscribe()
    remove()
  }
}

function plannerState(state: ConversationState): Pick<PlannerPort, 'agentReady' | 'runMode' | 'running'> {
  const { providers, providerId, runMode, phase, setupProviderId, pendingStart, historyBusy } = state
  const isInstalled = providers.some(({ id, status }) => id === providerId && status === 'ready')
  return {
    agentReady: isInstalled && !setupProviderId && !pendingStart && !historyBusy,
    runMode,
    running: phase !== 'idle',
  }
}

/** Marks the open version as approved, then has it built, or what is left of it. */
function approvePlan(
  projectId: string,
  send: PlannerPort['send'],
  credits: number,
): { status: string; error?: Reason } {
  // Runs before the plan is read, so that whatever it changes in the plan is part of what gets
  // approved.
  storeScriptDrafts(projectId)
  const { plan } = PlanStore.getState()
  if (!plan) return { status: 'failed', error: newReason('errors.planMissing') }
  // A version approved earlier keeps its approval, with its time and credits; the agent is only
  // asked to go on.
  if (isPlanApproved(plan)) {
    send(GO_ON_BUILDING)
    return { status: 'approved' }
  }
  const approved = { ...plan, approval: { version: plan.version, at: Date.now(), credits } }
  try {
    editProjectPlan(projectId, plan, approved)
  } catch (error) {
    // Returns before anything is sent, so the agent is not told to build a plan whose approval was
    // not stored.
    return { status: 'failed', error: reasonOf(error) }
  }
  send(BUILD_PLAN)
  return { status: 'approved' }
}

/** What home asked for, also once it was carried out. */
async function readRequest(projectId: string): Promise<CreationRequest | null> {
  const pending = pendingCreationRequest()
  // The pending request may belong to another project, in which case the record of this one is
  // read.
  if (pending?.projectId === projectId) return pending.request
  // A record that cannot be read counts as no request.
  const record = (await readCreationRecord(projectId).catch(() => null)) as {
    request?: Partial<CreationRequest>
  } | null
  return typeof record?.request?.prompt === 'string' ? (record.request as CreationRequest) : null
}
