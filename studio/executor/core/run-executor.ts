/*
 * Takes the tool calls of one run, puts them in order, carries them out on the open editor and
 * turns every outcome into a receipt. `dispatch` recognises repeated calls and queues new ones;
 * `run` then parses the arguments, admits the call, enters its timeline and routes it by the
 * effect of its tool. Handlers get a context whose checks admit the call anew, because the person
 * can edit, stop the run or switch projects during any wait. The queue, the remembered calls, the
 * image count and the focused timeline are the state that the calls of a run share.
 */
import {
  type AgentAnswers,
  type AgentQuestion,
  agentQuestionSchema,
} from '@quobrix/agent-core/operations/questions'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import {
  type AgentScope,
  type CapabilityCall,
  sameEditorScope,
  type ToolReceipt,
} from '@quobrix/agent-core/records'
import { loadTool } from '@quobrix/agent-core/tools/families'
import { effectOf } from '@quobrix/agent-core/tools/names'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import type { z } from 'zod'
import { createLogger } from '@/base/logger'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import type {
  AgentAuthority,
  Approval,
  ApprovalKind,
  ApprovalRequest,
  HandlerContext,
  ToolPlan,
  ToolResult,
} from '../records'
import { watchNamedLayers } from './call-ids'
import { callTitle } from './call-titles'
import { editsFollowed } from './edit-followers'
import { namingEdits } from './edit-transaction'
import type { EditorExecutor } from './editor-executor'
import { ToolCallError } from './errors'
import { importToolAsset } from './import-asset'
import { checkQuestionAnswers, summarizeQuestionAnswers } from './questions'
import { failureReceipt, invalidArgumentsError, needsRevision, successReceipt } from './receipts'
import {
  isLibraryRead,
  isTimelineFree,
  runsBeside,
  takesAnyRevision,
  worksOnClipsAlone,
} from './timeline-free-tools'

export interface RunExecutorOptions {
  executor: EditorExecutor
  /**
   * Sets the run ID, scope, permissions and stop signal that every call is measured against. The
   * editor executor itself can be shared by several runs.
   */
  authority: AgentAuthority
  /** False when the person declines or the run stops. */
  approve(request: ApprovalRequest, signal: AbortSignal): Promise<boolean>
  /** Null when the card is dismissed or the run stops. */
  askUser?(call: CapabilityCall, card: AgentQuestion, signal: AbortSignal): Promise<AgentAnswers | null>
  onProgress?(callId: string, text: string): void
  /** Before the receipt tells an agent of it. */
  onFailure?(error: unknown, call: CapabilityCall): void
}

/** The editor as it was when a call was let in. */
interface Admission {
  scope: AgentScope
  /**
   * The baseline for later checks: work prepared for this revision is stale once the project has
   * moved on, with the exceptions made in `contextFor`.
   */
  revision: number
}

/**
 * Includes the first attempt, so a read is repeated twice at most.
 */
const MAX_READS = 3
const MAX_IMAGE_READS = 12
/**
 * Covers the answers together with the note that may follow them.
 */
const MAX_SUMMARY = 2000

const FILE_DECLINED = 'File operation declined. No file work was started.'
/**
 * Kinds without an entry get the general sentence in `ask`; a declined edit is worded in
 * `carryOut`.
 */
const DECLINED: Partial<Record<ApprovalKind, string>> = {
  visual: 'Image sharing declined. No project pixels were sent to the provider.',
  service: 'Service request declined. No upload or credit charge was started.',
  asset: FILE_DECLINED,
  delivery: FILE_DECLINED,
}

const log = createLogger('AgentTools')

