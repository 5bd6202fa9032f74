import { secondsToFrames } from '@/base/seconds-to-frames'

const GAPS_NEEDED = 4
/** What a new time adds to the smoothed one. */
const NEWEST_SHARE = 0.1

/** Tells how far a job is whose source may have fewer or more frames than its rate promises. */
export class ProgressEstimate {
  private frames = 0
  /** Seconds from one source frame to the next. */
  private readonly gaps: number[] = []
  private frameMs: number | null = null
  private lastTickMs: number | null = null

  constructor(
    private readonly totalSeconds: number,
    private readonly fallbackFps: number,
  ) {}

  /** After each source frame. */
  tick(nowMs: number, gapSeconds: number | null): void {
    this.frames++
    if (gapSeconds !== null && gapSeconds > 0) this.gaps.push(gapSeconds)
    // The first frame also paid for the start.
    if (this.lastTickMs !== null && this.frames > 2) {
      const elapsed = nowMs - this.lastTickMs
      this.frameMs = this.frameMs === null ? elapsed : this.frameMs + NEWEST_SHARE * (elapsed - this.frameMs)
    }
    this.lastTickMs = nowMs
  }

  get estimatedTotalFrames(): number {
    const fps = this.gaps.length >= GAPS_NEEDED ? 1 / medianOf(this.gaps) : this.fallbackFps
    const estimate = fps > 0 && Number.isFinite(fps) ? secondsToFrames(this.totalSeconds, fps) : 0
    return Math.max(1, this.frames, estimate)
  }

  get fraction(): number {
    return Math.min(1, this.frames / this.estimatedTotalFrames)
  }

  /** Null while it cannot be known. */
  get etaSeconds(): number | null {
    if (this.frameMs === null) return null
    return ((this.estimatedTotalFrames - this.frames) * this.frameMs) / 1000
  }
}

function medianOf(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[values.length >> 1]!
}
