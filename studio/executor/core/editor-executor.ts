/*
 * Ties one project in the open editor to the tool calls of an agent. `observe`, called after
 * document changes, first waits until the project has loaded, then raises a revision number
 * whenever the document's signature differs from the last. `run` passes calls to their handlers
 * with a signal that also ends with the executor. Once another project opens or the workspace
 * ends, the executor is disposed for good, and a new one is needed.
 */
import type { AgentScope, CapabilityCall } from '@quobrix/agent-core/records'
import { effectOf } from '@quobrix/agent-core/tools/names'
import { newId } from '@/base/ids'
import { HistoryStore } from '@/document/core/history'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { HistoryEntry } from '@/document/records'
import { currentWorkspace } from '@/storage/session'
import type { HandlerContext, ToolPlan, ToolResult } from '../records'
import { documentSignature, subscribeDocument } from './document-signature'
import { ToolCallError } from './errors'
import { openTimeline, resolveTimeline, visitTimeline } from './timelines'
import { toolHandler } from './tool-handlers'

const PICTURES_READY_MS = 60_000

/** The open editor as the tools see it, until it leaves its project, account or workspace. */
export class EditorExecutor {
  /** Settles once the project is loaded; tools wait for it. */
  readonly opened: Promise<void>

  readonly resolveTimeline = resolveTimeline
  readonly openTimeline = openTimeline
  readonly visitTimeline = visitTimeline

  /**
   * Its signal is also the mark of being disposed: `current`, `run` and `observe` all look at it.
   */
  private readonly lifetime = new AbortController()
  private readonly workspace = currentWorkspace()
  /**
   * New for each executor, so scopes from two executors differ even for the same project.
   */
  private readonly epoch = newId()
  private readonly revisionListeners = new Set<(revision: number) => void>()
  private readonly unsubscribe: () => void
  private readonly finishOpening: () => void
  private isOpen = false
  private revision = 0
  private signature: readonly unknown[] = []

  /** The project may still be opening. */
  constructor(
    private readonly projectId: string | undefined = CurrentProjectStore.getState().currentProject?.id,
  ) {
    // The promise runs its function at once, so this holds the real `resolve` by the time it is
    // stored in the field.
    let finishOpening = () => {}
    this.opened = new Promise((resolve) => {
      finishOpening = resolve
    })
    this.finishOpening = finishOpening
    this.unsubscribe = subscribeDocument(() => this.observe())
    this.workspace?.signal.addEventListener('abort', () => this.dispose(), { signal: this.signal })
    // The project may have loaded already, and then no store change would come to mark it as open.
    this.observe()
  }

  get signal(): AbortSignal {
    return this.lifetime.signal
  }

  /** None while no project is open. */
  get current(): { scope: AgentScope; revision: number } | undefined {
    const { workspace, projectId, epoch, revision } = this
    if (this.signal.aborted || !workspace || !projectId) return undefined
    const compositionId = this.isOpen ? CompositionNavigationStore.getState().activeCompositionId : null
    const { account, workspaceId } = workspace
    return { scope: { accountKey: account.key, workspaceId, projectId, compositionId, epoch }, revision }
  }

  /** Told after each change of the document. */
  subscribeRevision(listener: (revision: number) => void): () => void {
    this.revisionListeners.add(listener)
    return () => this.revisionListeners.delete(listener)
  }

  /** Whether an agent's edit still stands. */
  getEditState(undoToken: string): 'applied' | 'undone' | 'unknown' {
    const { undoStack, redoStack } = HistoryStore.getState()
    const isEdit = ({ type, payload }: HistoryEntry) => type === 'AGENT_EDIT' && payload.callId === undoToken
    if (undoStack.some(isEdit)) return 'applied'
    // `unknown` means that neither stack has the edit, whether it was never made or its step is
    // gone.
    return redoStack.some(isEdit) ? 'undone' : 'unknown'
  }

  /** Hands an admitted call to its tool. */
  run(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan | ToolResult> {
    const signal = AbortSignal.any([this.signal, context.signal])
    // This method is not async, so a call that comes too late throws here instead of returning a
    // rejected promise.
    signal.throwIfAborted()
    if (effectOf(call.tool) === 'visual') return this.readPictures(call, { ...context, signal })
    return toolHandler(call.tool)(call, { ...context, signal })
  }

  dispose(): void {
    this.unsubscribe()
    this.revisionListeners.clear()
    this.lifetime.abort()
    // Whoever waits for `opened` is released even if the project never loaded, and must then look
    // at `signal` or `current`.
    this.finishOpening()
  }

  /** Once the person has agreed to share pictures, they must be made within a minute. */
  private async readPictures(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan | ToolResult> {
    const timeout = new AbortController()
    const signal = AbortSignal.any([context.signal, timeout.signal])
    let timer: ReturnType<typeof setTimeout> | undefined
    try {
      return await toolHandler(call.tool)(call, {
        ...context,
        signal,
        async approve(request) {
          // Waiting for the person takes nothing from the minute, and if this throws, no timer
          // starts.
          await context.approve(request)
          timer = setTimeout(() => timeout.abort(), PICTURES_READY_MS)
        },
        // The outer check goes first, so its reason wins over the timeout when both apply.
        assertCurrent() {
          context.assertCurrent()
          if (!timeout.signal.aborted) return
          throw new ToolCallError('error', 'The pictures took over a minute. Ask for fewer or smaller ones.')
        },
      })
    } finally {
      clearTimeout(timer)
    }
  }

  private observe(): void {
    if (this.signal.aborted) return
    const openId = CurrentProjectStore.getState().currentProject?.id
    if (!this.isOpen) {
      if (!this.projectId || openId !== this.projectId || useTimelineStore.getState().isTimelineLoading)
        return
      // The first signature is only a starting point: the revision stays 0 and no listener is
      // told.
      this.isOpen = true
      this.signature = documentSignature()
      this.finishOpening()
      return
    }
    if (openId !== this.projectId) {
      this.dispose()
      return
    }
    const signature = documentSignature()
    // Stores also report changes that the signature leaves out, and these end here. `Object.is`
    // treats NaN as equal to itself, which `===` would report as a change each time.
    if (signature.every((entry, at) => Object.is(entry, this.signature[at]))) return
    this.signature = signature
    // Raised before anyone is told, so the first change after opening is announced as 1 and
    // `current` agrees with it.
    this.revision++
    for (const listener of this.revisionListeners) listener(this.revision)
  }
}
