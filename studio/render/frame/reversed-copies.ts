import { propertyKeysOf } from '@/animation/values/interpolation'
import { patchItem } from '@/document/core/item-patch'
import type { ItemKeyframes, TimelineItem, Track, Transition } from '@/document/records'
import { reverseConformSource } from '@/media/reverse/reverse-conform'

interface CopyRequest {
  fps: number
  keyframes?: ItemKeyframes
  /** A transition shows more of the clip than its own span. */
  isJoined: boolean
  mode: 'preview' | 'export'
  useProxy: boolean
}

/** A reversed clip as it plays forward from its copy; the clip itself where the copy would show something else. */
export function reversedClipOnCopy(
  clip: TimelineItem,
  { fps, keyframes, isJoined, mode, useProxy }: CopyRequest,
): TimelineItem {
  if (clip.type !== 'video' || !clip.isReversed) return clip
  // Analyses of the footage go by its own seconds.
  const { subjectMatte, depth, eyeContact, stabilization } = clip
  if (subjectMatte || depth || eyeContact || stabilization || changesSourceTime(keyframes)) return clip
  const onCopy = reverseConformSource(clip, fps, { mode, useProxy })
  const isWholeSource = onCopy.src !== clip.reverseConformSrc && clip.reverseConformPreviewIsSourceLevel
  if (onCopy === clip || (isJoined && !isWholeSource)) return clip
  // A file of its own, for which no proxy of the medium stands in.
  return patchItem(onCopy, { mediaId: undefined })
}

/** The tracks of an export. */
export function tracksOnCopies(
  tracks: readonly Track[],
  fps: number,
  keyframes: readonly ItemKeyframes[],
  transitions: readonly Transition[],
): Track[] {
  const keyframesOf = new Map(keyframes.map((entry) => [entry.itemId, entry]))
  const joined = new Set(transitions.flatMap(({ leftClipId, rightClipId }) => [leftClipId, rightClipId]))
  const onCopy = (item: TimelineItem) =>
    reversedClipOnCopy(item, {
      fps,
      keyframes: keyframesOf.get(item.id),
      isJoined: joined.has(item.id),
      mode: 'export',
      useProxy: false,
    })
  return tracks.map((track) => ({ ...track, items: track.items.map(onCopy) }))
}

function changesSourceTime(keyframes: ItemKeyframes | undefined): boolean {
  const hasKeys = (property: string) => propertyKeysOf(keyframes, property).length > 0
  const switchesFile = keyframes?.discreteProperties?.some(({ property }) => property === 'videoAssetId')
  return hasKeys('timeRemap') || hasKeys('speedRamp') || switchesFile === true
}
