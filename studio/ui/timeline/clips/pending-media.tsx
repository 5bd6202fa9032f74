/*
 * Draws a box for each running background task whose result belongs in the given place. Every
 * change of the task registry, the project or the open composition filters the tasks again, so a
 * box goes away once its task is no longer active. On a track the boxes are returned bare; for a
 * new track they get a lane of their own.
 */
import { useSyncExternalStore } from 'react'
import { useStore } from '@/base/use-store'
import { BackgroundTaskRegistry } from '@/creation/generation/background-tasks'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TrackKind } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { contentLayer } from '../viewport/timeline-view'
import './pending-media.css'

/** As tasks name the timeline that has no composition. */
const MAIN_TIMELINE = 'main'

/** Where media that are still being made will land, on a track or in the place of a new one. */
export function PendingMedia(place: { trackId: string } | { newTrack: TrackKind }) {
  const translate = useTranslate()
  // React compares snapshots by identity, so the list must stay the same array until a task
  // changes, or rendering would not come to rest.
  const tasks = useSyncExternalStore(BackgroundTaskRegistry.subscribe, BackgroundTaskRegistry.list)
  const projectId = useStore(MediaLibraryStore, (state) => state.currentProjectId)
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const openId = useStore(CompositionNavigationStore, (state) => state.activeCompositionId ?? MAIN_TIMELINE)
  // This return has to stay below the hooks, which must run in the same order on each render.
  if (fps <= 0) return null
  const boxes = tasks.map((task) => {
    const placement = BackgroundTaskRegistry.placementOf(task)
    // A task without a placement fails at the composition, as the open id is never undefined. For
    // a new track only audio or not audio counts, so every other kind lands in the video lane.
    const isHere =
      task.status === 'active' &&
      task.projectId === projectId &&
      placement?.compositionId === openId &&
      ('trackId' in place
        ? placement.trackId === place.trackId
        : placement.trackId === null && (placement.kind === 'audio') === (place.newTrack === 'audio'))
    if (!isHere) return null
    const { kind, label, fromFrame, durationInFrames } = placement
    return (
      <div
        key={task.key}
        className="quobrix-pending-media"
        role="status"
        data-kind={kind}
        title={translate('backgroundTasks.landsHere', { label })}
        style={{ '--clip-from': fromFrame, '--clip-frames': durationInFrames } as object}
      >
        {label} · {task.detail || translate('backgroundTasks.running')}
      </div>
    )
  })
  if ('trackId' in place) return boxes
  return (
    <div className="quobrix-pending-track" ref={contentLayer}>
      {boxes}
    </div>
  )
}
