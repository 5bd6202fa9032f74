/*
 * Keeps a line of the page at the active snap target of the selection store. It moves when the
 * target changes and when the view of the timeline does.
 */
import { SelectionStore, type SnapTarget } from '@/document/core/selection-store'
import { frameToPixels } from '../viewport/scale'
import { onTimelineView } from '../viewport/timeline-view'

const SHOWN_TYPES: ReadonlySet<string> = new Set(['item-start', 'item-end', 'playhead'])

/** Draws the line at the edge or the playhead to which a drag has snapped. The answer ends it. */
export function attachSnapGuide(line: HTMLElement): () => void {
  // Kept because a change of the view moves the line without a new target.
  let shown: SnapTarget | null = null
  const place = () => {
    line.style.display = shown ? 'block' : 'none'
    if (shown) line.style.transform = `translateX(${frameToPixels(shown.frame)}px)`
  }
  const show = (target: SnapTarget | null) => {
    shown = target && SHOWN_TYPES.has(target.type) ? target : null
    place()
  }
  show(SelectionStore.getState().activeSnapTarget)
  const unsubscribes = [
    SelectionStore.subscribe((state, previous) => {
      // The store holds the selection as well, so other changes are passed over.
      if (state.activeSnapTarget !== previous.activeSnapTarget) show(state.activeSnapTarget)
    }),
    onTimelineView(() => shown && place()),
  ]
  return () => {
    for (const unsubscribe of unsubscribes) unsubscribe()
  }
}
