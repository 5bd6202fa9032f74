import {
  clearActivePreviewTarget,
  hasDecodedFrame,
  hasExactDecodedFrame,
  publishActivePreviewSources,
  setActivePreviewTarget,
} from '@/media/frames/predecoded-frames'
import {
  disposeDecoderPrewarm,
  requestPreviewDecode,
  requestPreviewSeek,
} from '@/media/frames/preview-decodes'
import { settledWithin } from '@/media/frames/video-readiness'
import { previewCounters } from '../frame/preview-counters'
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
  /** So long the picture on screen is better than a stand-in. */
  standInsAfterMs: number
  /** Called when the frame can be drawn; after a stand-in again, when its own pictures have come. */
  show(): void
}

/** A decoder that is silent for longer hangs. It doubles each time, as a slow machine may need longer. */
const PATIENCE_MS = 15_000
const TRIES = 2

/** After a longer way the playhead has jumped: the frames beside the wanted one would only hold it up. */
const LONGEST_STEP_FRAMES = 8

/** Then a draw waits for a decoder of its own, and another frame goes before it. */
const OVERTAKE_AFTER_MS = 300

/** Decodes what a frame needs that stands or is scrubbed over. Each request outdates the one before. */
export class FrameDecodes {
  private version = 0
  private previousTimes = new Map<string, number>()
  private previousFrame: number | null = null
  private requestedAt: number | null = null
  private awaited: readonly ShownSource[] = []
  private drawing: { frame: number; startedAt: number } | null = null
  private overtaking: ReturnType<typeof setTimeout> | undefined

  /** The newest request still waits for its pictures. */
  get isWaiting(): boolean {
    return this.awaited.length > 0
  }

  async request(request: FrameRequest): Promise<void> {
    const { frame, sources, standInsAfterMs, show } = request
    this.cancel(frame)
    const { version } = this
    const isLatest = () => version === this.version
    publishActivePreviewSources(sources)
    if (hasFrames(sources, hasExactDecodedFrame)) {
      show()
      void this.decode(request, () => {})
      return
    }
    this.awaited = sources
    const showStandIns = () => {
      const isDue = isLatest() && this.isWaiting && !hasFrames(sources, hasExactDecodedFrame)
      if (isDue && hasFrames(sources, hasDecodedFrame)) show()
    }
    const takeStandIns = () => {
      if (!isLatest() || !this.isWaiting) return
      showStandIns()
      void Promise.all(sources.map(requestFilmstripFallback)).then(showStandIns)
    }
    if (standInsAfterMs > 0) setTimeout(takeStandIns, standInsAfterMs)
    else takeStandIns()
    await this.decodeAll(request, isLatest, showStandIns)
    if (!isLatest()) return
    // What could not be decoded here, the layer's own decoder draws.
    this.awaited = []
    show()
  }

  /** Another frame is wanted now. */
  cancel(frame: number): void {
    this.version++
    this.awaited = []
    clearTimeout(this.overtaking)
    if (!this.drawing || this.drawing.frame === frame) return
    const waitMs = this.drawing.startedAt + OVERTAKE_AFTER_MS - performance.now()
    this.overtaking = setTimeout(() => setActivePreviewTarget(frame, []), waitMs)
  }

  /** While a frame waits for its pictures, its layers take stand-ins and start no decoders of their own. */
  async whileDrawing<Result>(frame: number, draw: () => Promise<Result>): Promise<Result> {
    if (this.isWaiting) setActivePreviewTarget(frame, this.awaited)
    else this.drawing = { frame, startedAt: performance.now() }
    try {
      return await draw()
    } finally {
      this.drawing = null
      clearTimeout(this.overtaking)
      clearActivePreviewTarget()
    }
  }

  private async decodeAll(
    request: FrameRequest,
    isLatest: () => boolean,
    onStandIn: () => void,
  ): Promise<void> {
    let patienceMs = PATIENCE_MS
    for (let tries = 0; tries < TRIES; ) {
      let hasAnswered = false
      const answers = this.decode(request, onStandIn).then(() => {
        hasAnswered = true
      })
      await settledWithin(answers, patienceMs)
      if (!isLatest() || hasFrames(request.sources, hasExactDecodedFrame)) return
      if (hasAnswered) tries++
      else {
        patienceMs *= 2
        disposeDecoderPrewarm()
      }
    }
  }

  /** The top-most source is decoded ahead too, where the scrub is heading. */
  private decode(
    { frame, sources, fps, direction, colorSpace: workingColorSpace }: FrameRequest,
    onStandIn: () => void,
  ): Promise<unknown> {
    const now = performance.now()
    const elapsedMs = now - (this.requestedAt ?? Number.NEGATIVE_INFINITY)
    const { previousTimes, previousFrame } = this
    const hasJumped = Math.abs(frame - (previousFrame ?? frame)) > LONGEST_STEP_FRAMES
    this.requestedAt = now
    this.previousFrame = frame
    this.previousTimes = new Map(sources.map(({ src, times }) => [src, times[0]!]))
    const [topmost] = hasJumped ? [] : sources
    const lookaheadTimestamps = topmost
      ? scrubLookaheadTimes({
          sourceTime: topmost.times[0]!,
          previousSourceTime: previousTimes.get(topmost.src) ?? null,
          elapsedMs,
          sourceFps: fps,
          fallbackDirection: direction,
        })
      : []
    if (lookaheadTimestamps.length > 0) previewCounters.fastScrubPrewarmedSources++
    return decodeSources(sources, { workingColorSpace, lookaheadTimestamps, onStandIn })
  }
}

/** One frame of each source goes before all that is decoded ahead; the lookahead is that of the first source. */
export function decodeSources(
  sources: readonly ShownSource[],
  {
    workingColorSpace,
    lookaheadTimestamps,
    onStandIn,
  }: {
    workingColorSpace: PredefinedColorSpace
    lookaheadTimestamps?: readonly number[]
    onStandIn?(): void
  },
): Promise<unknown> {
  const decodes = sources.flatMap(({ src, times: [timestamp, ...others] }, at) => [
    requestPreviewSeek({
      src,
      timestamp: timestamp!,
      workingColorSpace,
      onStandIn,
      ...(at === 0 && { lookaheadTimestamps }),
    }),
    ...others.map((seconds) => requestPreviewDecode(src, seconds, { workingColorSpace })),
  ])
  return Promise.all(decodes)
}

function hasFrames(
  sources: readonly ShownSource[],
  hasFrame: (src: string, seconds: number) => boolean,
): boolean {
  return sources.every(({ src, times }) => times.every((seconds) => hasFrame(src, seconds)))
}
