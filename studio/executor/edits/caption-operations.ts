/*
 * Changes the style, text and visibility of captions. The given ids may name captions or the clips
 * they belong to, so each operation first turns them into editable caption items through
 * `captionsOf`, in `check` and again in `apply`. Text differs from the rest: a line is corrected
 * for all captions of the same source that contain it, which is why the description counts them.
 */
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { counted } from '@quobrix/agent-core/wording/counted'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { updateItems } from '@/document/core/item-commands'
import { ItemsStore } from '@/document/core/items-store'
import type { CaptionItem } from '@/document/records'
import { isTranscriptCaption } from '@/text/captions/caption-items'
import { updateCaptionCueText } from '@/text/captions/commands'
import { findCaptionRecipe } from '@/text/captions/recipes'
import { findClips, findEditableClips } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { findCaption, styleCaptions } from './caption-styles'
import type { FamiliesOf } from './operation-family'

type Operation<Type extends EditOperation['type']> = Extract<EditOperation, { type: Type }>

export const CAPTION_OPERATIONS: FamiliesOf<EditOperation> = {
  set_caption_style: {
    check: checkCaptionStyle,
    describe: ({ itemIds, recipeId }) =>
      `Update ${counted(itemIds.length, 'caption')}${recipeId ? ` using ${recipeId}` : ''}`,
    // Without the type and the ids, what remains is the wish itself. The stored heights that
    // `styleCaptions` answers are not needed here.
    apply: ({ type: _, itemIds, ...wish }) => void styleCaptions(captionsOf(itemIds), wish),
  },
  set_caption_text: {
    check: ({ itemId, cueId }) => void captionWithCue(itemId, cueId),
    describe: ({ itemId, cueId, text }) =>
      `Correct shared source caption to “${text}” in ${captionsSharingCue(itemId, cueId).length} captions using this line`,
    // `itemId` may name a clip, so the id of the caption found for it is passed on.
    apply: ({ itemId, cueId, text }) =>
      void updateCaptionCueText(captionWithCue(itemId, cueId).id, cueId, text),
  },
  set_captions_enabled: {
    check: ({ itemIds }) => void captionsOf(itemIds),
    describe: ({ itemIds, enabled }) => `${enabled ? 'Show' : 'Hide'} ${counted(itemIds.length, 'caption')}`,
    apply({ itemIds, enabled }) {
      // Showing writes `undefined` and not `false`, so visible is the state without a value.
      updateItems(captionsOf(itemIds).map(({ id }) => [id, { hidden: enabled ? undefined : true }]))
    },
  },
}

/** The clips besides the named one whose captions a correction of the cue reaches. */
export function otherClipsWithCue(itemId: string, cueId: string): string[] {
  const { id } = captionWithCue(itemId, cueId)
  return captionsSharingCue(itemId, cueId).flatMap((caption) =>
    caption.id !== id && isTranscriptCaption(caption) ? caption.source.clipId : [],
  )
}

/** All clips of a source share its lines. */
export function captionsSharingCue(itemId: string, cueId: string): CaptionItem[] {
  const caption = captionWithCue(itemId, cueId)
  // Captions that do not come from a transcript share their lines with no one.
  if (!isTranscriptCaption(caption)) return [caption]
  // A cue id alone is not enough; the media has to be the same as well.
  const isSharing = (item: CaptionItem) =>
    isTranscriptCaption(item) &&
    item.source.mediaId === caption.source.mediaId &&
    cuesOf(item).some((cue) => cue.id === cueId)
  return ItemsStore.getState()
    .items.filter((item) => item.type === 'subtitle')
    .filter(isSharing)
}

function checkCaptionStyle({ type: _, itemIds, ...wish }: Operation<'set_caption_style'>): void {
  // Called for its refusals only; the captions found are not used.
  captionsOf(itemIds)
  // An empty wish is refused too, as `every` is true for an empty list. A value of 0 or `false`
  // counts as given.
  if (Object.values(wish).every((value) => value === undefined)) {
    refuseInvalid('Specify a caption style or property to change.')
  }
  const { recipeId, yPercent, centerYPercent } = wish
  if (recipeId !== undefined && !findCaptionRecipe(recipeId)) {
    refuseInvalid('Choose a real style from list_caption_styles.')
  }
  if (yPercent !== undefined && centerYPercent !== undefined) {
    refuseInvalid(
      'Give yPercent or centerYPercent, not both: centerYPercent places the middle of the lines in % of the frame height.',
    )
  }
}

/** By their own ids or those of their clips. */
function captionsOf(itemIds: readonly string[]): CaptionItem[] {
  const captions = findClips(itemIds).map(
    ({ id, label }) =>
      findCaption(id) ??
      refuseInvalid(`${quoteOutside(label)} has no captions. Add them with add_captions first.`),
  )
  const ids = captions.map(({ id }) => id)
  // Editability is asked of the captions themselves, not of the clips that were named. The filter
  // also narrows the type to `CaptionItem`.
  return findEditableClips(ids).filter((item) => item.type === 'subtitle')
}

function captionWithCue(itemId: string, cueId: string): CaptionItem {
  const [caption] = captionsOf([itemId])
  if (caption && cuesOf(caption).some((cue) => cue.id === cueId)) return caption
  return refuseInvalid('This caption line no longer exists. Read list_captions for the current cue IDs.')
}

/**
 * The cues of a transcript come first; the item's own cues serve only when there is none.
 */
export function cuesOf({ transcript, cues }: CaptionItem) {
  return transcript?.cues ?? cues
}
