/*
 * Renders small frames of a timeline view and hands out their pixels. withSnapshotMedia holds the
 * media open around a reading and passes on a guard made from the caller's and the media;
 * snapshotPictures takes such a guard and opens a renderer for each request. viewOfSnapshot turns
 * a snapshot into the kind of view that those requests take.
 */
import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { EditGuard } from '@/base/abort-guard'
import { context2D } from '@/base/canvas-pool'
import type { ReviewTimeline } from '../records'
import type { Picture, RenderFrame, RenderFrames } from './backdrops'
import { timelineForReview } from './open-view'
import { guardOf } from './timeline-captures'
import {
  openSnapshotMedia,
  openSnapshotRenderer,
  type VisualReadSnapshot,
  visualReadSnapshot,
} from './visual-snapshot'

/** Holds what the snapshot shows while it is read. */
export async function withSnapshotMedia<Result>(
  { scope }: Pick<CapabilityCall, 'scope'>,
  snapshot: VisualReadSnapshot,
  context: EditGuard,
  read: (guard: EditGuard) => Promise<Result>,
): Promise<Result> {
  const media = openSnapshotMedia(scope, snapshot, context.signal)
  try {
    // The await matters: without it the finally block would dispose of the media while the reading
    // still runs.
    return await read(guardOf(context, media))
  } finally {
    media.dispose()
  }
}

/** Small pictures of the open timeline, or of what is left of it. */
export function snapshotPictures(guard: EditGuard): { frame: RenderFrame; frames: RenderFrames } {
  const frames: RenderFrames = async (wanted, longEdge, view, visit) => {
    guard.assertCurrent()
    const renderer = await openSnapshotRenderer(
      visualReadSnapshot(wanted, () => view),
      longEdge,
      guard,
    )
    try {
      for (const frame of wanted) {
        const canvas = await renderer.frame(frame)
        const context = context2D(canvas)
        // The pixels are copied out before the next frame is asked for, so a visitor may keep
        // them.
        visit(frame, context.getImageData(0, 0, canvas.width, canvas.height))
      }
    } finally {
      renderer.dispose()
    }
  }
  return {
    frames,
    async frame(frame, longEdge, view) {
      let drawn: Picture | undefined
      await frames([frame], longEdge, view, (_, picture) => {
        drawn = picture
      })
      // The one wanted frame is visited exactly once unless frames throws, so the picture is set
      // here.
      return drawn!
    },
  }
}

export function viewOfSnapshot(snapshot: VisualReadSnapshot): ReviewTimeline {
  return timelineForReview(snapshot, snapshot.nested)
}
