import { isAbortError } from '@/base/failures'
import { refuseInvalid, ToolCallError } from '../core/errors'

/** What the trackers cannot do refuses the call in their own words; an abort ends it. */
export async function refusingFailures<Result>(work: Promise<Result>): Promise<Result> {
  try {
    return await work
  } catch (error) {
    if (!(error instanceof Error) || error instanceof ToolCallError || isAbortError(error)) throw error
    return refuseInvalid(error.message)
  }
}
