/*
 * Cuts clips by what is said in them: one tool deletes or keeps named passages, the other removes
 * fillers. Both go through the same planning, and differ in the function that picks the ranges and
 * in their wording. Each target opens a transcript lease, which yields the ranges to remove; the
 * impact is then described in a plan. The leases outlive the planning because the commit checks
 * them again, so whoever holds the plan has to call its `dispose`.
 */
import type { TranscriptClip } from '@quobrix/agent-core/operations/transcripts'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { removeRangesFromItems } from '@/text/speech/removal'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { fact } from '../../core/facts'
import type { HandlerContext, ToolPlan } from '../../records'
import { clipName, watchCutsAlong } from '../edit-targets'
import { accepted } from '../refusals'
import { checkSpeechCutImpact, type RippleImpact } from '../structure/edit-impact'
import { projectTranscript } from './transcript-projection'
import { type ClipTranscriptLease, openClipTranscript } from './transcript-source'
import { checkSpeechWindow, cutSpansPlan, fillerCandidatesPlan, type SpeechPlan } from './word-spans'

/**
 * The plan for one target, kept with the lease it was made from. `ranges` may be empty when
 * nothing in the clip has to go.
 */
interface ClipCut extends SpeechPlan {
  itemId: string
  lease: ClipTranscriptLease
}

/**
 * The target is passed along because named passages are read from it; the filler plan ignores it.
 */
type PlanClip<Target> = (
  lease: ClipTranscriptLease,
  entries: ReturnType<typeof checkSpeechWindow>,
  target: Target,
) => SpeechPlan

/**
 * Applies to all targets of a call together, not to each.
 */
const MAX_WINDOW_SECONDS = 1800

/**
 * `mode` decides whether the named spans are what goes or what stays. When they are kept and fill
 * the window, nothing is left to remove, which is the case `nothing` answers.
 */
export function cutTranscript(call: ToolCall<'cut_transcript'>, context: HandlerContext): Promise<ToolPlan> {
  const { targets, mode } = call.args
  return planSpeechEdit(call, context, targets, {
    plan: (lease, entries, { spans }) => cutSpansPlan(lease, entries, spans, mode),
    summarize: ({ matched }) =>
      `${mode === 'delete' ? 'Delete' : 'Keep only'} ${counted(matched, 'spoken passage')}`,
    nothing: 'The named words fill the whole window. No clips changed.',
  })
}

export function removeFillers(call: ToolCall<'remove_fillers'>, context: HandlerContext): Promise<ToolPlan> {
  const { targets, preset } = call.args
  return planSpeechEdit(call, context, targets, {
    plan: (lease, entries) => fillerCandidatesPlan(lease, entries, preset),
    summarize: ({ matched }) => `Remove ${counted(matched, 'filler')}`,
    nothing: 'No filler word can be removed from these clips. No clips changed.',
  })
}

