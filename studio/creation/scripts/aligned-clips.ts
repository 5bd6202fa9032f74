/*
 * Moves clips that were placed to land together with a layer once that layer's landing has
 * shifted. Each clip carries the landing frame it was last set to; the difference to the landing
 * found now is how far it moves. A clip that can't move stays put and gets a line that says why.
 */
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { SoundAlignment, TimelineItem } from '@/document/records'
import { openReviewTimeline } from '@/executor/perception/open-view'
import { findLayerLanding } from '@/executor/review/landings'

type AlignedClip = TimelineItem & { alignedTo: SoundAlignment }

/** Clips that land with a layer follow it; one line for each that moved or couldn't. */
export function relandAlignedClips(fps: number): string[] {
  const clips = ItemsStore.getState().items.filter(
    (item): item is AlignedClip => item.alignedTo !== undefined,
  )
  return clips.flatMap((clip) => relandAlignedClip(clip, fps) ?? [])
}

function relandAlignedClip(clip: AlignedClip, fps: number): string | null {
  const { itemId, event, offsetFrames, frame: recorded } = clip.alignedTo
  const name = `${clip.id} ${quoteOutside(clip.label)}`
  const stays = `${name} stays at frame ${clip.from}:`
  const landing = findLayerLanding({ ...openReviewTimeline(), fps }, itemId, event)
  if (!landing) return `${stays} ${itemId}, the layer it lands on, is gone.`
  if (landing.frame === null) {
    return `${stays} nothing brings ${itemId} in any more, so it has no landing; place it again with atFrame.`
  }
  // Landing at 90 with an offset of 5 gives target 95; if 100 was recorded, the shift is -5 and a
  // clip from frame 80 starts at 75.
  const target = landing.frame + offsetFrames
  const shift = target - recorded
  if (shift === 0) return null
  // Read anew for each clip, so the check below sees those that this pass has already moved.
  const { items, _updateItem } = ItemsStore.getState()
  const from = clip.from + shift
  // Sound doesn't count, so a moved sound can't run on past the last picture.
  const pictureEnd = Math.max(0, ...items.filter(({ type }) => type !== 'audio').map(itemEnd))
  // At least one frame remains, even where the clip would start after the picture ends.
  const durationInFrames = Math.max(1, Math.min(clip.durationInFrames, pictureEnd - from))
  // Clips that merely touch don't collide: one may end on the frame where the other starts.
  const isCovered = items.some(
    (other) =>
      other.id !== clip.id &&
      other.trackId === clip.trackId &&
      other.from < from + durationInFrames &&
      itemEnd(other) > from,
  )
  if (from < 0 || isCovered) {
    const reason = from < 0 ? 'start it before the timeline' : 'cover another clip on its track'
    return `${stays} landing on ${itemId} again (frame ${target}) would ${reason}; place it again with alignTo.`
  }
  const isTrimmed = durationInFrames < clip.durationInFrames
  // The new target is recorded too; without it the next pass would shift the clip again.
  _updateItem(clip.id, {
    from,
    durationInFrames,
    alignedTo: { ...clip.alignedTo, frame: target },
    ...(isTrimmed && clip.sourceEnd !== undefined && { sourceEnd: trimmedSourceEnd(clip, durationInFrames) }),
  })
  const way = `${shift > 0 ? '+' : ''}${shift}`
  const trimmed = isTrimmed ? ' and was trimmed to end with the picture' : ''
  return `${name} moved ${way} frames, to land on ${itemId} again at frame ${target}${trimmed}.`
}

/**
 * Shortens the source range in proportion, which keeps the playing speed: source 30 to 150 over 60
 * frames, cut to 45, ends at 30 + 120 * 45 / 60 = 120.
 */
function trimmedSourceEnd({ sourceStart = 0, sourceEnd = 0, durationInFrames }: AlignedClip, length: number) {
  return sourceStart + Math.round(((sourceEnd - sourceStart) * length) / durationInFrames)
}
