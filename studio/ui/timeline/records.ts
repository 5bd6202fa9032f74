import type { TimelineItem, Transition } from '@/document/records'

/** What a track row knows of all its clips. */
export interface ClipRowState {
  /** The track or its group is locked. */
  trackLocked: boolean
  trackHidden: boolean
}

/**
 * One clip, drawn by `TimelineClipView` of `clips/clip-view.tsx` inside the row's content layer. It places
 * itself: `left: calc(from * var(--timeline-percent-per-frame))`, its width likewise, from top to bottom of
 * the layer. So neither a zoom nor another length of the timeline draws a clip again.
 */
export interface TimelineClipProps extends ClipRowState {
  item: TimelineItem
  fps: number
  trackName: string
  /** Too narrow for a label, at the scale of the last layout. */
  isCompactWidth: boolean
  /** Frames by which it is out of step with its linked companion, 0 in step; null when it stands alone. */
  linkedSyncOffset: number | null
  /** False while many clips come into view at once: the box alone will do. */
  isDetailEligible: boolean
  /** Stable; keeps a clip of a crowded row a component while the pointer is over it. */
  onHoverChange(itemId: string, isHovered: boolean): void
}

/**
 * The clips of a crowded row, painted by `ClipRowCanvas` of `clips/row-canvas.tsx`: a canvas over the visible
 * part of the content layer, which takes no pointer input. Running edits (`editModePreviewsOf`) show in it too.
 */
export interface ClipRowCanvasProps extends ClipRowState {
  /** Those in or near the view, without the ones that are components. */
  items: readonly TimelineItem[]
  transitions: readonly Transition[]
}
