import type { TemplateItem } from '@/document/core/new-items'
import type { TimelineItem } from '@/document/records'

/** What is dragged out of the library; it can be for clips, for the free timeline or for both. */
export interface LibraryDrag {
  /** The layer that it becomes where no clip takes it. */
  template?: TemplateItem
  clip?: {
    takes(item: TimelineItem): boolean
    drop(item: TimelineItem): void
  }
}

let dragged: LibraryDrag | null = null

/** A page cannot read the data of a drag before the drop: what starts in it is kept here. */
export function currentLibraryDrag(): LibraryDrag | null {
  return dragged
}

export function setLibraryDrag(drag: LibraryDrag | null): void {
  dragged = drag
}
