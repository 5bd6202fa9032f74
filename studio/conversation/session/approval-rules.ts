import { isPlanApproved, isPlanOperation } from '@quobrix/agent-core/plan/contents'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { runText } from '@/base/run-texts'
import { StudioSettingsStore } from '@/base/settings'
import { PlanStore } from '@/document/core/plan-store'
import type { ApprovalKind, ApprovalRequest } from '@/executor/records'
import type { ApprovalDetails, ApprovalMode, RunMode } from '../records'

/** What the person allowed for one chat. */
export interface StandingAnswers {
  /** Credits. */
  allowance: number | null
  allowedPrograms: readonly string[]
}

/** As many as a request names at most. */
const MAX_NAMED_PROGRAMS = 12

/** The state line while a card waits. */
export const APPROVAL_STATUS: Record<ApprovalKind, Reason> = {
  edit: runText('reviewEdit'),
  visual: runText('sharePictures'),
  service: runText('approveService'),
  asset: runText('approveImport'),
  delivery: runText('approveFile'),
  history: runText('reviewHistory'),
  agent: runText('reviewStep'),
}

/**
 * Whether a request goes through without a card. Paid steps ask in every mode unless the person set credits aside, and
 * so does what must be approved each time.
 */
export function approvesItself(
  request: ApprovalRequest,
  mode: ApprovalMode,
  { allowance, allowedPrograms }: StandingAnswers,
): boolean {
  const { kind, credits, requiresExplicitApproval } = request
  if (requiresExplicitApproval) return false
  if (credits !== undefined && credits !== 0) return credits > 0 && credits <= (allowance ?? 0)
  if (kind === 'agent') {
    const { risk, programs = [] } = accessOf(request)
    if (mode === 'full-access') return true
    if (risk === 'destructive') return false
    // A full list may leave programs out.
    const isWhole = programs.length > 0 && programs.length < MAX_NAMED_PROGRAMS
    if (isWhole && programs.every((program) => allowedPrograms.includes(program))) return true
    return mode === 'auto-edit' && risk === 'routine'
  }
  // An upload whose price is not known.
  if (kind === 'service') return mode === 'full-access' || (mode === 'auto-edit' && credits === 0)
  return mode !== 'review' || writesPlan(request)
}

/** A plan has an approval of its own, and until then it changes nothing in the video. */
function writesPlan({ call }: ApprovalRequest): boolean {
  const { operations } = call.args
  return call.tool === 'organize_assets' && Array.isArray(operations) && operations.every(isPlanOperation)
}

export function approvalDetails(request: ApprovalRequest): ApprovalDetails {
  const { credits, requiresExplicitApproval } = request
  const { risk, command, programs, reason, managed } = accessOf(request)
  return {
    ...(risk && { risk }),
    ...(command && { command }),
    ...(programs?.length && { programs }),
    ...(reason && { reason }),
    ...(credits !== undefined && { credits: Number.isFinite(credits) ? credits : null }),
    ...(requiresExplicitApproval && { required: true }),
    ...(managed && { managed: true }),
  }
}

/** What goes with a run mode: a plan is built without questions only once the person has approved it. */
export function approvalModeOf(runMode: RunMode): ApprovalMode {
  if (runMode === 'auto') return autoApprovalMode()
  const { plan } = PlanStore.getState()
  return runMode === 'plan' && plan && isPlanApproved(plan) ? 'auto-edit' : 'review'
}

export function autoApprovalMode(): ApprovalMode {
  return StudioSettingsStore.getState().keepFullAccess ? 'full-access' : 'auto-edit'
}

function accessOf({ call }: ApprovalRequest): Partial<ToolArgs<'request_agent_access'>> {
  return call.tool === 'request_agent_access' ? (call.args as ToolArgs<'request_agent_access'>) : {}
}
