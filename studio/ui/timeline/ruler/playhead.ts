/** Half of the head that the line has in the ruler. */
const HEAD_REACH_PX = 6

/** Moves the line by translation. Out of view it waits at the edge that it lies beyond. */
export function positionPlayhead({
  scrollContainer,
  frame,
  maxFrame,
  frameToPixels,
  playheadElements,
}: {
  scrollContainer: Pick<HTMLElement, 'scrollLeft' | 'clientWidth'> | null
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
  // At the edges the head leans inwards, so that it is never cut.
  const lean =
    Math.max(0, HEAD_REACH_PX - (x - scrollLeft)) - Math.max(0, HEAD_REACH_PX - (scrollLeft + reach - x))
  for (const { style } of playheadElements) {
    style.transform = `translateX(${x}px)`
    // An element with a variable of its own has all style rules matched anew at each move.
    style.setProperty('--playhead-lean', lean === 0 ? '' : `${lean}px`)
  }
}
