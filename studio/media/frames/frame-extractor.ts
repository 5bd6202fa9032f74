/*
 * Turns a time in a video source into pixels: drawn on the caller's canvas, copied to an
 * ImageBitmap or lent as a VideoFrame. `init` takes a shared source and puts a SampleStream on it;
 * before that, and after `dispose`, requests for pictures fail softly instead of throwing. Drawing
 * and lending go through `findSample`, which clamps the time, tries twice at most and records the
 * outcome. `captureFrame` asks the stream directly and without a second try, and `prewarmBatch`
 * goes past the stream to the sink of the source.
 */
import type { VideoSample } from 'mediabunny'
import { type Canvas2D, type CanvasSettings2D, context2D } from '@/base/canvas-pool'
import type { Rect, Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import type { CapturedFrame, FrameExtractor, FrameFailureKind, IsWanted } from '../records'
import { drawSample } from './draw-sample'
import { plainPicture } from './plain-picture'
import { countDecoderWork } from './render-diagnostics'
import { coversTime, SampleStream } from './sample-stream'
import { shareVideoSource, UndecodableVideoError, type VideoSource } from './video-source'

interface ExtractorOptions {
  logFrameFailuresAsDebug?: boolean
}

/** The last picture is still on screen at the end of the source. */
const END_MARGIN_SECONDS = 0.001
/** The state of a decoder may be lost; a damaged file or a missing one stays as it is. */
const RECOVERABLE = /key frame|configure\(\)|flush\(\)|InvalidStateError|decode|decoding/i
/**
 * The first three failures in a row are warnings, then the 20th, the 40th and so on; those between
 * go to the debug log. A success in `findSample` starts the count again.
 */
const WARNED_FAILURES = 3
const FAILURES_A_WARNING = 20

const always = () => true

const log = createLogger('FrameExtractor')

/** Decodes the pictures of one source. One draw, capture or batch at a time. */
export class VideoFrameExtractor implements FrameExtractor {
  /**
   * Doubles as the mark of being initialized: set by `init`, null again after `dispose`.
   */
  private source: VideoSource | null = null
  private releaseSource = () => {}
  private stream: SampleStream | null = null
  private decodedSize: Size | null = null
  private colorSpace: PredefinedColorSpace | undefined
  private keepHdrLight = false
  private lastFailureKind: FrameFailureKind = 'none'
  private failures = 0
  /**
   * Turned off by the first batch that throws and not turned on again, not even by `dispose` and a
   * new `init`.
   */
  private canBatch = true
  private isDisposed = false

  constructor(
    /** For messages. */
    private readonly itemId: string,
    private readonly src: string,
    private readonly options: ExtractorOptions = {},
  ) {}

  async init(): Promise<boolean> {
    if (this.source) return true
    this.isDisposed = false
    try {
      const { source, release } = await shareVideoSource(this.src)
      // `dispose` may have run during the wait. It found no source to release then, so the share
      // that has just arrived is given back here.
      if (this.isDisposed) {
        release()
        return false
      }
      this.releaseSource = release
      this.source = source
      this.stream = new SampleStream(source, this.src, (event) => countDecoderWork(this.itemId, event))
      log.debug('Initialized', { itemId: this.itemId, duration: source.duration, ...source.size })
      return true
    } catch (error) {
      const { itemId } = this
      if (error instanceof UndecodableVideoError) log.warn(error.message, { itemId })
      else log.error('Failed to initialize', { itemId }, error)
      return false
    }
  }

  async drawFrame(
    context: Canvas2D,
    seconds: number,
    x: number,
    y: number,
    width: number,
    height: number,
    isWanted: IsWanted = always,
  ): Promise<boolean> {
    return (await this.draw(context, seconds, { x, y, width, height }, isWanted)) !== null
  }

  async drawFrameWithCapture(
    context: Canvas2D,
    seconds: number,
    x: number,
    y: number,
    width: number,
    height: number,
    isWanted: IsWanted = always,
  ): ReturnType<FrameExtractor['drawFrameWithCapture']> {
    const sample = await this.draw(context, seconds, { x, y, width, height }, isWanted)
    if (!sample) return { success: false, capturedFrame: null, capturedSourceTime: null }
    // The sample belongs to the stream, so its picture is copied before the caller gets anything.
    // The time reported is where the picture begins, not the one asked for.
    return { success: true, capturedFrame: this.copyPicture(sample), capturedSourceTime: sample.timestamp }
  }

  async captureFrame(seconds: number, isWanted: IsWanted = always): Promise<CapturedFrame> {
    const failed = { success: false, frame: null, sourceTime: null, duration: 0 } as const
    countDecoderWork(this.itemId, 'captureFrameCalls')
    if (!this.source || !this.stream) return failed
    this.lastFailureKind = 'none'
    // With a duration of 2 seconds, a request for 5 becomes 1.999 and one for -1 becomes 0. The
    // first timestamp is no lower bound here as it is in `findSample`.
    const time = Math.min(Math.max(0, seconds), this.latestTime)
    try {
      const sample = await this.stream.advanceTo(time, isWanted)
      // A capture that is no longer wanted fails with the kind still at 'none', which tells it
      // apart from a missing picture or a decoder error.
      if (!isWanted()) return failed
      if (!sample || !coversTime(sample, time)) {
        this.lastFailureKind = 'no-sample'
        return failed
      }
      const { timestamp: sourceTime, duration } = sample
      return { success: true, frame: this.copyPicture(sample), sourceTime, duration }
    } catch (error) {
      this.lastFailureKind = 'decode-error'
      log.debug('Frame capture failed', { itemId: this.itemId, time }, error)
      return failed
    }
  }

  /**
   * Null means that the caller has to draw instead. HDR and possibly transparent sources are
   * refused before any decoding; a stored sample goes through `plainPicture`, and others are lent
   * only unrotated and unflipped, since a bare VideoFrame skips the work of `drawSample`. The
   * caller closes what it gets.
   */
  async lendFrame(seconds: number, isStored = false): Promise<VideoFrame | null> {
    if (!this.source || this.source.hdr || this.source.canBeTransparent) return null
    const sample = await this.findSample(seconds, always, undefined, isStored)
    if (sample && isStored) return plainPicture(sample)
    return sample?.rotation === 0 && !sample.flip ? sample.toVideoFrame() : null
  }

  async prewarmBatch(
    context: Canvas2D,
    seconds: readonly number[],
    x: number,
    y: number,
    width: number,
    height: number,
    isWanted: IsWanted = always,
  ): Promise<number> {
    // -1 says that no batch took place, while 0 says that one ran and drew nothing.
    if (!this.source || !this.isBatchPrewarmAvailable() || seconds.length === 0) return -1
    let count = 0
    const samples = this.source.sink.samplesAtTimestamps([...seconds])
    try {
      for await (const sample of samples) {
        if (!sample) continue
        try {
          // Leaving the loop also ends the iterator, so no further samples are asked for; the
          // `finally` still closes the one at hand.
          if (!isWanted()) break
          drawSample(context, sample, { x, y, width, height }, this.lookFor(context))
          count++
        } finally {
          // Samples straight from the sink belong to this loop, unlike those of the stream, and
          // would hold decoder memory if left open.
          sample.close()
        }
      }
      return count
    } catch (error) {
      // Pictures drawn before the error still count: after three of them this call returns 3, and
      // the next one -1.
      this.canBatch = false
      log.debug('Batch prewarm switched off', { itemId: this.itemId, count }, error)
      return count > 0 ? count : -1
    }
  }

  isBatchPrewarmAvailable(): boolean {
    return this.source !== null && this.canBatch
  }

  getLastFailureKind(): FrameFailureKind {
    return this.lastFailureKind
  }

  getDimensions(): Size {
    return this.source?.size ?? { width: 0, height: 0 }
  }

  getDecodedDimensions(): Size | null {
    return this.decodedSize
  }

  getDuration(): number {
    return this.source?.duration ?? 0
  }

  getCanBeTransparent(): boolean {
    return this.source?.canBeTransparent ?? false
  }

  setWorkingColorSpace(colorSpace: PredefinedColorSpace, keepHdrLight = false): void {
    this.colorSpace = colorSpace
    this.keepHdrLight = keepHdrLight
  }

  dispose(): void {
    this.isDisposed = true
    // The stream reads from the source, so it closes before the share is released. With `source`
    // set to null, a second call releases nothing.
    this.stream?.close()
    this.stream = null
    if (this.source) this.releaseSource()
    this.source = null
  }

  private get latestTime(): number {
    return Math.max(0, this.getDuration() - END_MARGIN_SECONDS)
  }

  /** The sample that it drew, which stays the stream's. */
  private draw(
    context: Canvas2D,
    seconds: number,
    rect: Rect,
    isWanted: IsWanted,
  ): Promise<VideoSample | null> {
    return this.findSample(seconds, isWanted, (sample) =>
      drawSample(context, sample, rect, this.lookFor(context)),
    )
  }

  /** A decoder that fails gets one more try, as it does when `use` throws. */
  private async findSample(
    seconds: number,
    isWanted: IsWanted,
    use: (sample: VideoSample) => void = () => {},
    isStored = false,
  ): Promise<VideoSample | null> {
    countDecoderWork(this.itemId, 'drawFrameCalls')
    if (!this.source) return null
    // The lower bound wins. With a first picture at 0.04 and a duration of 2 seconds, 0 becomes
    // 0.04 and 3 becomes 1.999.
    const time = Math.max(this.source.firstTimestamp, Math.min(Math.max(0, seconds), this.latestTime))
    let failure: unknown
    for (let attempt = 0; attempt < 2; attempt++) {
      try {
        // The second try starts the stream anew at the wanted time, as the state that led to the
        // error may persist in it.
        if (attempt > 0) this.stream?.restart(time)
        const sample = (await this.stream?.advanceTo(time, isWanted, isStored)) ?? null
        // Checked before `use`, so that a late answer doesn't paint over a newer picture. It
        // counts neither as a failure nor as a success.
        if (!isWanted() || this.isDisposed) return null
        if (!sample) {
          this.lastFailureKind = 'no-sample'
          break
        }
        // Inside the `try`, so that an error while drawing is sorted and retried like one from the
        // decoder. The size and the reset of the count follow only once it has worked.
        use(sample)
        this.decodedSize = { width: sample.codedWidth, height: sample.codedHeight }
        this.lastFailureKind = 'none'
        this.failures = 0
        return sample
      } catch (error) {
        if (!isWanted() || this.isDisposed) return null
        failure = error
        this.lastFailureKind = 'decode-error'
        // Other errors would come back on a second try, so they are reported at once.
        if (!RECOVERABLE.test(String(error))) break
      }
    }
    this.reportFailure(seconds, time, failure)
    return null
  }

  private lookFor(context: Canvas2D) {
    const settings = (context as CanvasRenderingContext2D).getContextAttributes()
    // The working color space goes first, then that of the canvas, then sRGB.
    const colorSpace = this.colorSpace ?? settings.colorSpace ?? 'srgb'
    return { hdr: this.source?.hdr ?? null, colorSpace, keepLight: this.keepHdrLight }
  }

  /** Frames of the decoder itself are few: kept ones would hold it up. */
  private copyPicture(sample: VideoSample): ImageBitmap {
    // A canvas with a side of 0 can't hand over a bitmap, so a width of 0.4, which rounds to 0,
    // becomes 1.
    const width = Math.max(1, Math.round(sample.displayWidth))
    const height = Math.max(1, Math.round(sample.displayHeight))
    const settings: CanvasSettings2D = {
      colorSpace: this.colorSpace ?? 'srgb',
      ...(this.keepHdrLight && { colorType: 'float16' }),
    }
    const canvas = new OffscreenCanvas(width, height)
    const context = context2D(canvas, settings)
    drawSample(context, sample, { x: 0, y: 0, width, height }, this.lookFor(context))
    // Moves the pixels out of the canvas instead of copying them again. The bitmap is the caller's
    // to close.
    return canvas.transferToImageBitmap()
  }

  private reportFailure(timestamp: number, clampedTime: number, error: unknown): void {
    this.failures++
    const isWarned = this.failures <= WARNED_FAILURES || this.failures % FAILURES_A_WARNING === 0
    const level = isWarned && !this.options.logFrameFailuresAsDebug ? 'warn' : 'debug'
    log[level]('Frame extraction failed', {
      itemId: this.itemId,
      timestamp,
      clampedTime,
      duration: this.getDuration(),
      failures: this.failures,
      reason: this.lastFailureKind,
      error: error instanceof Error ? error.message : undefined,
    })
  }
}
