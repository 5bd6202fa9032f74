/*
 * Turns any failure of an update into the state that the person is shown. The message text is
 * tried against the classes in order, and what fits none becomes `UNKNOWN`.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { UpdateState } from '@quobrix/desktop-bridge/updates'
import { newReason } from '@/base/text-error'

type UpdateFailure = Required<Pick<UpdateState, 'status' | 'code'>> & Reason

export const NEEDS_MOVE: UpdateFailure = {
  code: 'needs-move',
  status: 'needs-move',
  ...newReason('errors.updateMove'),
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
    ...newReason('errors.updateSignature'),
  },
  {
    code: 'network',
    status: 'error',
    words:
      /offline|network|internet|connection|timed out|timeout|resolve|hostname|ENOTFOUND|\bECONN|NSURLErrorDomain|status code 5\d\d/i,
    ...newReason('errors.updateNetwork'),
  },
]

const UNKNOWN: UpdateFailure = {
  code: 'unknown',
  status: 'error',
  ...newReason('errors.updateFailed'),
}

/** What the person reads of a failure, instead of its own words. */
export function classifyUpdateError(failure: unknown): UpdateFailure {
  const text = messageOf(failure)
  // Order decides where several classes fit: "read-only network volume" also has a word of the
  // network class, but `needs-move` stands first. "status code 503" is a network failure, "status
  // code 404" matches nothing.
  const found = CLASSES.find(({ words }) => words.test(text))
  if (!found) return UNKNOWN
  // The pattern serves the search only and must not travel with the state.
  const { words: _, ...known } = found
  return known
}
