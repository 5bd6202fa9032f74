import { createStore } from '@/base/store'

/** The frames that are seen. */
interface FrameView {
  startFrame: number
  endFrame: number
}

interface ThumbMetrics {
  contentFrameMax: number
  visibleFrameRange: number
  maxStartFrame: number
  edgeInset: number
  usableTrackWidth: number
  thumbWidth: number
  thumbTravel: number
  thumbLeft: number
}

export const MIN_VISIBLE_FRAMES = 5
const MIN_THUMB_PX = 32
const THUMB_INSET_PX = 6
/** Room beside the first and the last frame, so that keys there are whole. */
const SIDE_ROOM_PX = 26

interface FrameViewState extends FrameView {
  contentFrameMax: number
  /** px of the lanes. */
  width: number
}

export type FrameScale = ReturnType<typeof createFrameScale>

/** What lanes of keys show of their time; they follow its store without being drawn again. */
export function createFrameScale() {
  const store = createStore<FrameViewState>(() => ({
    startFrame: 0,
    endFrame: 1,
    contentFrameMax: 1,
    width: 0,
  }))

  const pixelsPerFrame = (): number => {
    const { startFrame, endFrame, width } = store.getState()
    return Math.max(1, width - 2 * SIDE_ROOM_PX) / (endFrame - startFrame)
  }
  const showFrames = (view: FrameView): void =>
    store.setState(clampView(view, store.getState().contentFrameMax))

  const showWhole = (lengthInFrames: number): void => {
    const contentFrameMax = Math.max(1, lengthInFrames - 1)
    store.setState({ startFrame: 0, endFrame: contentFrameMax, contentFrameMax })
  }
  return {
    store,
    pixelsPerFrame,
    showFrames,
    showWhole,
    frameToX: (frame: number): number =>
      SIDE_ROOM_PX + (frame - store.getState().startFrame) * pixelsPerFrame(),
    xToFrame: (x: number): number => store.getState().startFrame + (x - SIDE_ROOM_PX) / pixelsPerFrame(),

    /** What was seen whole stays so. */
    followLength(lengthInFrames: number): void {
      const { startFrame, endFrame, contentFrameMax } = store.getState()
      const next = Math.max(1, lengthInFrames - 1)
      if (next === contentFrameMax) return
      if (endFrame - startFrame >= contentFrameMax) showWhole(lengthInFrames)
      else store.setState({ contentFrameMax: next, ...clampView({ startFrame, endFrame }, next) })
    },

    scrollFrames(frames: number): void {
      const { startFrame, endFrame } = store.getState()
      showFrames({ startFrame: startFrame + frames, endFrame: endFrame + frames })
    },

    /** By a factor of what is seen; the given frame stays in its place. */
    zoomFrames(factor: number, heldFrame: number): void {
      const { startFrame, endFrame, contentFrameMax } = store.getState()
      const range = endFrame - startFrame
      const next = Math.max(
        Math.min(MIN_VISIBLE_FRAMES, contentFrameMax),
        Math.min(contentFrameMax, range * factor),
      )
      const start = heldFrame - (next * (heldFrame - startFrame)) / range
      showFrames({ startFrame: start, endFrame: start + next })
    },
  }
}

/** As long as it was, and inside the clip. */
function clampView({ startFrame, endFrame }: FrameView, contentFrameMax: number): FrameView {
  const range = Math.min(contentFrameMax, Math.max(Number.MIN_VALUE, endFrame - startFrame))
  const start = Math.max(0, Math.min(contentFrameMax - range, startFrame))
  return { startFrame: start, endFrame: start + range }
}

export function overviewThumbMetrics({
  viewport,
  contentFrameMax: span,
  trackWidth,
  minThumbWidth = MIN_THUMB_PX,
}: {
  viewport: FrameView
  contentFrameMax: number
  trackWidth: number
  minThumbWidth?: number
}): ThumbMetrics {
  const contentFrameMax = Number.isFinite(span) ? Math.max(1, span) : 1
  const { startFrame, endFrame } = clampView(viewport, contentFrameMax)
  const visibleFrameRange = endFrame - startFrame
  const maxStartFrame = Math.max(0, contentFrameMax - visibleFrameRange)
  const edgeInset = trackWidth > 0 ? Math.min(THUMB_INSET_PX, Math.floor(trackWidth / 4)) : 0
  const usableTrackWidth = Math.max(0, trackWidth - 2 * edgeInset)
  const share = usableTrackWidth * (visibleFrameRange / contentFrameMax)
  const thumbWidth =
    maxStartFrame === 0 ? usableTrackWidth : Math.min(usableTrackWidth, Math.max(minThumbWidth, share))
  const thumbTravel = Math.max(0, usableTrackWidth - thumbWidth)
  const progress = maxStartFrame > 0 ? startFrame / maxStartFrame : 0
  return {
    contentFrameMax,
    visibleFrameRange,
    maxStartFrame,
    edgeInset,
    usableTrackWidth,
    thumbWidth,
    thumbTravel,
    thumbLeft: edgeInset + progress * thumbTravel,
  }
}

/** The other edge stays where it is. */
export function resizeViewportFromThumbEdge({
  dragTarget,
  deltaX,
  dragStartThumbWidth,
  trackWidth,
  viewport,
  contentFrameMax,
  minVisibleFrames = MIN_VISIBLE_FRAMES,
  minThumbWidth = MIN_THUMB_PX,
}: {
  dragTarget: 'left' | 'right'
  deltaX: number
  dragStartThumbWidth: number
  trackWidth: number
  viewport: FrameView
  contentFrameMax: number
  minVisibleFrames?: number
  minThumbWidth?: number
}): FrameView {
  if (trackWidth <= 0) return viewport
  const { usableTrackWidth } = overviewThumbMetrics({ viewport, contentFrameMax, trackWidth })
  if (usableTrackWidth === 0) return clampView(viewport, contentFrameMax)
  const isLeft = dragTarget === 'left'
  const wantedWidth = dragStartThumbWidth + (isLeft ? -deltaX : deltaX)
  const thumbWidth = Math.min(usableTrackWidth, Math.max(minThumbWidth, wantedWidth))
  const wantedFrames = Math.round((thumbWidth / usableTrackWidth) * contentFrameMax)
  const visible = Math.min(
    contentFrameMax,
    Math.max(Math.min(minVisibleFrames, contentFrameMax), wantedFrames),
  )
  const start = isLeft ? Math.round(viewport.endFrame) - visible : Math.round(viewport.startFrame)
  const startFrame = Math.max(0, Math.min(contentFrameMax - visible, start))
  return { startFrame, endFrame: startFrame + visible }
}
