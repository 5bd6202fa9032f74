/*
 * Tells whether the open timeline could be exported, without rendering it. A snapshot between the
 * in and out points is assessed with fixed settings, and the findings are put into words for the
 * receipt.
 */
import { translate } from '@/base/translate'
import { MarkersStore } from '@/document/core/markers-store'
import { assessExportPreflight, type ExportCheck } from '@/media/export/preflight'
import { snapshotOpenTimeline } from '@/media/export/render-queue'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { ToolResult } from '../records'

export async function exportReadiness(): Promise<ToolResult> {
  const { inPoint, outPoint } = MarkersStore.getState()
  const composition = snapshotOpenTimeline({}, inPoint, outPoint)
  const { fps, width, height, durationInFrames } = composition
  // The settings are those of one typical film, an h264 mp4 with burnt-in captions at the
  // timeline's own size and rate. The verdict holds for these, not for each format that an export
  // may ask for.
  const { canExport, predictedRenderPath, estimatedDurationSeconds, checks } = await assessExportPreflight({
    settings: {
      mode: 'video',
      codec: 'h264',
      quality: 'high',
      videoContainer: 'mp4',
      subtitleMode: 'burn',
      smartCopy: false,
      resolution: { width, height },
      frameRate: fps,
    },
    fps,
    composition,
    durationFrames: durationInFrames,
    brokenMediaIds: MediaLibraryStore.getState().brokenMediaIds,
  })
  // A blocked export is a result and not a refusal, so the checks that explain it reach the
  // caller.
  return {
    summary: canExport
      ? 'The local export preflight passed. Use Export to choose settings and render.'
      : 'The export preflight found a blocking issue.',
    data: {
      canExport,
      predictedRenderPath,
      durationSeconds: estimatedDurationSeconds,
      checks: checks.map(wordCheck),
      limitations: [
        'No output was rendered.',
        'Source-file decoding and nested-composition media require validation during export.',
      ],
    },
  }
}

/**
 * Checks carry translation keys, which mean nothing to a reader. A check without a fix gets no
 * such field at all.
 */
function wordCheck({ id, severity, ...texts }: ExportCheck) {
  const { titleKey, titleParams, detailKey, detailParams, fixKey, fixParams } = texts
  return {
    id,
    severity,
    title: translate(titleKey, titleParams),
    detail: translate(detailKey, detailParams),
    ...(fixKey && { fix: translate(fixKey, fixParams) }),
  }
}
