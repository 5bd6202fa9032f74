/*
 * Answers a call to verify the open project's video. It takes one snapshot, derives the view from
 * it and runs the checks while the snapshot's media are held, handing them functions that fetch
 * pictures, sources, sound and graphics. The report then becomes a summary and data for the
 * caller.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { deliveryLoudness } from '@/audio/loudness/targets'
import type { EditGuard } from '@/base/abort-guard'
import { CurrentProjectStore } from '@/document/core/project-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { readGraphicSceneRevision } from '@/storage/workspace/scene-revisions'
import { snapshotPictures, viewOfSnapshot, withSnapshotMedia } from '../perception/snapshot-pictures'
import { checkDrawable, visualReadSnapshot } from '../perception/visual-snapshot'
import type { ToolResult } from '../records'
import { answerChecks, verifyVideo } from './checks'
import { reviewOpenMix } from './measure-mix'
import { readReviewSources, storedKnowledge } from './review-sources'

export async function verifyOpenVideo(
  call: ToolCall<'verify_video'>,
  context: EditGuard,
): Promise<ToolResult> {
  const { brief = {}, safeArea, waivers } = call.args
  // Drawability, pictures, markers and the view all come from this one snapshot, so they describe
  // the same state of the project.
  const snapshot = visualReadSnapshot([])
  const target = deliveryLoudness(
    CurrentProjectStore.getState().currentProject?.metadata.loudness,
    brief.kind,
  )
  const view = viewOfSnapshot(snapshot)
  // Inside, the guard passed to the callback takes the place of the outer context, and its signal
  // reaches the slow reads.
  const report = await withSnapshotMedia(call, snapshot, context, async (guard) => {
    const { frame: renderFrame, frames: renderFrames } = snapshotPictures(guard)
    const checks = {
      brief,
      waivers,
      checkDrawable: () => checkDrawable(snapshot),
      renderFrame,
      renderFrames,
      markers: snapshot.markers,
      ...(safeArea && { safeArea }),
      readSources: () =>
        readReviewSources(view, storedKnowledge(call.scope.projectId, guard.signal), guard.signal),
      reviewMix: () => reviewOpenMix(target, guard.signal),
      loadGraphic: async ({ scene }) => {
        const { source, assets } = await readGraphicSceneRevision(call.scope.projectId, scene, guard)
        // Read when a graphic is loaded, so it reflects the library at that moment, not the
        // snapshot.
        const mediaIds = new Set(MediaLibraryStore.getState().mediaItems.map(({ id }) => id))
        return { source, files: assets.map(({ name }) => name), mediaIds }
      },
    } satisfies Parameters<typeof verifyVideo>[1]
    const verified = await verifyVideo(view, checks, guard.signal)
    // Checked once more after the long wait, before the report is handed out.
    guard.assertCurrent()
    return verified
  })
  return { summary: report.summary, data: answerChecks(report) }
}
