/*
 * Tells the toolbar which groups to fold, from the measured width beside its centre, and whether
 * edits are locked.
 */
import { type RefObject, useLayoutEffect, useState } from 'react'
import { useStore } from '@/base/use-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { foldedGroups, type ToolbarGroup, toolbarSideWidth } from './toolbar-folding'

interface ToolbarState {
  folded: ReadonlySet<ToolbarGroup>
  /** While the timeline loads. */
  editsLocked: boolean
}

/** Follows the size of the strip and of its centre. */
export function useToolbarState(
  strip: RefObject<HTMLElement | null>,
  center: RefObject<HTMLElement | null>,
): ToolbarState {
  // At 0 every group is folded, so the strip starts out at its smallest.
  const [sideWidth, setSideWidth] = useState(0)
  const editsLocked = useStore(useTimelineStore, (state) => state.isTimelineLoading)
  // A layout effect measures before the browser paints, so the fully folded first render is not
  // seen.
  useLayoutEffect(() => {
    const { current: whole } = strip
    const { current: middle } = center
    // Without `ResizeObserver` the width stays 0 and the groups stay folded.
    if (!whole || !middle || typeof ResizeObserver === 'undefined') return
    // A strip of 1200 with a centre of 200 leaves 484 on either side, and nothing folds; a strip
    // of 300 leaves at most 134, where only 'tool' can stay.
    const measure = () => setSideWidth(toolbarSideWidth(whole.offsetWidth, middle.offsetWidth))
    const sizes = new ResizeObserver(measure)
    sizes.observe(whole)
    sizes.observe(middle)
    measure()
    return () => sizes.disconnect()
  }, [strip, center])
  return { folded: foldedGroups(sideWidth), editsLocked }
}
