/*
 * Places the playhead line and turns the view's page when the playhead runs out of sight during
 * playback. A change told by shownPlayhead starts follow, which may go on by animation frames,
 * while a change of the view only places the line again. Both go through place, which shares
 * isInView between them.
 */
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { movesBetweenFrames, playheadFrameNow, startPlayheadClock } from '@/editing/interaction/playhead'
import { frameToPixels } from '../viewport/scale'
import { onTimelineView, scrollTimelineTo, showFrame, timelineView } from '../viewport/timeline-view'
import { positionPlayhead } from './playhead'
import { shownPlayhead } from './shown-playhead'

/** Keeps the line at the playhead, between wide frames too while playing. The answer ends it. */
export function attachPlayhead(line: HTMLElement): () => void {
  // Zero while no animation frame is pending, which lets a change of the playhead start the loop
  // without ever running two.
  let request = 0
  let isInView = false

  // Answers where the playhead stands from the left edge of the view, and whether it was in view
  // at the previous call. A scroll calls this too and uses up the change, so follow finds nothing
  // that has left and does not pull the view back.
  const place = () => {
    const frame = playheadFrameNow()
    const { scrollLeft, viewportWidth } = timelineView()
    positionPlayhead({
      scrollContainer: { scrollLeft, clientWidth: viewportWidth },
      frame,
      maxFrame: activeTimelineEnd(),
      frameToPixels,
      playheadElements: [line],
    })
    const x = frameToPixels(frame) - scrollLeft
    const wasInView = isInView
    isInView = x >= 0 && x <= viewportWidth
    return { x, hasLeft: wasInView && !isInView }
  }
  const follow = () => {
    const { isPlaying } = PlaybackStore.getState()
    const { x, hasLeft } = place()
    // The view turns the page with the playhead, but not for a person who has scrolled elsewhere.
    if (isPlaying && hasLeft) turnPage(x)
    // Once this falls back to 0, the next change of the playhead calls follow again.
    request = movesBetweenFrames(frameToPixels(1)) ? requestAnimationFrame(follow) : 0
  }

  const unsubscribes = [
    startPlayheadClock(),
    PlaybackStore.subscribe((state, previous) => {
      // Only a paused playhead is brought into view here, since turnPage does it while playing.
      if (!state.isPlaying && state.currentFrame !== previous.currentFrame) showFrame(state.currentFrame)
    }),
    shownPlayhead.subscribe(() => {
      if (!request) follow()
    }),
    onTimelineView(place),
  ]
  place()
  return () => {
    cancelAnimationFrame(request)
    for (const unsubscribe of unsubscribes) unsubscribe()
  }
}

/**
 * Past the right edge the playhead lands at the left of the new page, before the left edge at its
 * right. With a scroll of 1000 and a width of 800, x = 805 scrolls to 1805 and x = -5 to 195.
 */
function turnPage(x: number): void {
  const { scrollLeft, viewportWidth } = timelineView()
  scrollTimelineTo(x < 0 ? scrollLeft + x - viewportWidth : scrollLeft + x)
}
