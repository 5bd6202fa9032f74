import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { FrameBitmapCache } from '../frame/frame-keyed-caches'
import { FrameTimings } from './frame-timings'
import type { StaleRange } from './stale-frames'

export interface DrawnFrame {
  /** Good until the next frame is drawn. */
  picture: OffscreenCanvas
  /** Nothing better will come of it, as of one that is drawn in haste or without a video. */
  isFinal: boolean
  /** Some of its videos show a picture that is near or small. */
  hasStandIns?: boolean
}

interface Drawing {
  frame: number
  edits: number
  startedAt: number
  calledOff: AbortController
}

/** A frame that takes longer, as by a graphic whose script never ends, is given up for the one that is wanted now. */
const GIVE_UP_MS = 3000
const MAX_KEPT_FRAMES = 120
const MAX_KEPT_BYTES = 256 * 1024 * 1024

const log = createLogger('PreviewRenderer')

/**
 * Draws one frame after the other. Of those that are asked for meanwhile only the newest counts. Finished frames are kept,
 * so that scrubbing back, or playing what was drawn ahead, shows them at once.
 */
export class FramePump {
  /** Grows whenever something may look different. */
  edits = 0
  private wanted: number | null = null
  /** To be drawn while nothing is to be shown. */
  private ahead: number[] = []
  private isRunning = false
  private drawing: Drawing | null = null
  private latest: { frame: number; picture: OffscreenCanvas } | null = null
  private readonly kept = new FrameBitmapCache(MAX_KEPT_FRAMES, MAX_KEPT_BYTES)
  private readonly timings = new FrameTimings()

  constructor(
    /** Null: the frame can't be drawn now. */
    private readonly draw: (frame: number) => Promise<DrawnFrame | null>,
    private readonly present: (frame: number, picture: OffscreenCanvas | ImageBitmap) => void,
  ) {}

  /** Of the frame that is being drawn: aborted when it is given up. */
  get signal(): AbortSignal | undefined {
    return this.drawing?.calledOff.signal
  }

  /** Shows the frame as soon as it can be drawn. */
  request(frame: number, direction = 0): void {
    this.wanted = frame
    this.timings.request(frame, direction)
    this.kept.setEvictionHint({ currentFrame: frame, direction })
    this.giveUpOutdated()
    void this.run()
  }

  /** Draws these frames ahead, in place of those that it was to draw before. */
  prepare(frames: readonly number[]): void {
    this.ahead = frames.filter((frame) => !this.has(frame))
    void this.run()
  }

  /** The frame is drawn already. */
  has(frame: number): boolean {
    return this.latest?.frame === frame || this.kept.has(frame)
  }

  /** What has been drawn of these frames, or of all, looks different now, as does what is being drawn. */
  invalidate(ranges?: readonly StaleRange[]): void {
    this.edits++
    this.latest = null
    this.giveUpOutdated()
    this.kept.deleteMatching(
      (frame) =>
        !ranges || ranges.some(({ startFrame, endFrame }) => frame >= startFrame && frame < endFrame),
    )
  }

  dispose(): void {
    this.wanted = null
    this.ahead = []
    this.invalidate()
    this.drawing?.calledOff.abort()
  }

  private giveUpOutdated(): void {
    if (!this.drawing) return
    const { frame, edits, startedAt, calledOff } = this.drawing
    const isOutdated = edits !== this.edits || (this.wanted !== null && this.wanted !== frame)
    if (isOutdated && performance.now() - startedAt >= GIVE_UP_MS) calledOff.abort()
  }

  private async run(): Promise<void> {
    if (this.isRunning) return
    this.isRunning = true
    for (;;) {
      const { wanted } = this
      this.wanted = null
      const frame = wanted ?? this.ahead.shift()
      if (frame === undefined) break
      this.timings.note(frame, 'dequeuedAt')
      const known = this.latest?.frame === frame ? this.latest.picture : this.kept.get(frame)
      try {
        if (!known) await this.drawAnew(frame, wanted !== null)
        else if (wanted !== null) this.show(frame, known)
      } catch (error) {
        if (!isAbortError(error)) log.warn('A frame could not be shown', { frame }, error)
      }
    }
    this.isRunning = false
  }

  private async drawAnew(frame: number, isShown: boolean): Promise<void> {
    this.latest = null
    const { edits } = this
    const isCurrent = () => edits === this.edits
    this.timings.note(frame, 'renderStartedAt')
    const drawn = await this.drawOrGiveUp(frame)
    this.timings.note(frame, 'renderFinishedAt')
    if (!drawn) return
    const { picture, isFinal, hasStandIns } = drawn
    if (isCurrent()) this.latest = { frame, picture }
    if (isShown) this.show(frame, picture, hasStandIns)
    if (!isFinal || !isCurrent()) return
    const copy = await createImageBitmap(picture)
    this.kept.setDimensions(copy.width, copy.height)
    if (isCurrent()) this.kept.put(frame, copy)
    else copy.close()
  }

  private async drawOrGiveUp(frame: number): Promise<DrawnFrame | null> {
    const { edits } = this
    this.drawing = { frame, edits, startedAt: performance.now(), calledOff: new AbortController() }
    const timer = setTimeout(() => this.giveUpOutdated(), GIVE_UP_MS)
    try {
      return await this.draw(frame)
    } finally {
      clearTimeout(timer)
      this.drawing = null
    }
  }

  private show(frame: number, picture: OffscreenCanvas | ImageBitmap, hasStandIns = false): void {
    this.present(frame, picture)
    this.timings.presented(frame, hasStandIns)
  }
}
