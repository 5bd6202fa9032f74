import { layoutFrameElements } from '@/ui/timeline/keyframes/dopesheet-layout'
import { createFrameScale } from '@/ui/timeline/keyframes/frame-scale'

/** The frames of the open timeline that the motion panel shows. */
export const motionScale = createFrameScale()

/** Puts all in it that stands at a frame into its place. */
export function layoutLanes(element: HTMLElement): void {
  layoutFrameElements(element, motionScale.frameToX)
}

/** Keeps it there while the scale changes. The answer ends it. */
export function followMotionScale(element: HTMLElement): () => void {
  const place = () => layoutLanes(element)
  place()
  return motionScale.store.subscribe(place)
}
