/*
 * Guards the speech methods: it turns item ids into clips with sound and finds a transcript that
 * covers them. Clips and frame rate come from the document stores, so the project must be loaded
 * first, while transcripts come from the media of the request. Whatever is missing is thrown as a
 * `RequestError` that names it and, for transcripts, the command that helps.
 */
import { ItemsStore } from '@/document/core/items-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import type { Transcript } from '@/storage/records'
import { fromTranscriptEnvelope } from '@/storage/workspace/transcripts'
import { isSpeechClip, type SpeechClip } from '@/text/captions/caption-items'
import { transcriptCoversClips } from '@/text/speech/transcripts'
import type { MediaEntry } from '../records'
import { RequestError } from './request-error'

export function speechClips(itemIds: readonly string[]): SpeechClip[] {
  const { itemById } = ItemsStore.getState()
  const clips = itemIds.map((id) => itemById.get(id))
  // The check also narrows the type, so the clips can be returned as they are. An empty list
  // passes. An unknown id yields undefined and is refused along with layers of the wrong kind.
  if (clips.every(isSpeechClip)) return clips
  const refused = itemIds.filter((_, at) => !isSpeechClip(clips[at]))
  const verb = refused.length === 1 ? 'is not one' : 'are not one'
  throw new RequestError(`Name audio or video clips: ${refused.join(', ')} ${verb}.`)
}

export function requireCoveringTranscript(
  mediaId: string,
  clips: readonly TimelineItem[],
  media: readonly MediaEntry[],
): Transcript {
  const { fps } = useTimelineStore.getState()
  const metadata = getMediaMetadataById(mediaId)
  const name = metadata?.fileName || mediaId
  const transcript = transcriptOf(mediaId, media)
  if (!transcript) {
    throw new RequestError(`${name} has no transcript yet. Run quobrix engine transcribe ${mediaId} first.`)
  }
  // A medium without a frame rate of its own, or with 0, is measured at the rate of the timeline.
  if (transcriptCoversClips(transcript, clips, fps, metadata?.fps || fps)) return transcript
  throw new RequestError(
    `The transcript of ${name} does not cover every named clip. Transcribe the whole source (quobrix engine transcribe ${mediaId} --refresh).`,
  )
}

export function transcriptOf(mediaId: string, media: readonly MediaEntry[]): Transcript | undefined {
  const stored = media.find((entry) => entry.mediaId === mediaId)?.transcript
  // The transcript takes the `mediaId` of its entry, whatever id it was stored with. No entry and
  // no transcript both give undefined.
  return stored && fromTranscriptEnvelope({ ...stored, mediaId })
}
