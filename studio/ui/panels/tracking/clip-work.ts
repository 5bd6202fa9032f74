/*
 * Runs a long search through one clip as a listed background task, and applies what it found only
 * if the clip still shows the same footage. workOnClip files an AbortController and a task under
 * one key, awaits find, compares the clip with its present state and then calls apply. The map of
 * controllers links this to the task kind registered at the end: cancelling goes through it, and a
 * key that is not in it is reported as cancelled.
 */
import { isAbortError } from '@/base/failures'
import { newId } from '@/base/ids'
import { notices } from '@/base/notices'
import { errorText, newReason, reasonOf, TextError } from '@/base/text-error'
import { BackgroundTaskRegistry, registerTaskKind } from '@/creation/generation/background-tasks'
import { ItemsStore } from '@/document/core/items-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import type { TimelineItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

interface ClipWork<Found> {
  title: string
  /** `onProgress` takes a share from 0 to 1. */
  find(clip: TimelineItem, options: { signal: AbortSignal; onProgress(share: number): void }): Promise<Found>
  /**
   * Called right after the check of the clip, without an await between them, so no edit can come
   * in between. A throw here ends the task as failed.
   */
  apply(found: Found): void
}

const TASK_KIND = 'footage'

/** By the key of the task. */
const running = new Map<string, AbortController>()

/** Looks through a clip's footage while the person goes on editing; the background tasks list it. */
export async function workOnClip<Found>(
  clipId: string,
  { title, find, apply }: ClipWork<Found>,
): Promise<void> {
  // This snapshot is what find searches and what showsTheSame compares with later.
  const clip = ItemsStore.getState().itemById.get(clipId)
  if (!clip) return
  const key = newId()
  const ending = new AbortController()
  running.set(key, ending)
  const projectId = MediaLibraryStore.getState().currentProjectId
  BackgroundTaskRegistry.register({ key, kind: TASK_KIND, title, projectId })
  // The progress text is cleared on ending; changes comes last and so wins over both defaults.
  const end = (changes: Parameters<typeof BackgroundTaskRegistry.update>[1]) =>
    BackgroundTaskRegistry.update(key, { finishedAt: Date.now(), detail: undefined, ...changes })
  try {
    const found = await find(clip, {
      signal: ending.signal,
      // A share of 0.426 is listed as 43%.
      onProgress: (share) => BackgroundTaskRegistry.update(key, { detail: `${Math.round(100 * share)}%` }),
    })
    if (!showsTheSame(clip)) {
      throw new TextError(newReason('errors.clipChanged'))
    }
    apply(found)
    end({ status: 'completed', delivered: true })
  } catch (error) {
    // A cancelled search ends without a notice.
    if (isAbortError(error)) end({ status: 'cancelled' })
    else {
      const reason = reasonOf(error, 'errors.unforeseen')
      end({ status: 'failed', error: reason })
      notices.error(errorText(reason))
    }
  } finally {
    running.delete(key)
  }
}

/** Frames and places that were found count from what the clip showed then. */
function showsTheSame(clip: TimelineItem): boolean {
  // The position is not among the compared fields, so a clip that was only moved still passes. The
  // comparison is by identity: a stabilization object that was replaced counts as a change, even
  // with equal values.
  const now = ItemsStore.getState().itemById.get(clip.id)
  if (!now || isTrackLocked(now.trackId)) return false
  const fields = [
    'durationInFrames',
    'sourceStart',
    'speed',
    'isReversed',
    'mediaId',
    'stabilization',
  ] as const
  return fields.every((field) => now[field] === clip[field])
}

registerTaskKind(TASK_KIND, {
  // What an earlier visit of the page began ended with it.
  check: async ({ key }) => (running.has(key) ? 'running' : { status: 'cancelled' }),
  cancel: async ({ key }) => running.get(key)?.abort(new DOMException('Cancelled.', 'AbortError')),
})
