/*
 * Finds the silent stretches of chosen audio and video clips and plans their removal. The analysis
 * runs while the plan is made, and its result, ranges in source seconds per media ID, is used
 * twice. silentFrames turns it into timeline frames for the count and the list that the person
 * sees, whereas the commit passes the source ranges on to the removal itself. Clips are checked
 * before the analysis and again inside the edit, since they may change in between.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { captionFramesOf } from '@/document/core/caption-timing'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import type { SourceRange } from '@/storage/records'
import { computeClipSourceRanges } from '@/storage/workspace/transcripts'
import { isSpeechClip } from '@/text/captions/caption-items'
import { keyedPositionOfSource } from '@/text/captions/keyed-clip-times'
import { removeSilenceFromItems } from '@/text/speech/removal'
import { analyzeSilenceForItems } from '@/text/speech/silence'
import { findClips, findEditableClips, runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { fact } from '../../core/facts'
import { explainUnreadSound } from '../../media/asset-read-set'
import type { HandlerContext, ToolPlan } from '../../records'
import { watchCutsAlong } from '../edit-targets'
import { accepted } from '../refusals'
import type { NamedRange } from '../structure/edit-impact'

const MAX_SOURCE_SECONDS = 1800
const MAX_RANGES = 400
const MAX_LISTED_RANGES = 8

/** Listens first, so that the person sees the ranges that would go. */
export async function removeSilence(
  call: ToolCall<'remove_silence'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const { minSilenceMs, paddingMs, itemIds: named } = call.args
  const { assertCurrent, signal, onProgress } = context
  const clips = findClips(named)
  const itemIds = clips.map(({ id }) => id)
  // Called for its refusal alone, so a clip that cannot be edited stops the work before any audio
  // is analyzed.
  findEditableClips(itemIds, { linked: true })
  const { fps } = useTimelineStore.getState()
  checkAmount(clips, fps)

  onProgress('Analyzing the selected audio locally')
  const { rangesByMediaId, analyzedMediaIds, failedMediaIds } = await analyzeSilenceForItems(
    itemIds,
    { mode: 'signal', minSilenceMs, paddingStartMs: paddingMs, paddingEndMs: paddingMs },
    { signal, onProgress: (share) => onProgress(`Analyzing audio · ${Math.round(share * 100)}%`) },
  )
  // The analysis is awaited and the editor may have moved on meanwhile, so this comes before its
  // result is used.
  assertCurrent()
  if (failedMediaIds.length > 0) {
    explainUnreadSound(failedMediaIds)
    refuseInvalid(
      'Some selected audio could not be analyzed. Relink or check those clips before retrying; no clips were changed.',
    )
  }
  const ranges = silentFrames(clips, rangesByMediaId, fps)
  const { length: count } = ranges
  if (count > MAX_RANGES) {
    refuseInvalid(
      'More than 400 silent ranges were found. Select fewer clips or use a longer minimum silence.',
    )
  }
  // Frames are summed first and divided once: ranges 30–60 and 90–135 at 30 fps make 75 frames,
  // shown as 2.5 s. Ranges of separate clips that overlap on the timeline each add their full
  // length.
  const seconds = ranges.reduce((sum, { fromFrame, toFrame }) => sum + toFrame - fromFrame, 0) / fps
  const summary = `Remove ${count} silent ranges (about ${seconds.toFixed(1)} s)`
  return {
    summary,
    details: [
      fact(
        'pauses',
        `${clips.length} selected audio/video clips; local signal analysis, no upload or credits.`,
        { amount: count, seconds: Number(seconds.toFixed(1)) },
      ),
      `Keep ${paddingMs} ms padding around sound and transcribed words; minimum silence ${minSilenceMs} ms.`,
      fact(
        'closesUp',
        'Uses the normal split-and-ripple edit. Linked clips and later clips on affected or sync-locked tracks may move; attached captions keep their source timing.',
      ),
      'Transition overlap may prevent some cuts. The final receipt reports what was actually removed.',
      ...ranges
        .slice(0, MAX_LISTED_RANGES)
        .map(
          ({ fromFrame, toFrame }) =>
            `Timeline ${(fromFrame / fps).toFixed(2)}–${(toFrame / fps).toFixed(2)} s`,
        ),
    ],
    ...(count === 0 && {
      noOp: {
        changed: false,
        summary: 'No silence met the requested minimum duration. No clips changed.',
        data: { analyzedMediaCount: analyzedMediaIds.length },
      },
    }),
    commit() {
      // Has to be called before the edit; the tellCuts it returns is asked only afterwards, for
      // the end of the receipt.
      const tellCuts = watchCutsAlong(itemIds)
      return runAgentEdit(
        call.callId,
        summary,
        () => {
          findEditableClips(itemIds, { linked: true })
          const removal = accepted(removeSilenceFromItems(itemIds, rangesByMediaId))
          // Detected silence can still yield no removal, and an edit that removes nothing is
          // refused rather than reported as a success.
          if (removal.removedItemCount === 0) {
            refuseInvalid(
              'The detected ranges could not be removed safely around the current transitions. No edit was committed.',
            )
          }
          return { ...removal, analyzedRangeCount: count, localAnalysis: true }
        },
        ({ removedRangeCount, removedItemCount }) =>
          `Removed ${removedRangeCount} of ${count} detected silent ranges; ${removedItemCount} clip segments removed.${tellCuts()}`,
      )
    },
  }
}

function checkAmount(clips: readonly TimelineItem[], fps: number): void {
  if (!clips.every(isSpeechClip)) refuseInvalid('Silence can only be removed from audio and video clips.')
  // Each clip is measured alone, in source seconds, so a video and its linked sound both count: 20
  // minutes each make 2400 s and are refused, while exactly 1800 s passes.
  const seconds = clips
    .flatMap((clip) => computeClipSourceRanges([clip], fps))
    .reduce((sum, { start, end }) => sum + end - start, 0)
  if (seconds > MAX_SOURCE_SECONDS) {
    refuseInvalid('Analyze less than 30 minutes of selected source audio at a time.')
  }
}

/** A video and its linked sound are silent together and count once. */
function silentFrames(
  clips: readonly TimelineItem[],
  rangesByMediaId: Readonly<Record<string, readonly SourceRange[]>>,
  fps: number,
): NamedRange[] {
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  const { getKeyframesForItem } = KeyframesStore.getState()
  const found = new Map<string, NamedRange>()
  for (const clip of clips) {
    const frameOf = keyedPositionOfSource(getKeyframesForItem(clip.id))
    // With linked selection on, the members of a linked group share one name; otherwise each clip
    // stands for itself.
    const group = (linkedSelectionEnabled && clip.linkedGroupId) || clip.id
    for (const { start, end } of rangesByMediaId[clip.mediaId ?? ''] ?? []) {
      const frames = captionFramesOf(clip, start, end, fps, frameOf)
      if (!frames) continue
      // The key joins group and frames: a video and its sound that are both silent at 35–85 write
      // the same key twice and leave one entry. Linked clips whose silence falls on different
      // frames keep separate entries.
      found.set(`${group}:${frames.from}:${frames.to}`, { fromFrame: frames.from, toFrame: frames.to })
    }
  }
  // The map follows the order of the clips, but the plan lists only the first eight ranges, so
  // sorting makes these the earliest.
  return [...found.values()].sort((a, b) => a.fromFrame - b.fromFrame)
}
