import { createFrameScale } from './frame-scale'

/** The frames of the clip that the editor shows. */
export const keyframeScale = createFrameScale()

export const {
  store: KeyframeViewStore,
  pixelsPerFrame,
  frameToX,
  xToFrame,
  showWhole: showWholeClip,
  followLength: followClipLength,
} = keyframeScale
