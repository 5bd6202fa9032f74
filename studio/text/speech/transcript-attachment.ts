/*
 * Puts the captions of a transcript on the clips that play its medium, and renews captions already
 * there when the transcript changes. enablePreparedTranscriptCaptions starts from clips: it
 * resolves them, builds the attachments and applies them in one history command.
 * syncTranscriptCaptions starts from the captions on the timeline and replaces their transcript
 * records in place. Both work out the changes before the command opens, so that a call with
 * nothing to do leaves no undo step, and both hand the old and new lines to keepLooks inside it.
 */
import { drawLater } from '@/base/late-views'
import { StudioSettingsStore } from '@/base/settings'
import { runHistoryCommand } from '@/document/core/history'
import { removeItems } from '@/document/core/item-commands'
import { coversFrame } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroups } from '@/document/core/linked-clips'
import { isTrackLocked } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import type { Transcript } from '@/storage/records'
import { captionItemOf, isTranscriptCaption, uniqueLinkedClips } from '../captions/caption-items'
import { attachTranscriptCaptions, keepLooks } from '../captions/commands'
import { buildClipCaptionAttachment, refreshCaptionTranscript, sourceCuesOf } from './transcript-captions'

export interface CaptionAttachOptions {
  clipIds?: readonly string[]
  /** For new captions, where it is free. */
  trackId?: string
  /** The clips' captions go, and with them what was changed in their words. */
  replaceExisting?: boolean
  /** True when left out. */
  selectUpdatedClips?: boolean
  /** Nobody asked for it: clips and transcripts that are to be left alone are. */
  automatic?: boolean
}

export interface AttachResult {
  /**
   * Counts the captions that were attached, as captionIds does.
   */
  updatedClipCount: number
  removedItemCount: number
  captionIds: string[]
}

/** Captions on clips of the medium, timed by a transcript; one undo step. */
export function enablePreparedTranscriptCaptions(
  mediaId: string,
  transcript: Transcript,
  options: CaptionAttachOptions = {},
): AttachResult {
  const { clipIds, trackId, replaceExisting = false, selectUpdatedClips = true, automatic } = options
  const nothing = { updatedClipCount: 0, removedItemCount: 0, captionIds: [] }
  if (automatic && transcript.captionSyncPolicy === 'manual') return nothing
  const captions = ItemsStore.getState().items.filter(isTranscriptCaption)
  // An automatic run passes over clips that opted out and clips that have captions already; a run
  // that was asked for takes them too.
  const clips = resolveCaptionTargetClips(mediaId, clipIds).filter(
    (clip) => !automatic || (clip.captionAutoAttach !== false && !captionItemOf(captions, clip.id)),
  )
  const sourceCues = sourceCuesOf(transcript)
  const attachments = clips.flatMap(
    (clip) =>
      buildClipCaptionAttachment({
        clip,
        transcript,
        mediaId,
        replaceExisting,
        timelineItems: captions,
        sourceCues,
        timelineFps: useTimelineStore.getState().fps,
        defaultCaptionPresentation: {
          recipeId: StudioSettingsStore.getState().defaultCaptionRecipeId,
          recipeVersion: 1,
        },
      }) ?? [],
  )
  if (attachments.length === 0) return nothing

  // Gathered before anything is removed, because the old lines are needed afterwards to carry
  // their looks over.
  const replaced = replaceExisting
    ? attachments.flatMap(({ clipId }) => captionItemOf(captions, clipId) ?? [])
    : []
  const attach = () => {
    // The old captions go first, so that the search by clip below finds the new ones. The items
    // are then read afresh, since the earlier list still holds what was removed.
    removeItems(replaced.map(({ id }) => id))
    const captionIds = attachTranscriptCaptions(attachments, { trackId })
    const { items } = ItemsStore.getState()
    keepLooks(
      new Map(
        replaced.flatMap(({ id, source, transcript }) => {
          // Old and new captions are matched by their clip, as their ids differ. Where a clip got
          // no new caption, the old one is left out of the map.
          const next = captionItemOf(items, source.clipId)
          const lines = { before: transcript.cues, after: next?.transcript?.cues ?? [], captionId: next?.id }
          return next ? [[id, lines] as const] : []
        }),
      ),
    )
    return captionIds
  }
  const captionIds = drawLater(() =>
    runHistoryCommand('ATTACH_TRANSCRIPT_CAPTIONS', attach, { count: attachments.length }),
  )
  // Selects the clips, not their new captions.
  if (selectUpdatedClips) SelectionStore.getState().selectItems(attachments.map(({ clipId }) => clipId))
  return { updatedClipCount: captionIds.length, removedItemCount: replaced.length, captionIds }
}

/** The captions of a medium take the lines of its new transcript. */
export function syncTranscriptCaptions(transcript: Transcript): void {
  const { mediaId } = transcript
  const cues = sourceCuesOf(transcript)
  const { items, itemById, _updateItems } = ItemsStore.getState()
  // Captions on locked tracks keep their old lines. Other items, captions of other media and those
  // already up to date yield null and drop out.
  const renewed = items.flatMap((item) =>
    isTrackLocked(item.trackId) ? [] : (refreshCaptionTranscript(item, mediaId, transcript, cues) ?? []),
  )
  if (renewed.length === 0) return
  const cuesOf = (item?: TimelineItem) => item?.transcript?.cues ?? []
  const renew = () => {
    _updateItems(renewed.map(({ id, transcript: lines }) => [id, { transcript: lines }]))
    // itemById was read before the update, so it still gives the old lines, while the renewed
    // items carry the new ones.
    keepLooks(
      new Map(
        renewed.map((item) => [item.id, { before: cuesOf(itemById.get(item.id)), after: cuesOf(item) }]),
      ),
    )
  }
  runHistoryCommand('EDIT_CAPTIONS', renew, { mediaId })
}

/** In the place of a clip the one linked with it that has captions already, so that they get no second ones. */
function withCaptionedPartners(clipIds: readonly string[]): string[] {
  const { items } = ItemsStore.getState()
  const captioned = new Set(items.flatMap((item) => (isTranscriptCaption(item) ? item.source.clipId : [])))
  const partners = new Map<string, string>()
  for (const group of linkedGroups(items)) {
    const partner = group.find(({ id }) => captioned.has(id))
    for (const { id } of group) if (partner && !captioned.has(id)) partners.set(id, partner.id)
  }
  return clipIds.map((id) => partners.get(id) ?? id)
}

/** The named clips, else the selected ones, else the only one, else the one under the playhead; linked ones once. */
export function resolveCaptionTargetClips(mediaId: string, clipIds?: readonly string[]): TimelineItem[] {
  const { items, itemById } = ItemsStore.getState()
  const clipsAmong = (ids: readonly string[]) =>
    uniqueLinkedClips(
      ids.flatMap((id) => itemById.get(id) ?? []),
      mediaId,
    )
  // A list that is given settles it, even an empty one: the selection and the playhead are then
  // not asked. Ids without an item are dropped.
  if (clipIds) return clipsAmong(withCaptionedPartners(clipIds))
  const { selectedItemIds } = SelectionStore.getState()
  // A selection without clips of this medium counts as none, and the search goes on.
  const selected = clipsAmong(selectedItemIds)
  if (selected.length > 0) return selected
  const clips = uniqueLinkedClips(items, mediaId)
  if (clips.length <= 1) return clips
  const { currentFrame } = PlaybackStore.getState()
  // Where several clips lie under the playhead, the first in the list is taken; where none does,
  // the result is empty.
  return clips.filter((clip) => coversFrame(clip, currentFrame)).slice(0, 1)
}
