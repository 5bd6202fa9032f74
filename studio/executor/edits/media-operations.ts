/*
 * Swaps one library asset for another in the clips that play it. Checking, describing, preparing
 * and applying each call `planReplacement` anew, so every stage refuses by the same rules against
 * the timeline of that moment. Only the address of the new media is carried between stages:
 * `prepare` may wait for it and `apply` reads it back.
 */
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { counted } from '@quobrix/agent-core/wording/counted'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import type { TimelineItem } from '@/document/records'
import { replaceMedia, secondsBeyond } from '@/editing/clips/replace-media'
import { clipsPlaying } from '@/storage/library/media-clips'
import { getMediaMetadataById, isSilentMedia } from '@/storage/library/media-lookup'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { findEditableClips } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import type { FamiliesOf } from './operation-family'
import { playableUrl } from './source/playable-url'

type Replacement = Extract<EditOperation, { type: 'replace_media' }>

/** Addresses at which the new media play, found while the batch is prepared. */
const sources = new WeakMap<Replacement, string>()

export const MEDIA_OPERATIONS: FamiliesOf<EditOperation> = {
  replace_media: {
    // Run for its refusals; the plan itself is dropped.
    check: (operation) => void planReplacement(operation),
    describe(operation) {
      const { old, medium, clips } = planReplacement(operation)
      return `Replace ${quoteOutside(old.fileName)} by ${quoteOutside(medium.fileName)} in ${counted(clips.length, 'clip')}`
    },
    async prepare(operation) {
      // The address is filed under the operation object itself, so `apply` must get that same
      // object and not a copy. Without a finished `prepare` it would find undefined.
      sources.set(operation, await playableUrl(planReplacement(operation).medium))
    },
    apply(operation, _canvas, { notes }) {
      const { old, medium, clips } = planReplacement(operation)
      const { id, fileName, fps, duration, width, height } = medium
      const other = { id, fileName, fps, duration, width, height, isSilent: isSilentMedia(id) }
      replaceMedia(clips, { ...other, src: sources.get(operation) }, old.fileName)
      // `itemById` holds the clips of the open timeline, so an id it lacks belongs to another
      // timeline or a compound clip. The note tells the reader about changes they cannot see.
      const nested = clips.filter(({ id }) => !ItemsStore.getState().itemById.has(id)).length
      const inside = nested > 0 ? `, ${nested} of them on other timelines and in compound clips` : ''
      notes.push(
        `${quoteOutside(medium.fileName)} takes the place of ${quoteOutside(old.fileName)} in ${counted(clips.length, 'clip')}${inside}`,
      )
    },
  },
}

function planReplacement({ assetId, replacementAssetId, itemIds }: Replacement): {
  old: MediaMetadata
  medium: MediaMetadata
  clips: TimelineItem[]
} {
  const old = mediumOf(assetId)
  const medium = mediumOf(replacementAssetId)
  const kind = kindOfMimeType(medium.mimeType)
  // Equal kinds are not enough: two files of some other kind would match each other, so the kind
  // must also be one of the three.
  if (kind !== kindOfMimeType(old.mimeType) || !['video', 'audio', 'image'].includes(kind ?? '')) {
    refuseInvalid('Replace a video by a video, a sound by a sound and a picture by a picture.')
  }
  const clips = replacedClips(assetId, itemIds)
  if (clips.length === 0) {
    refuseInvalid(
      `No such clip plays ${quoteOutside(old.fileName)}. list_clips names the asset of each clip.`,
    )
  }
  const { itemById } = ItemsStore.getState()
  // Called only to refuse clips that may not be edited. It is given just the clips of the open
  // timeline; the protection check after it covers those elsewhere as well.
  findEditableClips(clips.map(({ id }) => id).filter((id) => itemById.has(id)))
  const kept = clips.find(({ ownership }) => ownership?.protected)
  if (kept) refuseInvalid(`${quoteOutside(kept.label)} is protected from agent edits.`)
  // Above 0 when some clip plays more than the new medium has. With footage of 8 s and a clip that
  // plays 12.5 s of the old file, the whole replacement is refused and nothing is shortened.
  const longest = secondsBeyond(clips, medium.duration)
  if (longest > 0) {
    refuseInvalid(
      `${quoteOutside(medium.fileName)} lasts ${medium.duration.toFixed(2)} s, but a clip plays ${longest.toFixed(2)} s of ${quoteOutside(old.fileName)}. Trim that clip first, or choose longer footage.`,
    )
  }
  return { old, medium, clips }
}

/** On every timeline, or only these with what is linked with them. */
function replacedClips(assetId: string, itemIds: readonly string[] | undefined): TimelineItem[] {
  const clips = clipsPlaying(assetId)
  if (!itemIds) return clips
  const { items, itemById } = ItemsStore.getState()
  // Naming one clip brings in those linked with it, such as the sound of a shot. The filter below
  // then drops linked clips that play another asset, and keeps to the open timeline.
  const wanted = new Set(expandToLinkGroups(items, itemIds))
  return clips.filter(({ id }) => wanted.has(id) && itemById.has(id))
}

/**
 * Gives the metadata or refuses, so callers need no check for a missing asset.
 */
function mediumOf(assetId: string): MediaMetadata {
  return (
    getMediaMetadataById(assetId) ??
    refuseInvalid(`The library has no asset ${quoteOutside(assetId)}. list_assets has them.`)
  )
}
