/*
 * Library items dragged over a clip are accepted, marked and dropped here. Hovering and dropping
 * use the same test, so a clip on a locked track, or one the dragged thing does not take, neither
 * lights up nor receives it. At most one element carries the mark at a time.
 */
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { currentLibraryDrag } from '@/editing/interaction/library-drag'
import { reactToDrops } from './drop-area'

const TARGET_MARK = 'data-drop-target'

/** The clip under the pointer that takes what is dragged out of the library. */
export function clipTakingDrop({ target }: DragEvent): TimelineItem | undefined {
  const id = target instanceof Element && target.closest<HTMLElement>('[data-item-id]')?.dataset.itemId
  const item = id ? ItemsStore.getState().itemById.get(id) : undefined
  return item && !isTrackLocked(item.trackId) && currentLibraryDrag()?.clip?.takes(item) ? item : undefined
}

/** Effects, animations and designs land on the clip under them. */
export function attachClipDrop(area: HTMLElement): () => void {
  let marked: Element | null = null
  const mark = (next: Element | null) => {
    if (next === marked) return
    marked?.removeAttribute(TARGET_MARK)
    next?.setAttribute(TARGET_MARK, '')
    marked = next
  }
  const reset = () => mark(null)
  const over = (event: DragEvent) => {
    const item = clipTakingDrop(event)
    if (!item) return reset()
    // The browser permits a drop only where the drag event's default was prevented.
    event.preventDefault()
    event.dataTransfer!.dropEffect = 'copy'
    mark((event.target as Element).closest('[data-item-id]'))
  }
  const drop = (event: DragEvent) => {
    const item = clipTakingDrop(event)
    // The mark goes first, so it also vanishes when the drop is not taken.
    reset()
    if (!item) return
    event.preventDefault()
    currentLibraryDrag()?.clip?.drop(item)
    SelectionStore.getState().selectItems([item.id])
  }

  return reactToDrops(area, { over, drop, reset })
}
