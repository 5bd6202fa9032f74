import type { VideoSample } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import { mapTuple } from '@/base/map-tuple'
import { createTurns } from '@/base/turns'
import type { IsWanted } from '../records'
import { mediaSourceOfWorker } from '../workers/media-source'
import type { DecodedEntry } from './decode-messages'
import { drawSample } from './draw-sample'
import { SampleStream, TIMESTAMP_SLACK } from './sample-stream'
import { openVideoSource, type VideoSource } from './video-source'

interface PictureOptions {
  colorSpace: PredefinedColorSpace
  /** The picture fits inside; it is never enlarged. */
  box: Size
}

/** Decodes pictures of one file in a worker, one request after the other. */
export class WorkerFrameSource {
  private readonly stream: SampleStream
  private context: OffscreenCanvasRenderingContext2D | null = null
  private readonly inTurn = createTurns()

  private constructor(
    readonly source: VideoSource,
    src: string,
  ) {
    this.stream = new SampleStream(source, src)
  }

  static async open(src: string, blob?: Blob): Promise<WorkerFrameSource> {
    const options = blob && { fallbackBlob: blob }
    return new WorkerFrameSource(await openVideoSource(mediaSourceOfWorker(src, options)), src)
  }

  /** The picture on screen at a moment; null when nobody wants it any more. */
  frameAt(timestamp: number, options: PictureOptions, isWanted: IsWanted): Promise<DecodedEntry | null> {
    return this.inTurn(async () => {
      const sample = await this.stream.advanceTo(this.clamp(timestamp), isWanted)
      if (!sample) return null
      const bitmap = this.drawSampleToBitmap(sample, options)
      return { timestamp, start: sample.timestamp, end: this.stream.currentEnd, bitmap }
    })
  }

  /** Hands out the pictures of a row of ascending times as they come. */
  async decodeSamplesAtTimestamps(
    timestamps: readonly number[],
    options: PictureOptions,
    isWanted: IsWanted,
    take: (entry: DecodedEntry) => void,
  ): Promise<void> {
    for (const timestamp of timestamps) {
      const entry = await this.frameAt(timestamp, options, isWanted)
      if (!isWanted()) entry?.bitmap.close()
      else if (entry) take(entry)
    }
  }

  dispose(): void {
    this.stream.close()
    this.source.input.dispose()
  }

  private clamp(seconds: number): number {
    return Math.max(this.source.firstTimestamp, Math.min(seconds, this.source.duration - TIMESTAMP_SLACK))
  }

  private drawSampleToBitmap(sample: VideoSample, { colorSpace, box }: PictureOptions): ImageBitmap {
    const { displayWidth, displayHeight } = sample
    const scale = Math.min(1, box.width / displayWidth, box.height / displayHeight)
    const [width, height] = mapTuple([displayWidth, displayHeight], (side) =>
      Math.max(1, Math.round(side * scale)),
    )
    const context = this.contextFor(colorSpace)
    const { canvas } = context
    if (canvas.width !== width || canvas.height !== height) {
      canvas.width = width
      canvas.height = height
    }
    const rect = { x: 0, y: 0, width, height }
    drawSample(context, sample, rect, { hdr: this.source.hdr, colorSpace, keepLight: false })
    return canvas.transferToImageBitmap()
  }

  private contextFor(colorSpace: PredefinedColorSpace): OffscreenCanvasRenderingContext2D {
    const known = this.context as (CanvasRenderingContext2D & OffscreenCanvasRenderingContext2D) | null
    if (known?.getContextAttributes().colorSpace === colorSpace) return known
    this.context = context2D(new OffscreenCanvas(1, 1), { colorSpace })
    return this.context
  }
}
