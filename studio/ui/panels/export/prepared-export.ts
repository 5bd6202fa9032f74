/*
 * Turns an export request into one of three states: checking, refused with a reason, or ready with
 * its job and preflight. The hook waits for the request to settle, runs prepareExport and stores
 * the result under the key of its request. The job is built first, because the preflight reads its
 * snapshot and length.
 */
import { useEffect, useState } from 'react'
import { errorText } from '@/base/text-error'
import { playedTimelines } from '@/media/export/played-timelines'
import type { ExportPreflightResult } from '@/media/export/preflight'
import { assessExportPreflight } from '@/media/export/preflight'
import { buildRenderJob } from '@/media/export/render-queue'
import type { RenderableJob } from '@/media/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'

export type JobRequest = Parameters<typeof buildRenderJob>[0]

export type PreparedExport =
  | { status: 'checking' }
  | { status: 'refused'; reason: string }
  | { status: 'ready'; job: RenderableJob; preflight: ExportPreflightResult }

const SETTLES_AFTER_MS = 120

/** What would become of the request: checked again as the person changes it. */
export function usePreparedExport(request: JobRequest): PreparedExport {
  // Compares requests by content, so a caller may pass a new object on each render without
  // restarting the check.
  const key = JSON.stringify(request)
  const [checked, setChecked] = useState<{ key: string; result: PreparedExport } | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells the whole request.
  useEffect(() => {
    // Clearing the timer stops only a check that has not begun; the result of one already running
    // is dropped by this flag.
    let isOutdated = false
    const timer = setTimeout(async () => {
      const result = await prepareExport(request)
      if (!isOutdated) setChecked({ key, result })
    }, SETTLES_AFTER_MS)
    return () => {
      isOutdated = true
      clearTimeout(timer)
    }
  }, [key])
  // Hides the old result in the very render that brings a new request, before the effect has run.
  return checked?.key === key ? checked.result : { status: 'checking' }
}

async function prepareExport(request: JobRequest): Promise<PreparedExport> {
  try {
    const job = await buildRenderJob(request)
    // Broken media outside the played timelines is kept from the preflight.
    const used = new Set(
      playedTimelines(job.snapshot).flatMap(({ items }) => items.map(({ mediaId }) => mediaId)),
    )
    const preflight = await assessExportPreflight({
      settings: request.settings,
      fps: job.snapshot.fps,
      composition: job.snapshot,
      durationFrames: job.durationFrames,
      brokenMediaIds: MediaLibraryStore.getState().brokenMediaIds.filter((id) => used.has(id)),
    })
    return { status: 'ready', job, preflight }
  } catch (error) {
    return { status: 'refused', reason: errorText(error as Error) }
  }
}
