import { PlaybackStore } from '@/document/core/playback-store'
import { frameToPixels } from '../viewport/scale'
import { onTimelineView } from '../viewport/timeline-view'

interface Shown<Frame> {
  previewFrame: Frame
  currentFrame: number
}

/** The player shows another moment than that of the playhead, where edits take place. */
export function isOffPlayhead(shown: Shown<number | null>): shown is Shown<number> {
  return shown.previewFrame !== null && shown.previewFrame !== shown.currentFrame
}

/** Keeps the thin line at the moment that the player shows under the pointer. The answer ends it. */
export function attachHoverLine(line: HTMLElement): () => void {
  const place = () => {
    const state = PlaybackStore.getState()
    const isOff = isOffPlayhead(state)
    // Also called for each frame that plays, and setting it again would have its styles worked out anew.
    if (line.hidden === isOff) line.hidden = !isOff
    if (isOff) line.style.transform = `translateX(${Math.round(frameToPixels(state.previewFrame))}px)`
  }
  place()
  const releases = [PlaybackStore.subscribe(place), onTimelineView(place)]
  return () => {
    for (const release of releases) release()
  }
}
