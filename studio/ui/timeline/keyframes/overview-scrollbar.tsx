/*
 * Ties a zoom scrollbar to the frame scale of the keyframe lanes. The thumb is worked out from the
 * scale's store on every read, and drags and page turns go back through the scale, so no position
 * is kept here.
 */
import type { ScrollbarDragTarget } from '../viewport/scrollbar-drag'
import { ZoomScrollbar } from '../viewport/zoom-scrollbar'
import { type FrameScale, overviewThumbMetrics, resizeViewportFromThumbEdge } from './frame-scale'

export function OverviewScrollbar({ scale }: { scale: FrameScale }) {
  return (
    <ZoomScrollbar
      readThumb={() => readThumb(scale)}
      follow={scale.store.subscribe}
      grasp={(target) => grasp(scale, target)}
      turnPage={(direction) => scale.scrollFrames(direction * readThumb(scale).visibleFrameRange)}
    />
  )
}

/** The bar is as wide as the lanes. */
function readThumb({ store }: FrameScale) {
  const { contentFrameMax, width, ...viewport } = store.getState()
  return overviewThumbMetrics({ viewport, contentFrameMax, trackWidth: width })
}

/**
 * The viewport and thumb are read once, at the press. The returned function takes the whole
 * distance from there, not the distance since the last move.
 */
function grasp(scale: FrameScale, dragTarget: ScrollbarDragTarget): (deltaX: number) => void {
  const { contentFrameMax, width: trackWidth, ...viewport } = scale.store.getState()
  const { thumbTravel, thumbWidth: dragStartThumbWidth, maxStartFrame, visibleFrameRange } = readThumb(scale)
  if (dragTarget === 'thumb') {
    return (deltaX) => {
      // With 200 px of travel and a maxStartFrame of 1000, a drag of 50 px scrolls 250 frames. A
      // thumb without travel scrolls by none, which also avoids a division by zero.
      const scrolled = thumbTravel > 0 ? (deltaX / thumbTravel) * maxStartFrame : 0
      const startFrame = viewport.startFrame + scrolled
      scale.showFrames({ startFrame, endFrame: startFrame + visibleFrameRange })
    }
  }
  const size = { dragStartThumbWidth, trackWidth, viewport, contentFrameMax }
  return (deltaX) => scale.showFrames(resizeViewportFromThumbEdge({ ...size, dragTarget, deltaX }))
}
