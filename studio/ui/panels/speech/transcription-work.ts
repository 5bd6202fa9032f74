/*
 * Turns the speech in clips or media into transcripts, and for clips into captions as well. A
 * request waits in the store until runTranscription takes it up, groups it by medium and hears one
 * medium after another, writing stage and progress back to the store. Closing aborts the
 * controller of the run, after which late progress no longer reaches the store. The run answers
 * with the span of speech in each medium, while an error is kept as the failure.
 */
import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import type { Transcript } from '@/storage/records'
import { captionItemOf, isSpeechClip } from '@/text/captions/caption-items'
import type { TranscriptionOptions } from '@/text/speech/transcription'

/** Either the clips that get captions, or the media whose transcripts are made. */
interface TranscriptionRequest {
  clipIds?: readonly string[]
  mediaIds?: readonly string[]
}

type TranscriptionChoice = Pick<TranscriptionOptions, 'model' | 'quantization' | 'language' | 'outputMode'>

/** Where its first word begins and its last one ends, in seconds. */
interface HeardMedium {
  name: string
  start: number
  end: number
}

interface TranscriptionWork {
  request: TranscriptionRequest | null
  running: { stage: string; progress: number; stop: AbortController } | null
  /** An error of the last run, or a text key. */
  failure: unknown
  open(request: TranscriptionRequest): void
  /** Stops what is running. */
  close(): void
}

/** One run at a time; the person works on meanwhile. */
export const TranscriptionWorkStore = createStore<TranscriptionWork>((set, get) => ({
  request: null,
  running: null,
  failure: null,
  open(request) {
    // A request made during a run is dropped, so the state keeps describing the work that is going
    // on.
    if (!get().running) set({ request, failure: null })
  },
  close() {
    // The abort comes before running is cleared, because the store reaches the controller through
    // it.
    get().running?.stop.abort()
    set({ request: null, running: null, failure: null })
  },
}))

/** Answers what was heard of each medium; nothing when it was stopped or failed. */
export async function runTranscription(choice: TranscriptionChoice): Promise<HeardMedium[]> {
  const { request } = TranscriptionWorkStore.getState()
  if (!request) return []
  const stop = new AbortController()
  const show = (stage: string, progress: number) => {
    if (!stop.signal.aborted) TranscriptionWorkStore.setState({ running: { stage, progress, stop } })
  }
  show('queued', 0)
  TranscriptionWorkStore.setState({ failure: null })
  try {
    const groups = groupByMedium(request)
    const heard: HeardMedium[] = []
    for (const [done, [mediaId, clipIds]] of [...groups].entries()) {
      const onProgress = ({ stage, progress }: { stage: string; progress: number }) =>
        show(stage, stage === 'transcribing' ? (done + progress) / groups.size : progress)
      const transcript = await hear(mediaId, clipIds, { ...choice, signal: stop.signal, onProgress })
      if (!transcript) return []
      heard.push({ name: getMediaMetadataById(mediaId)?.fileName ?? mediaId, ...voiceRange(transcript) })
    }
    TranscriptionWorkStore.setState({ request: null, running: null })
    return heard
  } catch (failure) {
    if (!stop.signal.aborted) TranscriptionWorkStore.setState({ failure, running: null })
    return []
  }
}

/** Null when it was stopped. */
async function hear(
  mediaId: string,
  clipIds: readonly string[] | undefined,
  options: TranscriptionOptions,
): Promise<Transcript | null> {
  const { mediaTranscriptionService, runMediaTranscriptionJob } = await import('@/text/speech/transcription')
  // Read before the job, so that the comparison below is with the text from before this run.
  const earlier = await mediaTranscriptionService.getTranscript(mediaId)
  const { items } = ItemsStore.getState()
  const job = await runMediaTranscriptionJob(mediaId, {
    ...options,
    clipIds,
    onModelFallback: () => notices.info(translate('transcript.largeTurboFallback')),
    // Who asks once more wants it heard once more.
    forceTranscription: clipIds ? clipIds.some((id) => captionItemOf(items, id)) : earlier !== null,
  })
  if (job.status === 'cancelled') return null
  const { transcript } = job
  if (!clipIds) return transcript
  // An earlier transcript without an output mode counts as native. Captions are replaced when the
  // two modes differ.
  const hasOtherText = earlier !== null && (earlier.outputMode ?? 'native') !== transcript.outputMode
  const { captionIds } = mediaTranscriptionService.enablePreparedTranscriptCaptions(mediaId, transcript, {
    clipIds,
    replaceExisting: hasOtherText,
  })
  // Lands in the catch of runTranscription, so one medium without captions ends the run and those
  // after it are not heard.
  if (captionIds.length === 0) throw new NoSpeechError()
  return transcript
}

function voiceRange({ segments }: Transcript): Pick<HeardMedium, 'start' | 'end'> {
  // A transcript without segments gives 0 to 0.
  return { start: segments[0]?.start ?? 0, end: segments.at(-1)?.end ?? 0 }
}

export class NoSpeechError extends Error {
  override name = 'NoSpeechError'
}

function groupByMedium({ clipIds = [], mediaIds = [] }: TranscriptionRequest) {
  // Undefined marks a medium for a transcript alone, while a list of clips asks for captions too.
  // Clips a and b of one medium and c of another give two entries, [a, b] and [c], so a medium
  // shared by several clips is heard once.
  const groups = new Map<string, string[] | undefined>(mediaIds.map((id) => [id, undefined]))
  for (const id of clipIds) {
    const clip = ItemsStore.getState().itemById.get(id)
    if (isSpeechClip(clip)) groups.set(clip.mediaId, [...(groups.get(clip.mediaId) ?? []), id])
  }
  return groups
}
