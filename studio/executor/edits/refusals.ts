import { refuseInvalid, ToolCallError } from '../core/errors'

/** The commands and rules of the editor throw plain sentences; here they become refusals of the call. */
export function refusingErrors<Result>(run: () => Result): Result {
  try {
    return run()
  } catch (error) {
    if (!(error instanceof Error) || error instanceof ToolCallError) throw error
    return refuseInvalid(error.message)
  }
}

/** For the checks of editing, which answer the reason or undefined. */
export function refuseFor(reason: string | undefined): void {
  if (reason !== undefined) refuseInvalid(reason)
}