/** The tool calls of one request of the person: each ends in a receipt, also when it is refused or fails. */
export class AgentRunExecutor {
  /**
   * Keeps the promise and not the finished receipt, so a repeat that arrives while the call still
   * runs shares its outcome. Entries stay for as long as this object lives.
   */
  private readonly calls = new Map<string, { content: string; receipt: Promise<ToolReceipt> }>()
  /** Ends with the last call that may change something or ask the person. */
  private changes: Promise<unknown> = Promise.resolve()
  /**
   * Reads that are still under way. The next change waits for them, so the timeline is not edited
   * by a call beneath a read that was sent earlier.
   */
  private readonly reads = new Set<Promise<unknown>>()
  /**
   * Raised only when a result with images comes back, so failed or declined image reads cost
   * nothing.
   */
  private imageReads = 0
  /** The timeline that calls work on when they name none. */
  private focus: string | null

  constructor(private readonly options: RunExecutorOptions) {
    this.focus = options.authority.scope.compositionId
  }

  /** A repeated call gets the first answer. */
  dispatch(call: CapabilityCall): Promise<ToolReceipt> {
    // Scope and run ID are left out, so they do not make a repeat into another call. The order of
    // keys does count: the same arguments in another order are taken for a different call.
    const content = JSON.stringify([call.tool, call.args, call.sequence])
    const known = this.calls.get(call.callId)
    if (known?.content === content) return known.receipt
    if (known) {
      const message =
        'This call ID belongs to a call with other arguments. Use a new one. Nothing was executed.'
      // This receipt is not stored, so the ID goes on answering for the call that used it first.
      return Promise.resolve(this.fail(call, new ToolCallError('invalid', message)))
    }
    const receipt = this.inOrder(call, () => this.run(call))
    // Stored before `run` can begin, as the queue always starts it from a `then`. A repeat sent
    // right after the first call is therefore already known.
    this.calls.set(call.callId, { content, receipt })
    return receipt
  }

  /** Reads run side by side, and see what the calls before them changed; nothing waits for long work. */
  private inOrder(call: CapabilityCall, run: () => Promise<ToolReceipt>): Promise<ToolReceipt> {
    // Waits for earlier changes but joins neither queue, so no later call waits for it.
    if (runsBeside(call.tool)) return this.changes.then(run)
    const effect = effectOf(call.tool)
    // `ask_user` is kept out of the reads because it waits for a person, and calls sent after it
    // have to wait for the answer.
    const isRead = (effect === 'read' || effect === 'navigate') && call.tool !== 'ask_user'
    if (!isRead) {
      // With a read, an edit and another read sent in that order, the edit waits for the first
      // read and the second read waits for the edit. This relies on `run` resolving with a receipt
      // even on failure: a rejection would be passed on to the calls queued behind it, which would
      // then never run.
      const receipt = Promise.all([this.changes, ...this.reads]).then(run)
      this.changes = receipt
      return receipt
    }
    const receipt = this.changes.then(run)
    this.reads.add(receipt)
    void receipt.finally(() => this.reads.delete(receipt))
    return receipt
  }

  private async run(request: CapabilityCall): Promise<ToolReceipt> {
    // Replaced step by step below, so the `catch` reports on the call in the form it had reached.
    let call = request
    // Does nothing until a timeline is entered, so `finally` can call it after an early failure
    // too.
    let leave = () => {}
    try {
      const { schema } = await loadTool(call.tool)
      // Awaited before `parse`, which may write the current revision into the arguments.
      await editsFollowed()
      call = this.onTimeline(this.parse(call, schema))
      // Run, project and rights are checked before the view is touched, so a refused call opens no
      // timeline. The open timeline cannot be compared yet, as the right one is entered only on
      // the next line.
      this.admit(call, { timeline: false })
      leave = this.enterTimeline(call)
      const admitted = this.admit(call)
      // Asks the original request, because `parse` may have filled in a revision that the caller
      // never named.
      const isPinned = request.args.expectedRevision !== undefined
      // Replaces the revision filled in by `parse` with the admitted one, in case it moved in
      // between.
      if (!isPinned) call = atRevision(call, admitted.revision)
      const result = this.follow(await this.route(call, admitted, isPinned))
      if (result.images) this.imageReads++
      return successReceipt(call, result, this.revision)
    } catch (error) {
      return this.fail(call, error)
    } finally {
      // Runs after the receipt has been built, so the receipt holds the revision from before the
      // timeline is left.
      leave()
    }
  }

