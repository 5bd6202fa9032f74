/*
 * Encodes a row of stills into one VP9 film inside a worker and writes it to a private file. A
 * first message binds the storage; each later one is a request and gets one answer, a film or a
 * reason. Stills are decoded, checked, encoded and closed one at a time, so that memory does not
 * grow with their number.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import {
  Mp4OutputFormat,
  Output,
  QUALITY_HIGH,
  StreamTarget,
  VideoSample,
  VideoSampleSource,
  WebMOutputFormat,
} from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import { firstOf } from '@/base/known-entries'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import '@/base/reader-worker'
import { workerScope } from '@/base/worker-scope'
import { resolveStorageFile, scopedWritableStream } from '../workspace/storage-scope'
import { bindWorkerStorage, boundWorkerScope } from '../workspace/worker-storage'

export interface ImageSequenceRequest {
  frames: readonly File[]
  fps: number
  scopeId: string
  /** The private file that is to hold the film. */
  path: string
}

export type ImageSequenceAnswer =
  | { ok: true; video: Blob; mimeType: 'video/webm' | 'video/mp4'; width: number; height: number }
  | ({ ok: false } & Reason)

const CHUNK_BYTES = 4 * 1024 * 1024

workerScope.addEventListener('message', async (event: MessageEvent) => {
  // Must come before the first request, because encoding looks up the bound scope by its id.
  if (event.data?.type === 'initialize-storage') {
    bindWorkerStorage(event)
    return
  }
  // Errors travel as an answer with a reason, so the asking side can tell the person what went
  // wrong.
  const answer = await encodeStills(event.data).catch(
    (error: Error): ImageSequenceAnswer => ({ ok: false, ...reasonOf(error) }),
  )
  workerScope.postMessage(answer)
})

/** The first still settles the size and whether the film keeps transparency. */
async function encodeStills({
  frames,
  fps,
  scopeId,
  path,
}: ImageSequenceRequest): Promise<ImageSequenceAnswer> {
  const first = await decodeStill(firstOf(frames))
  const { width, height } = first
  const isTransparent = hasTransparency(first)
  // Only size and transparency are wanted here; the loop below decodes this still once more as
  // frame 0.
  first.close()

  const scope = boundWorkerScope(scopeId)
  const handle = await resolveStorageFile(scope, path, { create: true })
  const file = await handle.createWritable()
  // VP9 with transparency goes into WebM, all else into MP4. `fastStart: false` puts the index at
  // the end, so the film can be streamed out without being held in memory.
  const output = new Output({
    format: isTransparent ? new WebMOutputFormat() : new Mp4OutputFormat({ fastStart: false }),
    target: new StreamTarget(scopedWritableStream(file, scope), { chunked: true, chunkSize: CHUNK_BYTES }),
  })
  // Importing the same stills again finds the same film.
  output.setMetadataTags({ creationTime: null })
  const alpha = isTransparent ? 'keep' : 'discard'
  const pictures = new VideoSampleSource({ codec: 'vp9', quality: QUALITY_HIGH, alpha })
  output.addVideoTrack(pictures, { frameRate: fps })
  try {
    await output.start()
    for (const [index, frame] of frames.entries()) {
      const still = await decodeStill(frame)
      try {
        if (still.width !== width || still.height !== height) {
          const size = `${still.width}×${still.height}`
          throw new TextError(
            newReason('errors.unevenSequence', { name: frame.name, size, sequence: `${width}×${height}` }),
          )
        }
        // Times are in seconds: at 25 fps, frame 50 starts at 2 and lasts 0.04.
        const sample = new VideoSample(still, { timestamp: index / fps, duration: 1 / fps })
        // Waiting for `add` lets the encoder hold back the loop when it is behind. The sample is
        // closed even when adding fails.
        await pictures.add(sample).finally(() => sample.close())
      } finally {
        still.close()
      }
    }
    await output.finalize()
  } catch (error) {
    await output.cancel()
    // A failing abort is swallowed, so that the error which stopped the encoding is the one
    // reported.
    await file.abort().catch(() => {})
    throw error
  }
  const mimeType = isTransparent ? 'video/webm' : 'video/mp4'
  // Read only after `finalize`, when the film is complete.
  return { ok: true, video: await handle.getFile(), mimeType, width, height }
}

function decodeStill(file: File): Promise<ImageBitmap> {
  // Colours stay as they are in the file instead of being multiplied by their alpha.
  return createImageBitmap(file, { premultiplyAlpha: 'none' })
}

function hasTransparency(still: ImageBitmap): boolean {
  const context = context2D(new OffscreenCanvas(still.width, still.height))
  context.drawImage(still, 0, 0)
  const { data } = context.getImageData(0, 0, still.width, still.height)
  // Pixels are four bytes, red, green, blue and alpha, so alpha stands at 3, 7, 11 and so on. One
  // pixel below 255 settles it; an opaque still is read to the end.
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha]! < 255) return true
  return false
}
