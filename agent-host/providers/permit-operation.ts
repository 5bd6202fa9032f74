import {
  approveProviderOperation,
  describeProviderOperation,
  type ProviderOperation,
  safeFolders,
} from '../provider-approvals'
import type { RunContext } from './contract'

/** By whose word an operation of the provider may happen: that of the run's rules, else of the person. */
export async function permitOperation(
  run: RunContext,
  operation: ProviderOperation,
  callId: string,
): Promise<'rules' | 'person' | undefined> {
  if (await approveProviderOperation(operation, run)) return 'rules'
  if (run.signal.aborted) return undefined
  const prompt = describeProviderOperation(operation, run.cwd, safeFolders(run))
  return (await run.approveNative(prompt, callId)) ? 'person' : undefined
}
