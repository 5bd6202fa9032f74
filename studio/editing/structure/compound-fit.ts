import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { clipSourceTiming, sourceFramesToTimelineFrames } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import { rippleTrimItem } from '../clips/trim'
import { tellRefusal } from '../refusals'

/** Lets compound clips end with their compositions; what lies behind them makes room or moves up. */
export function fitCompoundClips(itemIds: readonly string[]): void {
  HistoryStore.getState().group({ type: 'RIPPLE_TRIM_ITEM', payload: { itemIds } }, () => {
    for (const id of itemIds) {
      const item = ItemsStore.getState().itemById.get(id)
      const { fps } = useTimelineStore.getState()
      if (!item) continue
      const { sourceEnd, sourceDuration, sourceFps = fps, speed } = clipSourceTiming(item)
      if (sourceEnd === undefined || sourceDuration === undefined) continue
      const frames = sourceFramesToTimelineFrames(sourceDuration - sourceEnd, speed, sourceFps, fps)
      // Linked with one before, the clip has been fitted already.
      if (Math.round(frames) !== 0) tellRefusal(rippleTrimItem(id, 'end', Math.round(frames)))
    }
  })
}
