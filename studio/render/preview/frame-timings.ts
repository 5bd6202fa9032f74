import { toHundredths } from '@/base/rounding'
import { isRecordingDiagnostics } from '@/media/frames/render-diagnostics'
import { recordSample } from '../frame/preview-samples'

interface FrameRequest {
  seq: number
  workspace: string | null
  frame: number
  direction: number
  requestedAt: number
  dequeuedAt?: number
  renderStartedAt?: number
  renderFinishedAt?: number
}

interface FallbackSample {
  seq: number
  workspace: string | null
  frame: number
  firstVisibleMs: number
  /** Null until the frame's own pictures have come. */
  exactReplacementMs: number | null
}

/** How long the frames of a preview take from the wish to the screen, for tools that look into the page. */
export class FrameTimings {
  private latestSeq = 0
  private readonly open = new Map<number, FrameRequest>()
  /** Frames on screen with a stand-in, and since when. */
  private readonly standIns = new Map<number, { sample: FallbackSample; shownAt: number }>()

  request(frame: number, direction: number): void {
    if (!isRecordingDiagnostics()) return
    const requestedAt = performance.now()
    const request = { seq: ++this.latestSeq, workspace: openWorkspace(), frame, direction, requestedAt }
    // What was asked for before and not begun never will be.
    for (const [other, { dequeuedAt }] of this.open) if (dequeuedAt === undefined) this.open.delete(other)
    this.open.set(frame, request)
    recordSample('requests', request)
  }

  note(frame: number, moment: 'dequeuedAt' | 'renderStartedAt' | 'renderFinishedAt'): void {
    const request = this.open.get(frame)
    if (request) request[moment] = performance.now()
  }

  presented(frame: number, hasStandIns: boolean): void {
    const request = this.open.get(frame)
    this.open.delete(frame)
    this.followStandIn(frame, request, hasStandIns)
    if (!request) return
    const { seq, workspace, direction, requestedAt } = request
    const { dequeuedAt, renderStartedAt, renderFinishedAt } = request
    if (dequeuedAt === undefined || renderStartedAt === undefined || renderFinishedAt === undefined) return
    recordSample('presented', {
      seq,
      workspace,
      direction,
      requestedFrame: request.frame,
      renderedFrame: frame,
      requestToDequeueMs: toHundredths(dequeuedAt - requestedAt),
      requestToRenderStartMs: toHundredths(renderStartedAt - requestedAt),
      requestToPresentMs: toHundredths(performance.now() - requestedAt),
      renderMs: toHundredths(renderFinishedAt - renderStartedAt),
      supersededByRequests: this.latestSeq - seq,
    })
  }

  private followStandIn(frame: number, request: FrameRequest | undefined, hasStandIns: boolean): void {
    const known = this.standIns.get(frame)
    const shownAt = performance.now()
    if (!hasStandIns) {
      this.standIns.delete(frame)
      if (known) known.sample.exactReplacementMs = toHundredths(shownAt - known.shownAt)
    } else if (request && !known) {
      const { seq, workspace, requestedAt } = request
      const firstVisibleMs = toHundredths(shownAt - requestedAt)
      const sample = { seq, workspace, frame, firstVisibleMs, exactReplacementMs: null }
      this.standIns.set(frame, { sample, shownAt })
      recordSample('fallbacks', sample)
    }
  }
}

/** The editor around the preview tells it in the page; null where there is none. */
function openWorkspace(): string | null {
  const editor = document.querySelector<HTMLElement>('[data-editor-workspace]')
  return editor?.dataset.editorWorkspace ?? null
}
