import { isRecordingDiagnostics } from '@/media/frames/render-diagnostics'
import { recordSample } from '../frame/preview-samples'

interface FrameRequest {
  seq: number
  frame: number
  direction: number
  requestedAt: number
  dequeuedAt?: number
  renderStartedAt?: number
  renderFinishedAt?: number
}

/** How long the frames of a preview take from the wish to the screen, for tools that look into the page. */
export class FrameTimings {
  private latestSeq = 0
  private readonly open = new Map<number, FrameRequest>()

  request(frame: number, direction: number): void {
    if (!isRecordingDiagnostics()) return
    const request = { seq: ++this.latestSeq, frame, direction, requestedAt: performance.now() }
    // What was asked for before and not begun never will be.
    for (const [other, { dequeuedAt }] of this.open) if (dequeuedAt === undefined) this.open.delete(other)
    this.open.set(frame, request)
    recordSample('requests', request)
  }

  note(frame: number, moment: 'dequeuedAt' | 'renderStartedAt' | 'renderFinishedAt'): void {
    const request = this.open.get(frame)
    if (request) request[moment] = performance.now()
  }

  presented(frame: number): void {
    const request = this.open.get(frame)
    this.open.delete(frame)
    if (!request) return
    const { seq, direction, requestedAt, dequeuedAt, renderStartedAt, renderFinishedAt } = request
    if (renderStartedAt === undefined || renderFinishedAt === undefined) return
    recordSample('presented', {
      ...{ seq, direction, requestedFrame: request.frame, renderedFrame: frame },
      requestToDequeueMs: roundMs(dequeuedAt! - requestedAt),
      requestToRenderStartMs: roundMs(renderStartedAt - requestedAt),
      requestToPresentMs: roundMs(performance.now() - requestedAt),
      renderMs: roundMs(renderFinishedAt - renderStartedAt),
      supersededByRequests: this.latestSeq - seq,
    })
  }
}

function roundMs(ms: number): number {
  return Math.round(ms * 100) / 100
}
