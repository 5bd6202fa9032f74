import {
  clearActivePreviewTarget,
  hasDecodedFrame,
  hasExactDecodedFrame,
  publishActivePreviewSources,
  setActivePreviewTarget,
} from '@/media/frames/predecoded-frames'
import { requestPreviewDecode, requestPreviewSeek } from '@/media/frames/preview-decodes'
import { requestFilmstripFallback } from './filmstrip-fallback'
import { scrubLookaheadTimes } from './scrub-lookahead'
import type { ShownSource } from './shown-videos'

interface FrameRequest {
  frame: number
  sources: readonly ShownSource[]
  fps: number
  /** Where the playhead is heading: −1, 0 or 1. */
  direction: number
  colorSpace: PredefinedColorSpace
  /** Called when the frame can be drawn; after a stand-in again, when its own pictures have come. */
  show(isStandIn: boolean): void
}

/** Decodes what a frame needs that stands or is scrubbed over. Each request outdates the one before. */
export class FrameDecodes {
  private version = 0
  private previousTimes = new Map<string, number>()
  private requestedAt: number | null = null
  /** The newest request still waits for its pictures. */
  isWaiting = false

  async request(request: FrameRequest): Promise<void> {
    const { frame, sources, show } = request
    const version = ++this.version
    const isExact = hasFrames(sources, hasExactDecodedFrame)
    publishActivePreviewSources(sources)
    clearActivePreviewTarget()
    // Layers inside compound clips are drawn at frames of their own, which a target would take for outdated.
    const takesStandIns = !isExact && !sources.some(({ isNested }) => isNested)
    if (takesStandIns) setActivePreviewTarget(frame, sources)
    let isShown = isExact
    this.isWaiting = !isExact
    if (isExact) show(false)
    const showStandIns = () => {
      if (version !== this.version || isShown || !takesStandIns) return
      isShown = hasFrames(sources, hasDecodedFrame)
      if (isShown) show(true)
    }

    showStandIns()
    await Promise.all(this.decode(request, showStandIns))
    if (isExact || version !== this.version) return
    this.isWaiting = false
    // What could not be decoded here, the layer's own decoder draws.
    clearActivePreviewTarget()
    show(false)
  }

  cancel(): void {
    this.version++
    this.isWaiting = false
    clearActivePreviewTarget()
  }

  /** The top-most source is decoded ahead too, where the scrub is heading. */
  private decode(
    { sources, fps, direction, colorSpace: workingColorSpace }: FrameRequest,
    onStandIn: () => void,
  ): Promise<unknown>[] {
    const now = performance.now()
    const elapsedMs = now - (this.requestedAt ?? Number.NEGATIVE_INFINITY)
    const previousTimes = this.previousTimes
    this.requestedAt = now
    this.previousTimes = new Map(sources.map(({ src, times }) => [src, times[0]!]))
    return sources.flatMap((source, at) => {
      const { src, times } = source
      const [timestamp, ...others] = times as [number, ...number[]]
      void requestFilmstripFallback(source, timestamp).then((isThere) => isThere && onStandIn())
      const decodeOne = (time: number) => requestPreviewDecode(src, time, { workingColorSpace })
      if (at > 0) return times.map(decodeOne)
      const lookaheadTimestamps = scrubLookaheadTimes({
        sourceTime: timestamp,
        previousSourceTime: previousTimes.get(src) ?? null,
        elapsedMs,
        sourceFps: fps,
        fallbackDirection: direction,
      })
      return [
        requestPreviewSeek({ src, timestamp, lookaheadTimestamps, workingColorSpace }),
        ...others.map(decodeOne),
      ]
    })
  }
}

function hasFrames(
  sources: readonly ShownSource[],
  hasFrame: (src: string, seconds: number) => boolean,
): boolean {
  return sources.every(({ src, times }) => times.every((seconds) => hasFrame(src, seconds)))
}
