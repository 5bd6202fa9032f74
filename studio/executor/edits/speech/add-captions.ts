/*
 * Gives selected audio and video clips captions in two phases: the slow work runs before a plan is
 * returned, and the timeline is written only in the plan's commit. The arguments are checked
 * first, then the clips are grouped by source media and each source's cached transcript is tested
 * for fit. Sources without one are transcribed, after an approval when the hosted model does the
 * work. A single TranscriptionState travels through these steps: planning fills it, the run adds
 * the new transcripts, and the commit needs one for every group. The steps therefore have to run
 * in this order.
 */
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { groupBy } from '@/base/group-by'
import { firstOf, lookUp } from '@/base/known-entries'
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { resolveTracks } from '@/document/core/tracks'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import type { Transcript } from '@/storage/records'
import { computeClipSourceRanges } from '@/storage/workspace/transcripts'
import { isSpeechClip, type SpeechClip } from '@/text/captions/caption-items'
import { updateCaptionPresentation } from '@/text/captions/commands'
import { findCaptionRecipe } from '@/text/captions/recipes'
import { sourceCuesOf } from '@/text/speech/transcript-captions'
import { mediaTranscriptionService, runMediaTranscriptionJob } from '@/text/speech/transcription'
import { HOSTED_MODEL, type OutputMode, resolveCaptionOutputMode } from '@/text/speech/transcription-models'
import { transcriptCoversClips } from '@/text/speech/transcripts'
import { findEditableClips, runAgentEdit } from '../../core/edit-transaction'
import { hostedServiceToolError, refuseInvalid, ToolCallError } from '../../core/errors'
import type { HandlerContext, ToolPlan } from '../../records'
import { refusingErrors } from '../refusals'
import { approvableModel, captionCredits, captionServiceApproval } from './caption-service'
import { matchesRequest } from './transcript-cache'

/**
 * The checked request. `outputMode` is the resolved one and may differ from `args.outputMode`, so
 * later steps read it from here. `recipe` is null when no style was asked for.
 */
interface CaptionPreparation {
  args: ToolArgs<'add_captions'>
  clips: SpeechClip[]
  fps: number
  outputMode: OutputMode
  recipe: ReturnType<typeof findCaptionRecipe>
}

/**
 * Clips that share a source, so a source is looked up and transcribed once however many clips play
 * it.
 */
interface MediaGroup {
  mediaId: string
  clips: SpeechClip[]
}

/**
 * `pending` is a subset of `groups`, and its members are not removed once transcribed. That is why
 * its length still tells afterwards how many sources were generated.
 */
interface TranscriptionState {
  groups: MediaGroup[]
  /** Without a transcript that fits. */
  pending: MediaGroup[]
  /**
   * Keyed by media ID. Cached transcripts go in while planning, new ones as their jobs finish.
   */
  prepared: Map<string, Transcript>
  /**
   * Both totals cover pending groups only; a cached transcript adds nothing to either.
   */
  estimatedCredits: number
  audioSeconds: number
}

/**
 * Limits the source audio to be transcribed in one call, summed over all pending groups.
 */
const MOST_AUDIO_SECONDS = 1800
const LONGEST_LABEL = 80

/** Captions that follow their clips. What has not been heard yet is transcribed before the edit is proposed. */
export async function addCaptions(
  call: ToolCall<'add_captions'>,
  context: HandlerContext,
): Promise<ToolPlan> {
  const preparation = prepareCaptions(call.args)
  const state = await planCaptionTranscription(preparation, context)
  await runCaptionTranscription(state, preparation, context)
  const { clips, recipe } = preparation
  const isGenerated = state.pending.length > 0
  const summary = `Add captions to ${clips.length} selected clips`
  return {
    summary,
    details: [
      `${isGenerated ? 'Generated and cached' : 'Reusing cached'} source-timed transcripts. Each clip gets an editable caption item that follows it through trims, speed changes and cuts.`,
      'Existing caption styling and wording overrides are preserved.',
      ...(recipe ? [`Use caption style ${recipe.label}.`] : []),
    ],
    // Works from the transcripts already held in `state`, so no transcription runs inside the
    // edit.
    commit: () =>
      runAgentEdit(
        call.callId,
        summary,
        () => commitCaptions(state, preparation),
        ({ updatedClipCount }) =>
          `Added captions to ${counted(updatedClipCount, 'clip')} using ${isGenerated ? 'generated and cached' : 'cached'} source-timed transcripts.`,
      ),
  }
}

function prepareCaptions(args: ToolArgs<'add_captions'>): CaptionPreparation {
  const { itemIds, language, outputMode, recipeId, trackId } = args
  const clips = findEditableClips(itemIds)
  if (!clips.every(isSpeechClip)) refuseInvalid('Only audio and video clips can get captions.')
  if (clips.some(({ isReversed }) => isReversed)) {
    refuseInvalid('Generate captions before reversing these clips.')
  }
  // An unknown ID also gives a falsy recipe, so the next check tests `recipeId` to tell "not
  // found" from "not asked for".
  const recipe = recipeId === undefined ? null : findCaptionRecipe(recipeId)
  if (recipeId !== undefined && !recipe) refuseInvalid('Choose a recipe returned by list_caption_styles.')
  if (trackId !== undefined) {
    // The lock is read from the resolved tracks, not from the stored list directly.
    const track = resolveTracks(ItemsStore.getState().tracks).find(({ id }) => id === trackId)
    if (!track) refuseInvalid(`No track ${trackId}. Read list_tracks for track IDs.`)
    if (track?.locked) refuseInvalid(`Track ${trackId} is locked.`)
  }
  const { fps } = useTimelineStore.getState()
  // Only the output mode lookup sees undefined for 'auto'. `args.language` keeps the word 'auto'
  // for the cache match, the approval and the receipt.
  const spoken = language === 'auto' ? undefined : language
  return { args, clips, fps, recipe, outputMode: resolveCaptionOutputMode(outputMode, spoken) }
}

