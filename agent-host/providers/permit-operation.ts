import {
  approveProviderOperation,
  describeProviderOperation,
  type ProviderOperation,
  safeFolders,
} from '../provider-approvals'
import type { RunContext } from './contract'

/** Whether an operation of the provider may happen: by the run's rules, else by the person's word. */
export async function permitOperation(
  run: RunContext,
  operation: ProviderOperation,
  callId: string,
): Promise<boolean> {
  if (await approveProviderOperation(operation, run)) return true
  if (run.signal.aborted) return false
  return run.approveNative(describeProviderOperation(operation, run.cwd, safeFolders(run)), callId)
}