  /** A terminal's next command comes with an executor of its own, which begins on the timeline that is open. */
  private follow(result: ToolResult): ToolResult {
    const { opened } = result
    // Only `undefined` means that nothing was opened; `null` is a valid focus.
    if (opened === undefined) return result
    this.focus = opened
    this.options.executor.openTimeline(opened)
    const name = outsideText(getTimelineForComposition(opened).name)
    return { ...result, summary: `${result.summary} Later commands without --sequence work in "${name}".` }
  }

  /** What stopped the run or moved the project explains a fault better than the fault itself. */
  private fail(call: CapabilityCall, error: unknown): ToolReceipt {
    let reason = error
    // A `ToolCallError` already carries its own reason. Any other error is checked against the
    // state of the run first: a handler that breaks because the run was stopped is reported as
    // cancelled, not with its own message.
    if (!(error instanceof ToolCallError)) {
      try {
        this.admit(call, { timeline: false })
      } catch (refusal) {
        reason = refusal
      }
    }
    this.options.onFailure?.(reason, call)
    return failureReceipt(call, reason, this.revision)
  }

  private get revision(): number {
    // Zero stands for no open project, so a receipt can still be made then.
    return this.options.executor.current?.revision ?? 0
  }

  private onTimeline(call: CapabilityCall): CapabilityCall {
    const { sequence, scope } = call
    const compositionId =
      sequence === undefined ? this.focus : this.options.executor.resolveTimeline(sequence)
    // Overwrites whatever timeline the caller put in the scope. Without a named sequence the focus
    // decides.
    return { ...call, scope: { ...scope, compositionId } }
  }

  /** The answer leaves a timeline that only this call names. */
  private enterTimeline({ tool, sequence, scope: { compositionId } }: CapabilityCall): () => void {
    const { executor } = this.options
    if (!isTimelineFree(tool)) {
      // A call that navigates stays on the timeline it names, so it falls through to
      // `openTimeline`, which has no way back.
      const isVisit = sequence !== undefined && effectOf(tool) !== 'navigate'
      if (isVisit) return executor.visitTimeline(compositionId)
      // Also reached by calls that name no timeline: if the person has moved elsewhere, the focus
      // of the run is opened again and stays open.
      if (executor.current?.scope.compositionId !== compositionId) executor.openTimeline(compositionId)
    }
    return () => {}
  }

  private parse(call: CapabilityCall, schema: z.ZodType): CapabilityCall {
    // Fills in a revision that the schema asks for and the caller left out. At revision 4, `{}` is
    // checked as `{ expectedRevision: 4 }` and does not fail for a field the caller need not know.
    const isRevisionMissing = needsRevision(schema) && call.args.expectedRevision === undefined
    const args = isRevisionMissing ? { ...call.args, expectedRevision: this.revision } : call.args
    const parsed = schema.safeParse(args)
    if (!parsed.success) throw invalidArgumentsError({ ...call, args }, parsed.error, schema)
    // Hands on the parsed data and not the input, so whatever the schema fills in or converts
    // reaches the handler.
    return { ...call, args: parsed.data as CapabilityCall['args'] }
  }

