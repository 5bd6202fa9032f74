import { useStore } from '@/base/use-store'
import { coversFrame } from '@/document/core/item-rules'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TimelineItem } from '@/document/records'

/** Only then is the picture on the screen one of this clip. */
export function useIsUnderPlayhead(item: TimelineItem): boolean {
  return useStore(PlaybackStore, ({ currentFrame }) => coversFrame(item, currentFrame))
}
