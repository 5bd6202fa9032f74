import type { ToolIssue } from '@quobrix/agent-core/wording/issues'
import { reasonOf } from '@/base/text-error'
import type { Outcome, Refusal, RefusalReason } from '@/editing/records'
import { refuseInvalid, ToolCallError } from '../core/errors'

type Sentences = Record<RefusalReason, string>

const REFUSALS: Sentences = {
  captions: 'Captions follow their clip. Move or trim the clip that they belong to.',
  'in-transition':
    'Cannot split inside a transition zone. Choose another frame or remove the transition first.',
  linked: 'These clips could not be linked.',
  locked: 'A target or linked clip is on a locked track. Unlock it before editing.',
  loop: 'A composition cannot play as a transition inside itself.',
  'no-cut': 'These clips cannot support the requested transition.',
  'no-footage': 'The transition needs more source handles for that duration.',
  'no-gap': 'There is no gap to close. Read the timeline for the current gaps.',
  'no-group': 'Choose groups: group_clips makes one.',
  'no-layers': 'Only visual layers can join a group.',
  'no-picture': 'Only video, image, graphic and composition clips can take a transition.',
  'no-room':
    'Other clips, or one linked with it, leave no room there. Choose an empty span or another track.',
  'no-shader': 'A shader transition needs its shader.',
  'not-adjoining':
    'Join needs adjoining timeline edges and continuous original-source frames, with no gap or omitted source time.',
  'not-alike':
    'These clips have different authored properties or captions. Joining would discard the right clip treatment.',
  'not-forward': 'Joining requires forward clips with explicit source bounds and FPS.',
  'not-linked': 'These clips are not linked with others.',
  'not-pieces': 'Join only pieces that were split from one clip. These two were placed separately.',
  'other-source':
    'Join segments from the same project audio/video source, not different footage or composition wrappers.',
  'other-track': 'Join two different audio/video segments on the same track.',
  outside: 'Split inside the clip and those linked with it, after their first frame and before their end.',
}

/** What a command did. Why it did nothing becomes the refusal of the call; a tool may put a reason in its own words. */
export function accepted<Result extends object>(
  outcome: Outcome<Result>,
  words: Partial<Sentences> = {},
): Result {
  if (outcome.ok) {
    const { ok: _, ...result } = outcome
    return result as unknown as Result
  }
  const { reason, detail } = outcome
  const message = words[reason] ?? REFUSALS[reason]
  if (!detail) return refuseInvalid(message)
  return refuseField({ code: reason, pointer: '', message: `${message} ${detail}.` })
}

/** The commands and rules of the editor throw plain sentences; here they become refusals of the call. */
export function refusingErrors<Result>(run: () => Result): Result {
  try {
    return run()
  } catch (error) {
    if (!(error instanceof Error) || error instanceof ToolCallError) throw error
    return refuseInvalid(reasonOf(error))
  }
}

/** For the checks of editing, which answer a refusal, or a sentence, or nothing. */
export function refuseFor(refusal: Refusal | string | undefined, words?: Partial<Sentences>): void {
  if (typeof refusal === 'object') accepted<object>(refusal, words)
  else if (refusal !== undefined) refuseInvalid(refusal)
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