  /** Throws unless the call may act on the project as it is open now. */
  private admit(call: CapabilityCall, { timeline = true }: { timeline?: boolean } = {}): Admission {
    const { executor, authority } = this.options
    // Comes first, so a stopped run reports `cancelled` even if the project has changed as well.
    if (authority.signal.aborted) {
      throw new ToolCallError('cancelled', 'Run stopped. No further changes were applied.')
    }
    const { current } = executor
    // Both the call and the open project are compared with the scope the run was started for;
    // agreement between those two alone would not be enough.
    const isSameContext =
      current &&
      call.runId === authority.runId &&
      sameEditorScope(call.scope, authority.scope) &&
      sameEditorScope(current.scope, authority.scope)
    if (!isSameContext) {
      throw new ToolCallError('stale', 'The project or editing context changed. Start a new request.')
    }
    // Compared apart from the rest, so that callers can leave it out while the timeline is not
    // entered yet or no longer matters.
    if (timeline && !isTimelineFree(call.tool) && current.scope.compositionId !== call.scope.compositionId) {
      throw new ToolCallError(
        'stale',
        'Another timeline was opened while this ran. Nothing was applied: run the command again.',
      )
    }
    if (!authority.permissions.includes(effectOf(call.tool))) {
      throw new ToolCallError('denied', 'This connection is not allowed to use that capability.')
    }
    return current
  }

  private route(call: CapabilityCall, admitted: Admission, isPinned: boolean): Promise<ToolResult> {
    // Handled ahead of the switch because the question goes to the person through
    // `options.askUser`, not to a tool handler.
    if (call.tool === 'ask_user') return this.askUser(call, admitted)
    switch (effectOf(call.tool)) {
      case 'read':
        return this.read(call, admitted, isPinned)
      case 'edit':
      case 'service':
        // A service may return a plan to commit just like an edit, or a finished result;
        // `carryOut` accepts both.
        return this.carryOut(call, admitted)
      case 'navigate':
        return this.options.executor.run(call, this.contextFor(call, admitted)) as Promise<ToolResult>
      default:
        return this.runWithConsent(call, admitted)
    }
  }

  /** Repeated while the timeline moves under it, unless the call wants one revision of it. */
  private async read(request: CapabilityCall, admitted: Admission, isPinned: boolean): Promise<ToolResult> {
    let before = admitted
    for (let reads = 1; ; reads++) {
      const call = isPinned ? request : atRevision(request, before.revision)
      // The full check, with the revision. For a pinned call it is also what ends the loop: once
      // the timeline has moved, the next round finds that the named revision is not the admitted
      // one and throws.
      this.contextFor(call, before).assertCurrent()
      // The handler gets a looser check that ignores the revision. Otherwise a change in the
      // middle of a read would end it as stale instead of having it repeated.
      const context = { ...this.contextFor(call, before), assertCurrent: () => void this.admit(call) }
      const result = (await this.options.executor.run(call, context)) as ToolResult
      const now = this.admit(call)
      // Library reads are returned although the timeline moved. For the others an equal revision
      // before and after proves that the result describes a single state.
      if (isLibraryRead(call.tool) || now.revision === before.revision) return result
      // If the revision goes from 4 to 5, 6 and 7 during three reads, the third one throws and
      // names 7.
      if (reads === MAX_READS) {
        throw new ToolCallError(
          'stale',
          `The timeline kept changing during this read (now revision ${now.revision}). Read it again in a moment.`,
        )
      }
      before = now
    }
  }

  /** Pictures leave the studio, and files are written, only after the person's yes. */
  private async runWithConsent(call: CapabilityCall, admitted: Admission): Promise<ToolResult> {
    const isVisual = effectOf(call.tool) === 'visual'
    // Checked before the handler runs, so the person is not asked about pictures that could not be
    // shared anyway.
    if (isVisual && this.imageReads >= MAX_IMAGE_READS) {
      throw new ToolCallError(
        'invalid',
        `This request has used all ${MAX_IMAGE_READS} of its image reads. Work from the frames you already have and ask the user to check the rest in the viewer; their next message starts a new allowance.`,
        { blocked: { reason: 'limit', limit: MAX_IMAGE_READS } },
      )
    }
    const context = this.contextFor(call, admitted)
    // Cancelling an export needs no yes. All other tools here start unapproved.
    let isApproved = call.tool === 'cancel_export'
    const approve = async (request: Approval) => {
      // Throws when the person declines, so the flag is set only after a yes.
      await context.approve(request)
      isApproved = true
    }
    context.assertCurrent()
    const result = (await this.options.executor.run(call, { ...context, approve })) as ToolResult
    if (!isVisual) {
      // Only the scope is checked again: edits made while a file was being written do not discard
      // its result, whereas pictures below must still match the timeline.
      context.assertScope()
      if (!isApproved) throw new ToolCallError('error', 'No reviewed delivery result was produced.')
      return result
    }
    context.assertCurrent()
    if (!isApproved || !result.images?.length) {
      throw new ToolCallError('error', 'No approved image evidence was produced.')
    }
    return result
  }

