/*
 * Measures how much longer the HDR drawing of a picture takes than a plain drawImage. Each message
 * brings a decoder config and one key chunk; the chunk is decoded once, and the same frame is then
 * drawn both ways to one canvas. The reply holds either the medians or the text of the error.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import { context2D } from '@/base/canvas-pool'
import { workerScope } from '@/base/worker-scope'
import { drawHdrSource } from '@/effects/hdr-source'

interface ProbeRequest {
  config: VideoDecoderConfig
  /** One key chunk. */
  data: ArrayBuffer
}

/** Milliseconds for one picture. */
interface ProbeResult {
  drawImage: number
  hdr: number
  overhead: number
}

const SIZE = { width: 1920, height: 1080 }
/**
 * Odd, so that the median is a real measurement: of 15 sorted times, index 7 has seven on each
 * side.
 */
const ROUNDS = 15

workerScope.addEventListener('message', async ({ data }: MessageEvent<ProbeRequest>) => {
  try {
    workerScope.postMessage({ ok: true, result: await measureHdrSourceDraw(data) })
  } catch (error) {
    workerScope.postMessage({ ok: false, error: messageOf(error) })
  }
})

async function measureHdrSourceDraw(request: ProbeRequest): Promise<ProbeResult> {
  const frame = await decodeHdrPerfFrame(request)
  try {
    const { width, height } = SIZE
    const context = context2D(new OffscreenCanvas(width, height), { colorSpace: 'srgb' })
    const color = { transfer: 'hlg', primaries: 'bt2020' } as const
    const drawImage = medianMs(context, () => context.drawImage(frame, 0, 0, width, height))
    const hdr = medianMs(context, () => {
      drawHdrSource(context, frame, 0, 0, 0, width, height, color, 'srgb')
    })
    // With medians of 2 ms and 5 ms the overhead is 3 ms; noise can make it negative.
    return { drawImage, hdr, overhead: hdr - drawImage }
  } finally {
    frame.close()
  }
}

async function decodeHdrPerfFrame({ config, data }: ProbeRequest): Promise<VideoFrame> {
  const frames: VideoFrame[] = []
  let failure: unknown
  const decoder = new VideoDecoder({
    output: (frame) => frames.push(frame),
    error: (error) => {
      // The decoder reports some errors only through this callback, so the error is kept as the
      // cause for the throw below.
      failure = error
    },
  })
  try {
    decoder.configure(config)
    decoder.decode(new EncodedVideoChunk({ type: 'key', timestamp: 0, data }))
    // A decoder may hold pictures back; flush makes it put out all it has before the frames are
    // counted.
    await decoder.flush()
  } catch (error) {
    // Keeps the callback's error when there is one, as it came first.
    failure ??= error
  } finally {
    // An error closes the decoder by itself, and closing it twice would throw.
    if (decoder.state !== 'closed') decoder.close()
  }
  const [first, ...others] = frames
  // The caller owns and closes only the first frame, so extra ones are closed here.
  for (const frame of others) frame.close()
  if (!first) throw new Error('HDR performance frame did not decode', { cause: failure })
  return first
}

/** Reading a pixel waits until the picture is really drawn. */
function medianMs(context: OffscreenCanvasRenderingContext2D, draw: () => void): number {
  const times = Array.from({ length: ROUNDS }, () => {
    const start = performance.now()
    draw()
    context.getImageData(0, 0, 1, 1)
    return performance.now() - start
  })
  return times.sort((a, b) => a - b)[Math.floor(ROUNDS / 2)]!
}
