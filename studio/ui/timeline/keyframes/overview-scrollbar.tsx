import type { ScrollbarDragTarget } from '../viewport/scrollbar-drag'
import { ZoomScrollbar } from '../viewport/zoom-scrollbar'
import {
  KeyframeViewStore,
  overviewThumbMetrics,
  resizeViewportFromThumbEdge,
  scrollFrames,
  showFrames,
} from './editor-view'

export function OverviewScrollbar() {
  return (
    <ZoomScrollbar
      readThumb={readThumb}
      follow={KeyframeViewStore.subscribe}
      grasp={grasp}
      turnPage={(direction) => scrollFrames(direction * readThumb().visibleFrameRange)}
    />
  )
}

/** The bar is as wide as the lanes. */
function readThumb() {
  const { contentFrameMax, width, ...viewport } = KeyframeViewStore.getState()
  return overviewThumbMetrics({ viewport, contentFrameMax, trackWidth: width })
}

function grasp(dragTarget: ScrollbarDragTarget): (deltaX: number) => void {
  const { contentFrameMax, width: trackWidth, ...viewport } = KeyframeViewStore.getState()
  const { thumbTravel, thumbWidth: dragStartThumbWidth, maxStartFrame, visibleFrameRange } = readThumb()
  if (dragTarget === 'thumb') {
    return (deltaX) => {
      const scrolled = thumbTravel > 0 ? (deltaX / thumbTravel) * maxStartFrame : 0
      const startFrame = viewport.startFrame + scrolled
      showFrames({ startFrame, endFrame: startFrame + visibleFrameRange })
    }
  }
  const size = { dragStartThumbWidth, trackWidth, viewport, contentFrameMax }
  return (deltaX) => showFrames(resizeViewportFromThumbEdge({ ...size, dragTarget, deltaX }))
}