  /** Prepares first, asks next, and changes the project last and at once. */
  private async carryOut(call: CapabilityCall, admitted: Admission): Promise<ToolResult> {
    const { executor, authority, approve } = this.options
    const context = this.contextFor(call, admitted)
    // Keeps preparation from starting for a call that is already out of date.
    context.assertCurrent()
    const plan = await executor.run(call, context)
    // A service whose credits were approved on the way leaves nothing to commit.
    if (!('commit' in plan)) return plan
    try {
      // From here on the plan exists and `finally` releases it, whether it is a no-op, declined,
      // stale or committed.
      context.assertCurrent()
      // Nothing would change, so the person is not asked.
      if (plan.noOp) return { ...plan.noOp, changed: false }
      const { summary, details, credits, approvalKind: kind = 'edit', requiresExplicitApproval } = plan
      const request: ApprovalRequest = {
        call,
        kind,
        summary,
        details,
        ...(credits !== undefined && { credits }),
        ...(requiresExplicitApproval && { requiresExplicitApproval }),
      }
      const isApproved = await approve(request, authority.signal)
      // Precedes the look at the answer, so a stop or an edit during the question is reported as
      // such and not as a refusal by the person.
      context.assertCurrent()
      if (!isApproved) {
        throw new ToolCallError(
          'denied',
          'Request declined. The timeline was not changed. Any completed preparation remains cached.',
        )
      }
      await plan.validate?.()
      // `validate` may have taken a while, so the project is checked once more. Plans marked as
      // lasting skip this and commit even though the timeline moved.
      if (!plan.isLasting) context.assertCurrent()
      // Follows the check without any `await` between them, so no other edit can slip in before
      // the commit.
      const result = namingEdits(callTitle(call), () => plan.commit())
      await editsFollowed()
      // The `await` matters: without it `finally` would dispose of the plan while `afterCommit` is
      // still using it.
      return await this.finish(call, plan, result)
    } finally {
      await disposePlan(plan)
    }
  }

  /** The edit stands, whatever becomes of the work after it. */
  private async finish(call: CapabilityCall, plan: ToolPlan, result: ToolResult): Promise<ToolResult> {
    if (!plan.afterCommit) return result
    try {
      // The commit itself has moved the revision, say from 4 to 5. The follow-up work is admitted
      // at 5 and its arguments rewritten to match, or its first check would find it stale.
      const admitted = this.admit(call)
      return await plan.afterCommit(result, this.contextFor(atRevision(call, admitted.revision), admitted))
    } catch (error) {
      log.warn('Work after an edit failed', error)
      return result
    }
  }

  private async askUser(call: CapabilityCall, admitted: Admission): Promise<ToolResult> {
    const { askUser, authority } = this.options
    if (!askUser) throw new ToolCallError('denied', 'This connection does not support in-chat questions.')
    const card = agentQuestionSchema.parse(call.args)
    const given = await askUser(call, card, authority.signal)
    // Admits the call again before looking at the answer, so a stopped run does not pass for a
    // dismissed question.
    const { revision } = this.admit(call)
    if (!given) {
      throw new ToolCallError(
        'denied',
        'Question dismissed. Do not assume an answer or start the proposed action.',
      )
    }
    const answers = checkAnswers(card, given)
    const note =
      revision === admitted.revision
        ? ''
        : ' The timeline changed while the user answered; read it before editing.'
    // The answers give way to the note, so a long answer cannot push out the warning that the
    // timeline changed.
    const told = cutText(summarizeQuestionAnswers(card, answers), MAX_SUMMARY - note.length)
    // An answer is not an approval: an edit that follows from it still goes through its own
    // question.
    return { summary: told + note, data: { answers, permissionGranted: false } }
  }