async function planSpeechEdit<Target extends TranscriptClip>(
  call: CapabilityCall,
  context: HandlerContext,
  targets: readonly Target[],
  edit: {
    plan: PlanClip<Target>
    summarize(counts: { matched: number }): string
    /** The answer when no frame would go. */
    nothing: string
  },
): Promise<ToolPlan> {
  // Owned here and filled by `prepareSpeechCuts`. If the third target fails, the first two leases
  // are already in the list and the catch below can end them.
  const leases: ClipTranscriptLease[] = []
  const dispose = () => {
    for (const lease of leases) lease.dispose()
  }
  try {
    const cuts = await prepareSpeechCuts(call, context, targets, edit.plan, leases)
    const counts = {
      matched: cuts.reduce((sum, { matched }) => sum + matched, 0),
      skipped: cuts.reduce((sum, { skipped }) => sum + skipped, 0),
    }
    // Clips with nothing to remove stay out of the write, but their wording is still shown and
    // their counts still add up.
    const cutting = cuts.filter(({ ranges }) => ranges.length > 0)
    const summary = edit.summarize(counts)
    // The clip name is put in front only when several clips are involved, where the lines could
    // not be told apart otherwise.
    const wording = cuts.flatMap(({ itemId, wording: lines }) =>
      lines.map((line) =>
        cuts.length > 1 ? { ...line, message: `${clipName(itemId)}: ${line.message}` } : line,
      ),
    )
    // The commit hands back the same answer without opening an edit. The leases are open here too,
    // so `dispose` goes along.
    if (cutting.length === 0) {
      const noOp = { changed: false, summary: edit.nothing, data: counts }
      return { summary, details: wording, noOp, dispose, commit: () => noOp }
    }
    return {
      summary,
      details: [...wording, ...describeImpact(checkSpeechCutImpact(cutting), counts)],
      commit() {
        // Every lease is checked before the first write, including those of clips that lose
        // nothing.
        for (const { lease } of cuts) lease.assertCurrent()
        const itemIds = cutting.map(({ itemId }) => itemId)
        // Set up before the write and asked after it, since the receipt text is built once the
        // cuts are made.
        const tellCuts = watchCutsAlong(itemIds)
        // The impact is worked out again at commit, so the ranges removed and the frame count
        // reported fit the timeline of that moment and not that of the plan.
        const write = () => {
          const { ranges, removedTimelineFrames } = checkSpeechCutImpact(cutting)
          accepted(removeRangesFromItems(itemIds, ranges))
          return { ...counts, removedTimelineFrames }
        }
        return runAgentEdit(call.callId, summary, write, () => `${summary}.${tellCuts()}`)
      },
      dispose,
    }
  } catch (error) {
    // Only the failing path disposes. A `finally` would also end the leases that a returned plan
    // still needs.
    dispose()
    throw error
  }
}

/** Leases go to the caller's list as they open, so that it can end them whatever happens. */
async function prepareSpeechCuts<Target extends TranscriptClip>(
  { scope }: CapabilityCall,
  { signal, assertCurrent }: HandlerContext,
  targets: readonly Target[],
  plan: PlanClip<Target>,
  leases: ClipTranscriptLease[],
): Promise<ClipCut[]> {
  // Item IDs a, b, a make a set of 2 for 3 targets and are refused before any lease is opened.
  if (new Set(targets.map(({ itemId }) => itemId)).size < targets.length) {
    refuseInvalid('Choose each speech clip only once.')
  }
  const cuts: ClipCut[] = []
  let seconds = 0
  for (const target of targets) {
    const { itemId, sourceRange, transcriptVersion } = target
    const lease = await openClipTranscript(scope, itemId, sourceRange, signal)
    // Stored before anything else can throw, so that no open lease is lost.
    leases.push(lease)
    // Counts the window the lease really has. With 1000 s and then 900 s, the second target is
    // refused before its transcript is projected.
    seconds += lease.range.end - lease.range.start
    if (seconds > MAX_WINDOW_SECONDS) refuseInvalid('Review at most 30 minutes of speech at a time.')
    const projection = await projectTranscript(lease, transcriptVersion)
    assertCurrent()
    const planned = plan(lease, checkSpeechWindow(lease, projection), target)
    // Planning followed an await, so the lease is confirmed once more before its ranges are kept.
    lease.assertCurrent()
    cuts.push({ ...planned, itemId: lease.clip.clip.id, lease })
  }
  return cuts
}

function describeImpact(
  { removedTimelineFrames, trackRanges, cutCount, transitionCount }: RippleImpact,
  { skipped }: { skipped: number },
): ToolPlan['details'] {
  // The line on skipped candidates appears only when there are some; the others are always given.
  return [
    ...(skipped > 0 ? [`${skipped} more candidates have no clear word boundary and stay.`] : []),
    fact(
      'closesUp',
      `${removedTimelineFrames} frames go from ${trackRanges.size} tracks, and later clips move left.`,
    ),
    `${cutCount} clips are cut, those on sync-locked tracks too; ${transitionCount} touching transitions may be repaired or removed.`,
    'No media file is changed. One Undo step; no uploads or paid work.',
  ]
}
