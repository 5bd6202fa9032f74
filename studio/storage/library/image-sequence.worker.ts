import {
  BufferTarget,
  Mp4OutputFormat,
  Output,
  QUALITY_HIGH,
  VideoSample,
  VideoSampleSource,
  WebMOutputFormat,
} from 'mediabunny'
import '@/base/reader-worker'
import { workerScope } from '@/base/worker-scope'

export interface ImageSequenceRequest {
  frames: readonly File[]
  fps: number
}

export type ImageSequenceAnswer =
  | { ok: true; video: Blob; mimeType: 'video/webm' | 'video/mp4'; width: number; height: number }
  | { ok: false; message: string }

workerScope.addEventListener('message', async (event: MessageEvent<ImageSequenceRequest>) => {
  const answer = await encodeStills(event.data).catch(
    (error: Error): ImageSequenceAnswer => ({ ok: false, message: error.message }),
  )
  workerScope.postMessage(answer)
})

/** The first still settles the size and whether the film keeps transparency. */
async function encodeStills({ frames, fps }: ImageSequenceRequest): Promise<ImageSequenceAnswer> {
  const first = await decodeStill(frames[0]!)
  const { width, height } = first
  const isTransparent = hasTransparency(first)
  first.close()

  const target = new BufferTarget()
  const output = new Output({
    format: isTransparent ? new WebMOutputFormat() : new Mp4OutputFormat(),
    target,
  })
  // Importing the same stills again finds the same film.
  output.setMetadataTags({ creationTime: null })
  const alpha = isTransparent ? 'keep' : 'discard'
  const pictures = new VideoSampleSource({ codec: 'vp9', quality: QUALITY_HIGH, alpha })
  output.addVideoTrack(pictures, { frameRate: fps })
  try {
    await output.start()
    for (const [index, file] of frames.entries()) {
      const still = await decodeStill(file)
      try {
        if (still.width !== width || still.height !== height) {
          const size = `${still.width}×${still.height}`
          throw new Error(`${file.name} is ${size}; the sequence is ${width}×${height}.`)
        }
        const sample = new VideoSample(still, { timestamp: index / fps, duration: 1 / fps })
        await pictures.add(sample).finally(() => sample.close())
      } finally {
        still.close()
      }
    }
    await output.finalize()
  } catch (error) {
    await output.cancel()
    throw error
  }
  const mimeType = isTransparent ? 'video/webm' : 'video/mp4'
  return { ok: true, video: new Blob([target.buffer!], { type: mimeType }), mimeType, width, height }
}

function decodeStill(file: File): Promise<ImageBitmap> {
  return createImageBitmap(file, { premultiplyAlpha: 'none' })
}

function hasTransparency(still: ImageBitmap): boolean {
  const context = new OffscreenCanvas(still.width, still.height).getContext('2d')!
  context.drawImage(still, 0, 0)
  const { data } = context.getImageData(0, 0, still.width, still.height)
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha]! < 255) return true
  return false
}
