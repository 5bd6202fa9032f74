import { isAbortError } from '@/base/failures'
import { reasonOf } from '@/base/text-error'
import { WorkspaceScopeClosedError } from '@/storage/session'
import { refuseInvalid, ToolCallError } from '../core/errors'

/** What the trackers cannot do refuses the call in their own words; an abort ends it. */
export async function refusingFailures<Result>(work: Promise<Result>): Promise<Result> {
  try {
    return await work
  } catch (error) {
    const isToldElsewhere =
      error instanceof ToolCallError || error instanceof WorkspaceScopeClosedError || isAbortError(error)
    if (!(error instanceof Error) || isToldElsewhere) throw error
    return refuseInvalid(reasonOf(error))
  }
}
