/*
 * Binds the keyboard commands of the timeline while a component is mounted, and releases them when
 * it goes. View, clip, tool, marker and in/out commands are first brought into one list of the
 * same shape, then bound in one pass.
 */
import { useEffect } from 'react'
import { bindHotkey, type HotkeyCommand } from '@/base/hotkeys'
import { useTimelineStore } from '@/document/core/timeline-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { inOutHotkeys, markerHotkeys, timelineToolHotkeys } from '@/editing/interaction/timeline-keys'
import { clipHotkeys } from './clip-hotkeys'
import { zoomTimeline, zoomToFit } from './viewport/timeline-view'

type ViewHotkeys = Partial<Record<HotkeyCommand, () => void>>

/**
 * In and out use the same factor, so one step each way leads back: 1 to 1.25 to 1.
 */
const ZOOM_STEP = 1.25

/**
 * Buttons and keys can share these; the level is read at each call, so steps add up.
 */
export const zoomHandlers = {
  handleZoomChange: (level: number) => zoomTimeline(level),
  handleZoomIn: () => zoomTimeline(TimelineZoomStore.getState().level * ZOOM_STEP),
  handleZoomOut: () => zoomTimeline(TimelineZoomStore.getState().level / ZOOM_STEP),
  handleZoomToFit: zoomToFit,
}

const viewHotkeys: ViewHotkeys = {
  ZOOM_IN_TIMELINE: zoomHandlers.handleZoomIn,
  ZOOM_OUT_TIMELINE: zoomHandlers.handleZoomOut,
  FIT_TIMELINE: zoomHandlers.handleZoomToFit,
}

/** The keys of the timeline, for as long as it is shown; another view of it zooms in its own way. */
export function useTimelineHotkeys(view: ViewHotkeys = viewHotkeys): void {
  // The effect runs again when the view object changes. Pass one that stays the same between
  // renders, or all keys are released and bound anew each time.
  useEffect(() => {
    // Snapping comes after the view's entries and wins over one of the same name.
    const handlers: { command: string; run(event: KeyboardEvent): unknown; enabled?: boolean }[] = [
      ...Object.entries({ ...view, TOGGLE_SNAP: toggleSnap }).map(([command, run]) => ({ command, run })),
      ...Object.entries(clipHotkeys).map(([command, run]) => ({
        command,
        // A key that is held edits once.
        run: (event: KeyboardEvent) => event.repeat || run(),
      })),
      ...Object.entries({ ...timelineToolHotkeys, ...markerHotkeys, ...inOutHotkeys }).map(
        ([command, { run, enabled }]) => ({ command, run, enabled }),
      ),
    ]
    // Commands without a flag of their own are enabled.
    const releases = handlers.map(({ command, run, enabled = true }) =>
      bindHotkey(command as HotkeyCommand, (event) => void run(event), { enabled }),
    )
    return () => {
      for (const release of releases) release()
    }
  }, [view])
}

function toggleSnap(): void {
  useTimelineStore.getState().toggleSnap()
}
