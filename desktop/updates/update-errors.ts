import type { UpdateState } from '@quobrix/desktop-bridge/updates'

type UpdateFailure = Required<Pick<UpdateState, 'status' | 'message' | 'code'>>

export const NEEDS_MOVE: UpdateFailure = {
  code: 'needs-move',
  status: 'needs-move',
  message: 'Move Quobrix Studio to your Applications folder to install updates.',
}

/** The first class whose words occur in the failure is its own. */
const CLASSES: readonly (UpdateFailure & { words: RegExp })[] = [
  {
    ...NEEDS_MOVE,
    words: /read-?only|\btranslocat|could not be moved|not writable|permission denied/i,
  },
  {
    code: 'signature',
    status: 'error',
    words: /code ?sign|signature|designated requirement|untrusted/i,
    message: 'The downloaded update could not be verified, so it was not installed.',
  },
  {
    code: 'network',
    status: 'error',
    words:
      /offline|network|internet|connection|timed out|timeout|resolve|hostname|ENOTFOUND|\bECONN|NSURLErrorDomain|status code 5\d\d/i,
    message: 'The update service could not be reached. Check your connection and try again.',
  },
]

const UNKNOWN: UpdateFailure = {
  code: 'unknown',
  status: 'error',
  message: 'The update could not be completed. Try again later.',
}

/** What the person reads of a failure, instead of its own words. */
export function classifyUpdateError(failure: unknown): UpdateFailure {
  const text = failure instanceof Error ? failure.message : String(failure)
  const { status, message, code } = CLASSES.find(({ words }) => words.test(text)) ?? UNKNOWN
  return { status, message, code }
}
