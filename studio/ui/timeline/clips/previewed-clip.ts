/*
 * Works out how a clip would look if the running edit ended now, without touching the stored clip.
 * Position and length come from the shared edit previews; the kind of edit then decides whether
 * the source is slipped, sped up or trimmed to fit them. Components use the hook, which redraws on
 * changes, while code that draws many clips reads the stores once per call.
 */
import { useMemo } from 'react'
import { useStore } from '@/base/use-store'
import { patchItem } from '@/document/core/item-patch'
import { trimItemEnd, trimItemStart } from '@/document/core/source-window'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { slipSource, withRoomBefore } from '@/editing/clips/edit-limits'
import {
  applyEditModePreview,
  EditModePreviewStore,
  type EditModePreviews,
  editModePreviewsOf,
} from '@/editing/interaction/edit-previews'
import { EditSessionStore, type RunningEdit } from './edit-session'

/** The clip as an edit of it, if one runs, would leave it, with the source that it would show; else the clip itself. */
export function usePreviewedClip(item: TimelineItem, edit: RunningEdit | null, fps: number): TimelineItem {
  const previews = useStore(EditModePreviewStore, () => editModePreviewsOf(item.id))
  return useMemo(() => previewClip(item, previews, edit, fps), [item, previews, edit, fps])
}

/** The same for who draws many clips at once. */
export function previewedClip(item: TimelineItem): TimelineItem {
  const { edit } = EditSessionStore.getState()
  const { slide, rolling, ripple, trackPush, linkedEdits } = EditModePreviewStore.getState()
  // With no edit running anywhere, the same object comes back at once, which keeps drawing many
  // clips cheap.
  if (!(edit || slide || rolling || ripple || trackPush || linkedEdits)) return item
  // An edit of other clips can still shift this one through the previews, but its mode must not be
  // applied here.
  const own = edit?.targetIds.has(item.id) ? edit : null
  return previewClip(item, editModePreviewsOf(item.id), own, useTimelineStore.getState().fps)
}

/** Only where it would lie. */
export function previewedPlace({ id, from, durationInFrames }: TimelineItem) {
  return applyEditModePreview(id, from, durationInFrames, editModePreviewsOf(id))
}

function previewClip(
  item: TimelineItem,
  previews: EditModePreviews,
  edit: RunningEdit | null,
  fps: number,
): TimelineItem {
  // Slipping changes only the source shown, so it comes before the comparison of places, which
  // would find no difference.
  if (edit?.mode === 'slip') return slipSource(item, edit.frames)
  const { from, durationInFrames } = applyEditModePreview(item.id, item.from, item.durationInFrames, previews)
  const cues = previews.linkedEdit?.cues
  if (cues) return patchItem(item, { from, durationInFrames, cues })
  const moved = from - item.from
  const grown = durationInFrames - item.durationInFrames
  if (moved === 0 && grown === 0) return item
  if (grown === 0) return patchItem(item, { from })
  if (edit?.mode === 'stretch') {
    // The same source has to fill the new length: 100 frames at speed 1 squeezed into 50 give
    // speed 2.
    const speed = ((item.speed ?? 1) * item.durationInFrames) / durationInFrames
    return patchItem(item, { from, durationInFrames, speed })
  }
  if (edit?.mode === 'ripple' && edit.handle === 'start') {
    // Shortened by 10, the clip loses 10 frames of source at its start, yet it lies where the
    // preview puts it, so the place is set after the trim.
    return patchItem(trimItemStart(withRoomBefore(item, -grown), -grown, fps), { from })
  }
  // An unmoved start means that the end was dragged. A clip at 100–200 previewed at 120–200 has
  // moved by 20 and loses 20 frames at its start.
  return moved === 0 ? trimItemEnd(item, grown, fps) : trimItemStart(item, moved, fps)
}
