import { PlaybackStore } from '@/document/core/playback-store'
import { frameToPixels } from '../viewport/scale'
import { onTimelineView } from '../viewport/timeline-view'

/** The player shows another moment than that of the playhead, where edits take place. */
export function isOffPlayhead({
  previewFrame,
  currentFrame,
}: {
  previewFrame: number | null
  currentFrame: number
}): boolean {
  return previewFrame !== null && previewFrame !== currentFrame
}

/** Keeps the thin line at the moment that the player shows under the pointer. The answer ends it. */
export function attachHoverLine(line: HTMLElement): () => void {
  const place = () => {
    const state = PlaybackStore.getState()
    line.hidden = !isOffPlayhead(state)
    if (!line.hidden) line.style.transform = `translateX(${Math.round(frameToPixels(state.previewFrame!))}px)`
  }
  place()
  const releases = [PlaybackStore.subscribe(place), onTimelineView(place)]
  return () => {
    for (const release of releases) release()
  }
}
