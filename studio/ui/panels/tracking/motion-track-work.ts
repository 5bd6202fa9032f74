/*
 * Tracks motion through one clip as a background task and stores the track on the clip.
 * trackOnClip reads the clip, the playhead and the label first, lists the task, awaits the
 * tracking and then looks the clip up again before it writes. A controller per task is kept in a
 * shared map, through which the task kind registered at the end answers whether a task still runs
 * and cancels it.
 */
import { storeMotionTrack } from '@/animation/follow/track-follow'
import { isAbortError } from '@/base/failures'
import type { Point, Rect } from '@/base/geometry'
import { newId } from '@/base/ids'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { BackgroundTaskRegistry, registerTaskKind } from '@/creation/generation/background-tasks'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { MotionTrack } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

const TASK_KIND = 'motion-track'

/** By the key of the task. */
const running = new Map<string, AbortController>()

/** Tracks what was drawn on the picture at the playhead, or the clip's cut-out, through the whole clip. */
export async function trackOnClip(
  clipId: string,
  kind: MotionTrack['kind'],
  /** From the middle of the canvas. */
  region?: Point | Rect,
): Promise<void> {
  // The tracking works on the clip as it is here, so the label, the frame range and the region all
  // come from the same state.
  const clip = ItemsStore.getState().itemById.get(clipId)
  if (!clip) return
  const { fps } = useTimelineStore.getState()
  const lastFrame = clip.from + clip.durationInFrames - 1
  // Kept within the clip: if it starts at frame 30 and lasts 60 frames, its last frame is 89, and
  // a playhead at 120 is taken as 89.
  const regionFrame = Math.min(lastFrame, Math.max(clip.from, PlaybackStore.getState().currentFrame))
  const label = newTrackLabel(kind, clip.motionTracks)
  const key = newId()
  const ending = new AbortController()
  // Filed before the task is registered, so that a task in the list can be found by check and
  // cancel from the start.
  running.set(key, ending)
  const title = translate('tracking.task', { defaultValue: 'Tracking {{name}}', name: label })
  const projectId = MediaLibraryStore.getState().currentProjectId
  BackgroundTaskRegistry.register({ key, kind: TASK_KIND, title, projectId })
  try {
    // Imported on demand; a failed import lands in the catch below and ends the task as failed.
    const { regionToTrackTarget, trackMotion } = await import('@/local-ai/vision/tracks')
    const track = await trackMotion({
      ...{ clip, kind, fps, label, signal: ending.signal },
      ...(region && { region: regionToTrackTarget(clip, kind, region, regionFrame), regionFrame }),
      // Overwrites the detail of the task each time; a share of 0.5 shows as 50%.
      onProgress: (share) => BackgroundTaskRegistry.update(key, { detail: `${Math.round(100 * share)}%` }),
    })
    // The store is asked again because the clip may have been removed, or its track locked, during
    // the await. In both cases the found track is dropped.
    const now = ItemsStore.getState().itemById.get(clipId)
    if (!now || isTrackLocked(now.trackId))
      throw new Error(
        translate('tracking.clipGone', {
          defaultValue: 'The clip was removed or locked while it was tracked.',
        }),
      )
    // Stored before the task is completed, so a throw while storing still ends the task as failed.
    storeMotionTrack(clipId, track)
    endTask(key, { status: 'completed', delivered: true })
    notices.success(translate('tracking.done', { defaultValue: '{{name}} is tracked', name: label }), {
      description: translate('tracking.doneHint', {
        defaultValue: 'Open the menu of a title or another layer to let it follow.',
      }),
    })
  } catch (error) {
    // Cancelling is the person's own wish and gets no error notice.
    if (isAbortError(error)) {
      endTask(key, { status: 'cancelled' })
      return
    }
    const { message } = error as Error
    endTask(key, { status: 'failed', error: message })
    notices.error(message)
  } finally {
    // From here on check reports the key as cancelled, and cancel finds no controller and does
    // nothing.
    running.delete(key)
  }
}

/** Tracks of one kind are numbered from the second on. */
function newTrackLabel(kind: MotionTrack['kind'], tracks: readonly MotionTrack[] = []): string {
  const name = translate(`tracking.kinds.${kind}`)
  // Only tracks of the same kind count: one earlier track of this kind gives the new one the
  // number 2, whatever other kinds the clip has.
  const count = tracks.filter((track) => track.kind === kind).length
  return count > 0 ? `${name} ${count + 1}` : name
}

/**
 * Sets the end time and clears the progress text for every outcome; changes is spread last and can
 * override both.
 */
function endTask(key: string, changes: Parameters<typeof BackgroundTaskRegistry.update>[1]): void {
  BackgroundTaskRegistry.update(key, { finishedAt: Date.now(), detail: undefined, ...changes })
}

registerTaskKind(TASK_KIND, {
  // What an earlier visit of the page began ended with it.
  check: async ({ key }) => (running.has(key) ? 'running' : { status: 'cancelled' }),
  // The AbortError given as the reason is what lets trackOnClip tell a cancelled task from a
  // failed one, when the tracking rejects with it.
  cancel: async ({ key }) => running.get(key)?.abort(new DOMException('Cancelled.', 'AbortError')),
})
