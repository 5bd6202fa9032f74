import { tellView } from '@/base/late-views'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { TRACK_SECTIONS } from '@/editing/interaction/timeline-marks'
import { scrollToItems } from '@/editing/interaction/viewport'
import { frameToPixels } from './scale'
import { timelineView } from './timeline-view'

/** A longer clip need not be seen whole to be found. */
const ENOUGH_SHARE = 0.1

/** New clips that are selected come into view, wherever they were made. The answer ends it. */
export function revealNewClips(): () => void {
  return onNewSelectedClips((clips) => {
    if (!clips.some(isFound)) scrollToItems(clips.map((clip) => clip.id))
    revealTrack(clips[0].trackId)
  })
}

/** Tells of new clips that are selected, once they are drawn. The answer ends it. */
export function onNewSelectedClips(
  reveal: (clips: readonly [TimelineItem, ...TimelineItem[]]) => void,
): () => void {
  let isOver = false
  const release = ItemsStore.subscribe(({ items }, previous) => {
    if (items.length <= previous.items.length) return
    const tell = () => {
      if (isOver) return
      const { selectedItemIdSet } = SelectionStore.getState()
      const [first, ...others] = items.filter(
        ({ id }) => selectedItemIdSet.has(id) && !previous.itemById.has(id),
      )
      if (first) reveal([first, ...others])
    }
    tellView(() => requestAnimationFrame(tell))
  })
  return () => {
    isOver = true
    release()
  }
}

function isFound({ from, durationInFrames }: TimelineItem): boolean {
  const { scrollLeft, viewportWidth } = timelineView()
  const left = frameToPixels(from) - scrollLeft
  const shown = Math.min(frameToPixels(durationInFrames), viewportWidth * ENOUGH_SHARE)
  return left >= 0 && left + shown <= viewportWidth
}

/** A frame later, as the track may be a new one. */
export function revealTrack(trackId: string): void {
  requestAnimationFrame(() => scrollTrackIntoView(document.querySelector(TRACK_SECTIONS), trackId))
}

/** Scrolls no further than it takes to show the track; false when there is no such track. */
function scrollTrackIntoView(container: Element | null, trackId: string): boolean {
  const row = container?.querySelector(`[data-track-id="${CSS.escape(trackId)}"]`)
  if (!container || !row) return false
  const { top, bottom } = row.getBoundingClientRect()
  const offset = container.scrollTop - container.getBoundingClientRect().top
  if (top + offset < container.scrollTop) container.scrollTop = Math.max(0, top + offset)
  else if (bottom + offset > container.scrollTop + container.clientHeight) {
    container.scrollTop = bottom + offset - container.clientHeight
  }
  return true
}
