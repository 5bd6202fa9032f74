import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { EditGuard } from '@/base/abort-guard'
import { fact } from '../core/facts'
import type { Approval, HandlerContext, ToolResult } from '../records'
import { drawGrid, fitGrid, frameLabel } from './contact-sheet'
import {
  type CaptureCell,
  copyCanvas,
  type SharedKind,
  shareCapture,
  sharingConsent,
  stillCaptureData,
} from './shared-capture'
import {
  checkRenderable,
  openSnapshotMedia,
  openSnapshotRenderer,
  type SnapshotRenderer,
  type VisualReadSnapshot,
  visualReadSnapshot,
} from './visual-snapshot'

export type TimelineCaptureContext = Pick<
  HandlerContext,
  'approve' | 'assertCurrent' | 'onProgress' | 'signal'
>

export interface TimelineCapture {
  frames: readonly number[]
  /** px, of the picture or of each cell. */
  longEdge: number
  layout?: 'filmstrip'
}

interface SnapshotRequest {
  /** px; the canvas's own size when absent. */
  longEdge?: number
  kind: SharedKind
  /** What the person is told of each frame. */
  lines: Approval['details']
}

/** Frames of the open timeline as an export draws them; the preview stays where it is. */
export function captureTimelineFrames(
  call: CapabilityCall,
  { frames, longEdge, layout }: TimelineCapture,
  context: TimelineCaptureContext,
): Promise<ToolResult> {
  const snapshot = visualReadSnapshot(frames)
  const { fps, width, height } = snapshot
  const lines = frames.map((frame) => {
    const seconds = (frame / fps).toFixed(2)
    return fact('frame', `Timeline frame ${frame} (${seconds} s)`, { frame, seconds: Number(seconds) })
  })
  const request: SnapshotRequest = { longEdge, kind: 'timeline', lines }
  return captureSnapshot(call, snapshot, request, context, async (renderer, guard) => {
    const cells: CaptureCell[] = []
    for (const [index, frame] of frames.entries()) {
      const canvas = copyCanvas(await renderer.frame(frame))
      const metadata = { frame, atSeconds: frame / fps }
      cells.push({ canvas, label: frameLabel(index, frame, fps), metadata })
    }
    const data = stillCaptureData(layout ?? 'timeline', snapshot, renderer.warnings)
    const grid = layout && fitGrid(cells.length, width / height, longEdge)
    return shareCapture(cells, data, guard, grid && ((sheet) => drawGrid(sheet, grid)))
  })
}

/** Asks before it draws; the renderer and the media are let go however it ends. */
export async function captureSnapshot(
  call: CapabilityCall,
  snapshot: VisualReadSnapshot,
  { longEdge, kind, lines }: SnapshotRequest,
  context: TimelineCaptureContext,
  share: (renderer: SnapshotRenderer, guard: EditGuard) => Promise<ToolResult>,
): Promise<ToolResult> {
  const media = openSnapshotMedia(call.scope, snapshot, context.signal)
  const guard = guardOf(context, media)
  let renderer: SnapshotRenderer | undefined
  try {
    await checkRenderable(snapshot, media.assets)
    guard.assertCurrent()
    await askToShare(sharingConsent(kind, lines), context, guard)
    context.onProgress('Rendering the requested frames without seeking the preview')
    renderer = await openSnapshotRenderer(snapshot, longEdge, guard)
    guard.assertCurrent()
    return await share(renderer, guard)
  } catch (error) {
    // A stale project is the better reason than the failure that it caused.
    guard.assertCurrent()
    throw error
  } finally {
    renderer?.dispose()
    media.dispose()
  }
}

/** The call's own checks, then those of the media that it reads. */
export function guardOf(context: EditGuard, media: EditGuard): EditGuard {
  return {
    signal: media.signal,
    assertCurrent() {
      context.assertCurrent()
      media.assertCurrent()
    },
  }
}

export async function askToShare(
  consent: Approval,
  context: TimelineCaptureContext,
  guard: EditGuard,
): Promise<void> {
  guard.assertCurrent()
  await context.approve(consent)
  guard.assertCurrent()
}
