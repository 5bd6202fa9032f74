/*
 * Opens an asset or clip for one speech call and gathers its medium, source window, timing and
 * corrected transcript in a lease. Loading the transcript takes time, so the state seen before it
 * is kept and compared afterwards by `assertCurrent`, which callers can repeat before they act.
 * Whoever receives the lease must dispose of it; when opening fails, it is released here.
 */
import type { SourceTarget } from '@quobrix/agent-core/operations/transcripts'
import type { AgentScope } from '@quobrix/agent-core/records'
import { firstOf } from '@/base/known-entries'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata, SourceRange, Transcript } from '@/storage/records'
import { getTranscript } from '@/storage/workspace/transcripts'
import { isSpeechClip, type SpeechClip } from '@/text/captions/caption-items'
import { withCorrections } from '@/text/speech/corrections'
import { findClip } from '../../core/edit-transaction'
import { refuseInvalid, ToolCallError } from '../../core/errors'
import { openAssetReadSet } from '../../media/asset-read-set'
import { resolveClipSourceTiming, resolveSourceWindow, type SourceOnTimeline } from './source-timing'

/** The transcript of an asset or clip, held for one call. */
export interface TranscriptSourceLease {
  target: SourceTarget
  media: MediaMetadata
  /** Of the source, in seconds. */
  range: SourceRange
  clip?: SourceOnTimeline
  /** Of the timeline. */
  fps: number
  transcript: Transcript | null
  /**
   * State of the transcription job in the library, with `unknown` when the library has none for
   * this medium.
   */
  jobStatus: 'idle' | 'queued' | 'transcribing' | 'ready' | 'error' | 'unknown'
  signal: AbortSignal
  /** Throws when the call was stopped, or asset, clip or transcript changed since. */
  assertCurrent(): void
  dispose(): void
}

export interface ClipTranscriptLease extends TranscriptSourceLease {
  clip: SourceOnTimeline
}

export async function openClipTranscript(
  scope: AgentScope,
  itemId: string,
  sourceRange: { startSeconds: number; endSeconds: number } | undefined,
  signal: AbortSignal,
): Promise<ClipTranscriptLease> {
  const lease = await openTranscriptSource(scope, { type: 'clip', itemId }, sourceRange, signal)
  // A clip target either yields a clip or is refused, so the timing is present here. The methods
  // are closures and keep working on the copied object.
  return { ...lease, clip: lease.clip! }
}

export async function openTranscriptSource(
  scope: AgentScope,
  target: SourceTarget,
  sourceRange: { startSeconds: number; endSeconds: number } | undefined,
  signal: AbortSignal,
): Promise<TranscriptSourceLease> {
  // Checked before the read set is opened, so a refused clip leaves nothing to release.
  const item = target.type === 'clip' ? speechClip(target.itemId) : undefined
  const assetId = target.type === 'asset' ? target.assetId : item!.mediaId
  const sources = openAssetReadSet(scope, [assetId], signal)
  try {
    const media = firstOf(sources.assets)
    const { fps } = useTimelineStore.getState()
    const keyframes = item && KeyframesStore.getState().getKeyframesForItem(item.id)
    const clip = item && resolveClipSourceTiming(item, media, fps)
    // An asset starts from its full duration, a clip from the part of the source it shows; the
    // asked range is then resolved against that.
    const range = resolveSourceWindow(clip?.range ?? { start: 0, end: media.duration }, sourceRange)
    const statusNow = () => MediaLibraryStore.getState().transcriptStatus[media.id]
    // Read before the await below, so that a job which starts or ends during the load is noticed.
    const status = statusNow()
    const heard = await getTranscript(media.id, { signal, readOnly: true })
    const transcript = heard && withCorrections(heard)
    const assertCurrent = () => {
      sources.assertCurrent()
      // Compares by identity: an edit that puts a new item or keyframe object into the store
      // counts as a change, even if it is undone by equal values later.
      const isSameClip =
        !item ||
        (ItemsStore.getState().itemById.get(item.id) === item &&
          KeyframesStore.getState().getKeyframesForItem(item.id) === keyframes)
      // Relies on `withCorrections` giving back the same object while nothing was corrected; a
      // fresh copy each time would make every lease stale.
      const isSameText = !heard || withCorrections(heard) === transcript
      if (isSameClip && isSameText && statusNow() === status) return
      throw new ToolCallError('stale', 'The clip or its transcript changed during the read. Read it again.')
    }
    // Run once at the end of opening, because everything above the await may have changed while
    // the transcript was loading.
    assertCurrent()
    return {
      target,
      media,
      range,
      fps,
      transcript,
      assertCurrent,
      ...(clip && { clip }),
      jobStatus: status ?? 'unknown',
      signal: sources.signal,
      dispose: sources.dispose,
    }
  } catch (error) {
    sources.dispose()
    throw error
  }
}

function speechClip(itemId: string): SpeechClip {
  const clip = findClip(itemId)
  if (isSpeechClip(clip)) return clip
  return refuseInvalid('Only audio and video clips have a transcript. Choose one of them.')
}