  private contextFor(call: CapabilityCall, { revision }: Admission): HandlerContext {
    const { authority, onProgress } = this.options
    // Leaves out the open timeline and the revision, for work that stays valid while the person
    // goes on editing.
    const assertScope = () => void this.admit(call, { timeline: false })
    // The watch begins when the context is made, so the context has to exist before the work whose
    // clips it guards.
    const isUntouched = worksOnClipsAlone(call.tool) ? watchNamedLayers(call.args) : () => false
    const assertCurrent = () => {
      const now = this.admit(call)
      // For a call admitted at 4, a live revision of 5 is stale unless the tool works on clips
      // alone and the named ones are untouched. A caller who named 3 is refused in either case,
      // because 3 is not the admitted revision, except for tools that take any revision.
      const expected = takesAnyRevision(call.tool) ? revision : (call.args.expectedRevision ?? revision)
      const isCurrent = expected === revision && (now.revision === revision || isUntouched())
      if (isTimelineFree(call.tool) || isCurrent) return
      const what = effectOf(call.tool) === 'delivery' ? 'this file operation' : 'this request'
      throw new ToolCallError(
        'stale',
        `The project is at revision ${now.revision}, and ${what} was made for revision ${expected}. Nothing was applied: read the timeline again.`,
      )
    }
    const ask = async (kind: ApprovalKind, request: Approval) => {
      // Checked on both sides of the question: before it, so nobody is asked about outdated work,
      // and after it, because the project may have changed while the person decided.
      assertCurrent()
      const isApproved = await this.options.approve({ ...request, call, kind }, authority.signal)
      assertCurrent()
      if (!isApproved)
        throw new ToolCallError('denied', DECLINED[kind] ?? 'The person declined this request.')
    }
    return {
      signal: authority.signal,
      revision,
      assertCurrent,
      assertScope,
      onProgress: (text) => onProgress?.(call.callId, text),
      approve: (request) => ask(effectOf(call.tool) as ApprovalKind, request),
      async approveService(request) {
        // The admission covers only the effect of the tool itself. A tool with another effect that
        // needs a service on the way must have this right as well.
        if (!authority.permissions.includes('service')) {
          throw new ToolCallError('denied', 'This connection cannot authorize uploads or credit usage.')
        }
        await ask('service', request)
      },
      // Passes the scope check alone, so an edit to the timeline during an import does not stop
      // it.
      importAsset: (file, attribution) => importToolAsset(file, attribution, assertScope),
    }
  }
}

/** For tools whose calls name a revision. */
function atRevision(call: CapabilityCall, revision: number): CapabilityCall {
  // Tools whose arguments hold no revision are left alone, so no unknown field is added to them.
  if (call.args.expectedRevision === undefined) return call
  return { ...call, args: { ...call.args, expectedRevision: revision } }
}

function checkAnswers(card: AgentQuestion, given: AgentAnswers): AgentAnswers {
  try {
    return checkQuestionAnswers(card, given)
  } catch {
    // Gives any mismatch one plain refusal in place of the inner error.
    throw new ToolCallError('invalid', 'The answers did not match the question. No action was performed.')
  }
}

async function disposePlan(plan: ToolPlan): Promise<void> {
  try {
    await plan.dispose?.()
  } catch (error) {
    // Only logged, because this runs in a `finally`: an error thrown here would replace the
    // receipt of an edit that has already been made.
    log.warn('A prepared edit could not be released', error)
  }
}
