import type { VideoSample } from 'mediabunny'

interface RenderLoopOptions {
  totalFrames: number
  signal?: AbortSignal
  /** What failed outside the loop since the last frame. */
  getPendingError?(): unknown
  /** Draws the frame into the canvas of the export. */
  renderFrame(frame: number): Promise<void>
  /** Takes the canvas as it is. */
  captureSample(frame: number): Promise<VideoSample>
  encodeSample(sample: VideoSample, isFirstFrame: boolean): Promise<void>
  /** Encodes that may run at once; 1 when left out. */
  encodeQueueSize?: number
  onAbort?(): Promise<void>
  onFrameProgress?(frame: number): void
}

/** Draws a frame while the one before it is encoded; resolves when all are. */
export async function ExportRenderLoop(options: RenderLoopOptions): Promise<void> {
  const { totalFrames, signal, encodeQueueSize = 1 } = options
  const queueLimit = Math.max(1, Math.floor(encodeQueueSize))
  const encoding: Promise<void>[] = []

  for (let frame = 0; frame < totalFrames; frame++) {
    const failure = options.getPendingError?.()
    if (failure) throw failure
    if (signal?.aborted) {
      await Promise.allSettled(encoding)
      await options.onAbort?.()
      throw new DOMException('Render cancelled', 'AbortError')
    }
    await options.renderFrame(frame)
    // Waits before it captures, so that few pictures are alive at once.
    if (encoding.length >= queueLimit) await encoding.shift()
    const sample = await options.captureSample(frame)
    const encode = options.encodeSample(sample, frame === 0).finally(() => sample.close())
    // It may fail after the loop has ended for another reason.
    encode.catch(() => {})
    encoding.push(encode)
    options.onFrameProgress?.(frame)
  }
  await Promise.all(encoding)
}
