/*
 * Plans the hearing of a source: it opens a lease on the asset or clip, works out which ranges the
 * cache lacks, and either answers at once from the cache or returns a plan to approve. The work is
 * done in `validate`, which leaves the transcript for `commit` to report, so the two must run in
 * that order. The model chosen at the start decides both the wording of the approval and where the
 * audio is heard.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import type { SourceRange, Transcript } from '@/storage/records'
import { subtractSourceRanges } from '@/storage/workspace/source-ranges'
import { runMediaTranscriptionJob } from '@/text/speech/transcription'
import { HOSTED_MODEL } from '@/text/speech/transcription-models'
import { ToolCallError } from '../../core/errors'
import { fact } from '../../core/facts'
import type { Approval, HandlerContext, ToolPlan, ToolResult } from '../../records'
import { approvableModel, transcriptionFailure, transcriptionServiceApproval } from './caption-service'
import { wireRange } from './read-transcript'
import { matchesRequest } from './transcript-cache'
import { openTranscriptSource, type TranscriptSourceLease } from './transcript-source'

/** Fills the transcript cache of an asset or clip; the timeline stays as it is. */
export async function transcribeMedia(
  { args: { target, sourceRange, language, refresh }, scope }: ToolCall<'transcribe_media'>,
  { signal, onProgress }: HandlerContext,
): Promise<ToolPlan> {
  const lease = await openTranscriptSource(scope, target, sourceRange, signal)
  const model = approvableModel()
  const ranges = rangesToHear(lease, language, refresh, model)
  const { transcript: known } = lease
  if (known && ranges.length === 0) {
    // The plan returned here has no `dispose`, so the lease is released now; `resultOf` needs only
    // plain data from it.
    lease.dispose()
    return {
      summary: 'Reuse the transcript',
      details: [],
      commit: () => resultOf(lease, known, []),
      noOp: resultOf(lease, known, []),
    }
  }
  // Shared by the two callbacks below: `validate` fills it and `commit` reads it without a check.
  let transcript: Transcript | null = null
  return {
    ...approvalFor(lease, ranges, language, model),
    approvalKind: model === HOSTED_MODEL ? 'service' : 'edit',
    isLasting: true,
    async validate() {
      // The ranges were worked out from the transcript as it was when the lease was opened. If
      // that has changed, they may no longer be the gaps, so this is checked before any audio is
      // heard.
      lease.assertCurrent()
      transcript = await hear(lease, ranges, {
        model,
        forceTranscription: refresh,
        signal,
        deferTimelineSync: true,
        ...(language !== 'auto' && { language }),
        onProgress: ({ stage }) => onProgress(`Transcript · ${stage}`),
      })
    },
    commit: () => resultOf(lease, transcript!, ranges),
    dispose: lease.dispose,
  }
}

/** Only what the cache lacks, as long as the same model goes on with it. */
function rangesToHear(
  { transcript, range }: TranscriptSourceLease,
  language: string,
  refresh: boolean,
  model: string,
): SourceRange[] {
  // Returns the window object itself, not a copy, because `hear` recognises a full request by
  // identity.
  if (refresh || !matchesRequest(transcript, language, 'native')) return [range]
  // A transcript without ranges counts as complete. Otherwise a window of 0 to 60 with 0 to 40
  // heard leaves 40 to 60.
  const missing = transcript.sourceRanges ? subtractSourceRanges([range], transcript.sourceRanges) : []
  // Filling gaps with another model would mix two models in one transcript, so the whole window is
  // heard again. With no gap, the transcript of another model is reused as it is.
  return missing.length > 0 && transcript.model !== model ? [range] : missing
}

function approvalFor(
  { media }: TranscriptSourceLease,
  ranges: readonly SourceRange[],
  language: string,
  model: string,
): Approval {
  if (model === HOSTED_MODEL) return transcriptionServiceApproval(media.fileName, ranges, language)
  return {
    summary: 'Transcribe source audio on this device',
    details: [
      fact(
        'onDevice',
        `Source: ${outsideText(media.fileName)}. Nothing is uploaded, and no credits are used.`,
      ),
    ],
  }
}

async function hear(
  { media, range }: TranscriptSourceLease,
  ranges: readonly SourceRange[],
  options: Parameters<typeof runMediaTranscriptionJob>[1],
): Promise<Transcript> {
  // Ranges are left out only when the full window is wanted and it spans the entire medium. For 40
  // to 60 of 60 seconds they are passed on.
  const isWhole = ranges[0] === range && range.start === 0 && range.end >= media.duration
  const job = await runMediaTranscriptionJob(media.id, {
    ...options,
    ...(!isWhole && { sourceRanges: ranges }),
  }).catch((error) => {
    throw transcriptionFailure(error)
  })
  // A job can also end without an error and without a transcript; that is told as a cancellation.
  if (job.status === 'completed') return job.transcript
  throw new ToolCallError('cancelled', 'Transcription was cancelled. Completed ranges stay cached.')
}

function resultOf(
  { media, target }: TranscriptSourceLease,
  { language, segments }: Transcript,
  ranges: readonly SourceRange[],
): ToolResult {
  // Segments without word timing add nothing, so the count can be 0 although there is text.
  const words = segments.reduce((sum, segment) => sum + (segment.words?.length ?? 0), 0)
  return {
    summary:
      ranges.length > 0
        ? `Transcribed ${outsideText(media.fileName)}: ${words} words. Read them with read_transcript.`
        : `${outsideText(media.fileName)} has a transcript already: ${words} words. Read them with read_transcript.`,
    data: {
      target,
      assetId: media.id,
      language: language ?? null,
      words,
      segments: segments.length,
      reused: ranges.length === 0,
      transcribed: ranges.map(wireRange),
    },
  }
}
