import type { VideoSample } from 'mediabunny'
import { nearestKeyframeTimeBefore } from '@/base/keyframe-times'
import type { IsWanted } from '../records'
import { withExactBlue } from './exact-blue'
import { answeredWithin } from './video-readiness'
import type { VideoSource } from './video-source'

/** Containers round times, to whole milliseconds at worst. */
export const TIMESTAMP_SLACK = 0.001
/** A decoder that starts anew loses about as much time as this much of a film takes it. */
const RESTART_SECONDS = 0.5
/** A first picture that comes at most this late stands for the moment. */
const LATE_START_SECONDS = 0.05
/** On a slow machine the way from the last key frame of a large film is long. */
const LONGEST_DECODE_MS = 120_000

/**
 * The pictures of one source in a row, so that times that follow each other cost one decode each. It owns its samples.
 * One call at a time.
 */
export class SampleStream {
  private samples: AsyncGenerator<VideoSample, void, unknown> | null = null
  private current: VideoSample | null = null
  private next: VideoSample | null = null
  private hasEnded = false
  /** On the way there frames may have been left out. */
  private target = 0

  constructor(
    private readonly source: VideoSource,
    /** Whose key frame times are asked for. */
    private readonly src: string,
    private readonly count: (event: 'samplesRead' | 'restarts') => void = () => {},
  ) {}

  /**
   * The picture on screen at that time; null before the first one, or once nobody wants it. With `isStored` its values
   * are those of the file, else such as browsers draw rightly.
   */
  async advanceTo(seconds: number, isWanted: IsWanted, isStored = false): Promise<VideoSample | null> {
    const sample = await this.find(seconds, isWanted)
    if (!sample || this.current !== sample) return null
    if (isStored) return sample
    const exact = await withExactBlue(sample)
    if (this.current === sample) {
      this.current = exact
      return exact
    }
    // Closed meanwhile.
    exact.close()
    return null
  }

  /** When the next picture takes over; the last one stays. */
  get currentEnd(): number {
    if (this.next) return this.next.timestamp
    if (this.hasEnded || !this.current) return Number.POSITIVE_INFINITY
    return this.current.timestamp + this.current.duration
  }

  restart(seconds: number): void {
    this.close()
    this.count('restarts')
    this.target = seconds
    this.samples = this.source.openSamples(seconds, () => this.target)
    this.hasEnded = false
  }

  close(): void {
    this.samples?.return().catch(() => {})
    this.samples = null
    this.current?.close()
    this.next?.close()
    this.current = null
    this.next = null
  }

  private async find(seconds: number, isWanted: IsWanted): Promise<VideoSample | null> {
    if (!isWanted()) return null
    const { samples } = this
    const startsAnew = !samples || (await this.mustRestart(seconds))
    // Closed meanwhile.
    if (samples !== this.samples) return null
    if (startsAnew) this.restart(seconds)
    this.target = seconds
    while (isWanted()) {
      const next = await this.peek()
      const isDue = next && next.timestamp <= seconds + TIMESTAMP_SLACK
      const standsIn = next && !this.current && next.timestamp <= seconds + LATE_START_SECONDS
      if (!isDue && !standsIn) return this.current
      this.current?.close()
      this.current = next
      this.next = null
      if (!isDue) return next
    }
    return null
  }

  private async mustRestart(seconds: number): Promise<boolean> {
    const position = this.current ?? this.next
    if (!position) return true
    if (position.timestamp > seconds + TIMESTAMP_SLACK) return this.current !== null
    const { timestamp, duration } = position
    if (seconds < this.target && seconds > timestamp + duration - TIMESTAMP_SLACK) return true
    const reached = (this.next ?? position).timestamp
    if (this.hasEnded || seconds - reached <= RESTART_SECONDS) return false
    const keyframe =
      nearestKeyframeTimeBefore(this.src, seconds, 0) ?? (await this.source.keyTimeBefore(seconds))
    return keyframe > reached + RESTART_SECONDS
  }

  private async peek(): Promise<VideoSample | null> {
    const { samples } = this
    if (this.next || !samples || this.hasEnded) return this.next
    const next = samples.next()
    const { value } = await answeredWithin(next, LONGEST_DECODE_MS).catch((error: unknown) => {
      next.then(
        (late) => late.value?.close(),
        () => {},
      )
      if (this.samples === samples) this.close()
      // The container reader repairs what some decoders stumble over.
      this.source.openSamples = (from) => this.source.sink.samples(from)
      throw error
    })
    if (this.samples !== samples) {
      value?.close()
      return null
    }
    if (value) this.count('samplesRead')
    this.hasEnded = !value
    this.next = value ?? null
    return this.next
  }
}

/** A picture shows from its time to the end of its duration. */
export function coversTime(sample: VideoSample, seconds: number): boolean {
  const { timestamp, duration } = sample
  return timestamp <= seconds + TIMESTAMP_SLACK && seconds < timestamp + duration + TIMESTAMP_SLACK
}
