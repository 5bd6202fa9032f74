import type { ToolIssue } from '@quobrix/agent-core/wording/issues'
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

/** For a mistake in one field. The pointer counts from the operation; the batch puts its own place in front. */
export function refuseField(issue: ToolIssue, summary = issue.message, facts: object = {}): never {
  return refuseInvalid(summary, { errors: [issue], ...facts })
}

/** Runs what belongs to one operation of a batch, so that pointers lead there from the call's arguments. */
export function atOperation<Result>(index: number, run: () => Result): Result {
  try {
    return run()
  } catch (error) {
    if (!(error instanceof ToolCallError) || !error.data?.errors) throw error
    const errors = error.data.errors.map((issue) => ({
      ...issue,
      pointer: `/operations/${index}${issue.pointer}`,
    }))
    throw new ToolCallError(error.status, error.message, { ...error.data, errors })
  }
}
