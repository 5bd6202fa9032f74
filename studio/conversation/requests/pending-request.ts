/*
 * Keeps the single request that home leaves for a project until the editor takes it up. Queuing
 * one binds it to the workspace scope that is open at that moment, and the end of that scope
 * clears it. The store goes back to one shared empty state each time.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newId } from '@/base/ids'
import { createStore } from '@/base/store'
import { openWorkspaceScope } from '@/storage/session'
import type { CreationRequest, PendingAgentRequest } from '../records'

interface PendingRequestState {
  pending: PendingAgentRequest | null
  phase: 'idle' | 'preparing' | 'error'
  progress: string
  error: Reason | null
  /** What was sent, once it was. */
  prompt: string | null
  autoSend: boolean
}

/**
 * Both the initial state and what clearing restores.
 */
const NOTHING_PENDING: PendingRequestState = {
  pending: null,
  phase: 'idle',
  progress: '',
  error: null,
  prompt: null,
  autoSend: false,
}

/** The one request that home left for a project. */
export const PendingRequestStore = createStore<PendingRequestState>(() => NOTHING_PENDING)

/** Replaces an earlier one. It is dropped by itself when account or workspace close. */
export function queuePendingRequest(
  projectId: string,
  {
    source = null,
    supporting = [],
    request = null,
    contextConsent,
    ...rest
  }: Partial<
    Pick<PendingAgentRequest, 'source' | 'request' | 'supporting' | 'intakeId' | 'contextConsent' | 'panel'>
  > = {},
): PendingAgentRequest {
  const scope = openWorkspaceScope()
  const pending: PendingAgentRequest = {
    id: newId(),
    projectId,
    scope,
    source,
    supporting,
    request,
    setup: null,
    ...(contextConsent && { contextConsent: structuredClone(contextConsent) }),
    ...rest,
  }
  // Starts from the empty state, so that phase, progress, error and sent prompt of an earlier
  // request do not carry over.
  PendingRequestStore.setState({ ...NOTHING_PENDING, pending, autoSend: true })
  scope.signal.addEventListener('abort', () => {
    // An earlier request's scope may end after a newer one was queued; comparing the objects keeps
    // the newer one in place.
    if (PendingRequestStore.getState().pending === pending) clearPendingRequest()
  })
  return pending
}

export function clearPendingRequest(): void {
  PendingRequestStore.setState(NOTHING_PENDING)
}

/** The request that started the project. */
export function pendingCreationRequest(): { projectId: string; request: CreationRequest } | null {
  // The answer is also null when a request is pending that brought only files or a panel.
  const { pending } = PendingRequestStore.getState()
  return pending?.request ? { projectId: pending.projectId, request: pending.request } : null
}