async function planCaptionTranscription(
  { args: { language }, clips, fps, outputMode }: CaptionPreparation,
  { assertCurrent }: HandlerContext,
): Promise<TranscriptionState> {
  const clipsOf = groupBy(clips, ({ mediaId }) => mediaId)
  const groups = Array.from(clipsOf, ([mediaId, group]) => ({ mediaId, clips: group }))
  const state: TranscriptionState = {
    groups,
    pending: [],
    prepared: new Map(),
    estimatedCredits: 0,
    audioSeconds: 0,
  }
  for (const group of groups) {
    // With `||`, a recorded rate of 0 falls back to the timeline rate just as a missing one does.
    const sourceFps = getMediaMetadataById(group.mediaId)?.fps || fps
    const cached = await mediaTranscriptionService.getTranscript(group.mediaId)
    assertCurrent()
    // Both must hold: the transcript answers the requested language and output, and it reaches all
    // the source time these clips play.
    if (
      matchesRequest(cached, language, outputMode) &&
      transcriptCoversClips(cached, group.clips, fps, sourceFps)
    ) {
      state.prepared.set(group.mediaId, cached)
      // Kept for the edit, which works on all clips in one go.
      sourceCuesOf(cached)
      continue
    }
    // Seconds add up plainly, but credits are rounded for each range. Ranges of 10 s and 20 s give
    // 30 s of audio and, at a rate and minimum of 1, 2 credits.
    const ranges = computeClipSourceRanges(group.clips, fps, sourceFps)
    state.pending.push(group)
    state.audioSeconds += ranges.reduce((sum, { start, end }) => sum + end - start, 0)
    state.estimatedCredits += captionCredits(ranges)
  }
  return state
}

async function runCaptionTranscription(
  { pending, prepared, audioSeconds, estimatedCredits }: TranscriptionState,
  { args: { language }, outputMode }: CaptionPreparation,
  context: HandlerContext,
): Promise<void> {
  const { assertCurrent, onProgress, signal } = context
  // Checked on the total before approval is asked and before the first job, so an oversized
  // request costs nothing.
  if (audioSeconds > MOST_AUDIO_SECONDS) {
    refuseInvalid('Generate captions for less than 30 minutes of selected source audio at a time.')
  }
  assertCurrent()
  // Chosen once, so the approval and all jobs speak of the same model.
  const model = approvableModel()
  // A model on the device sends and costs nothing.
  if (pending.length > 0 && model === HOSTED_MODEL) {
    // One approval covers all pending groups. If it rejects, the loop below is never reached.
    await context.approveService(
      captionServiceApproval({ estimatedCredits, audioSeconds, language, outputMode }),
    )
  }
  for (const { mediaId, clips } of pending) {
    assertCurrent()
    // `||` also replaces a label that ends up empty, so the progress line always names something.
    const label = outsideText(firstOf(clips).label ?? '', LONGEST_LABEL) || 'selected media'
    onProgress(`Preparing captions for ${label}`)
    // Jobs run one after another. For 'auto' the language key is left out altogether instead of
    // being passed on.
    const job = await runMediaTranscriptionJob(mediaId, {
      clipIds: clips.map(({ id }) => id),
      model,
      outputMode,
      signal,
      deferTimelineSync: true,
      ...(language !== 'auto' && { language }),
      onProgress: ({ stage }) => onProgress(`Captions · ${stage}`),
    }).catch((error) => {
      // An error that has no hosted-service wording is thrown on as it came.
      throw hostedServiceToolError(error, 'Captions', 'caption') ?? error
    })
    assertCurrent()
    // Cancelling arrives as a job status and not as an exception, so it is turned into one here to
    // stop the remaining groups and the plan.
    if (job.status === 'cancelled') {
      throw new ToolCallError('cancelled', 'Caption generation was cancelled. No timeline edit was applied.')
    }
    prepared.set(mediaId, job.transcript)
  }
  // Looks at cached transcripts as well as new ones. A single source without segments refuses the
  // whole call, even if the others contain speech.
  for (const { segments } of prepared.values()) {
    if (segments.length > 0) continue
    refuseInvalid('No speech was detected in the selected audio. No captions were added.')
  }
}

/** What the receipt tells. */
function commitCaptions(
  { groups, pending, prepared }: TranscriptionState,
  { args, outputMode, recipe }: CaptionPreparation,
) {
  // Repeated because the timeline may have changed between plan and commit. The call is made for
  // its check; the result is not used.
  findEditableClips(args.itemIds)
  // `lookUp` relies on the run having stored a transcript for each group, pending or cached.
  const captionIds = groups.flatMap(
    ({ mediaId, clips }) =>
      refusingErrors(() =>
        mediaTranscriptionService.enablePreparedTranscriptCaptions(mediaId, lookUp(prepared, mediaId), {
          clipIds: clips.map(({ id }) => id),
          trackId: args.trackId,
          selectUpdatedClips: false,
        }),
      ).captionIds,
  )
  // Comes last because it needs the IDs of the captions just made. Without a recipe, no styling is
  // touched.
  if (recipe) updateCaptionPresentation(captionIds, { recipeId: recipe.id, recipeVersion: 1 })
  // With three sources of which one was pending, this reports 1 generated and 2 reused. The clip
  // count is the number of caption IDs returned, not the number of clips selected.
  return {
    updatedClipCount: captionIds.length,
    captionIds,
    generatedMediaCount: pending.length,
    reusedMediaCount: groups.length - pending.length,
    language: args.language,
    outputMode,
  }
}
