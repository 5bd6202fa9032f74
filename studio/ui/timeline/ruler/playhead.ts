import { reportPlayhead } from '@/editing/interaction/playhead'

/** Moves the line by translation. Out of view it waits at the edge that it lies beyond. */
export function positionPlayhead({
  scrollContainer,
  frame,
  maxFrame,
  frameToPixels,
  playheadElements,
}: {
  scrollContainer: HTMLElement | null
  frame: number
  maxFrame: number
  frameToPixels(frame: number): number
  playheadElements: readonly HTMLElement[]
}): void {
  if (!scrollContainer) return
  const { scrollLeft, clientWidth } = scrollContainer
  const reach = Math.max(0, clientWidth - 1)
  const x = Math.max(
    scrollLeft,
    Math.min(Math.round(frameToPixels(frame)), scrollLeft + reach, Math.round(frameToPixels(maxFrame))),
  )
  for (const element of playheadElements) element.style.transform = `translateX(${x}px)`
  reportPlayhead(scrollContainer, {
    frame,
    source: 'main',
    viewportProgress: reach > 0 ? (x - scrollLeft) / reach : 0,
  })
}
