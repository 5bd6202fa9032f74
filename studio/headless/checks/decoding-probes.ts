/*
 * Reads pixels of a video's first picture along four decoding routes: straight from the container,
 * through the prewarm worker, from a generated proxy and from a pooled extractor. Each route ends
 * on a canvas of the requested size and colour space, so the answers can be compared. The proxy
 * route makes a real file in the workspace's storage, reads it like any other source and removes
 * it. Separately, the cost of converting an HDR frame is timed against a plain draw, on the page
 * and then in a worker.
 */
import { BlobSource, type Source } from 'mediabunny'
import { newId } from '@/base/ids'
import { drawHdrSource, hdrSourceColorOf } from '@/effects/hdr-source'
import { drawSample } from '@/media/frames/draw-sample'
import { SharedExtractorPool } from '@/media/frames/extractor-pool'
import { disposeDecoderPrewarm, requestActiveFrame } from '@/media/frames/preview-decodes'
import { openVideoSource } from '@/media/frames/video-source'
import type { GenerateProxyRequest, ProxyAnswer } from '@/media/proxy/proxy-messages'
import { deleteStoredProxy, readStoredProxy } from '@/media/proxy/stored-proxies'
import { mediaSourceOfUrl } from '@/media/workers/media-source'
import type { MediaMetadata, StorageScope } from '@/storage/records'
import { currentWorkspaceScope, guardScopeWait } from '@/storage/workspace/storage-scope'
import { initializeWorkerStorage } from '@/storage/workspace/worker-storage'
import { readPixels } from '../page/pixels'
import type { PixelProbe, ProbedPixels } from '../records'
import { probeWorker } from './probe-worker'

const HDR_SIZE = { width: 1920, height: 1080 }
const HDR_COLOR = { transfer: 'hlg', primaries: 'bt2020' } as const
/**
 * Odd, so that one round is the exact middle.
 */
const TIMING_ROUNDS = 15
const PROXY_LIMIT_MS = 30_000

/** Pixels of a video's first frame, drawn at this size. */
interface SourceProbe {
  url: string
  width: number
  height: number
  colorSpace?: PredefinedColorSpace
  sourceColor?: MediaMetadata['sourceColor']
  probes: PixelProbe[]
}

/** The first picture as the container reader gives it. */
export function probeDecodedPixels(request: SourceProbe): Promise<ProbedPixels> {
  return readFirstSample(mediaSourceOfUrl(request.url), request)
}

async function readFirstSample(file: Source, request: SourceProbe): Promise<ProbedPixels> {
  const { width, height, sourceColor, probes, colorSpace = 'srgb' } = request
  const source = await openVideoSource(file)
  try {
    // A track need not start at 0, so its own first timestamp is asked for.
    const sample = await source.sink.getSample(source.firstTimestamp)
    if (!sample) throw new Error('No sample')
    try {
      const context = openCanvas(request)
      // A colour given by the request wins over what the file says of itself.
      const look = {
        hdr: sourceColor ? hdrSourceColorOf(sourceColor) : source.hdr,
        colorSpace,
        keepLight: false,
      }
      drawSample(context, sample, { x: 0, y: 0, width, height }, look)
      return readPixels(context, probes, colorSpace)
    } finally {
      // The sample holds decoder memory and is released before its input is disposed, also when
      // drawing fails.
      sample.close()
    }
  } finally {
    source.input.dispose()
  }
}

/** The first picture from the worker that decodes ahead of a preview. */
export async function probePrewarmPixels(request: SourceProbe): Promise<ProbedPixels> {
  const { url: src, colorSpace: workingColorSpace } = request
  try {
    const bitmap = await requestActiveFrame({ src, timestamp: 0, workingColorSpace })
    if (!bitmap) throw new Error('Prewarm worker returned no bitmap')
    return readPicture(bitmap, request)
  } finally {
    // The prewarm decoder is shared module state, so this also ends what other callers have
    // running there.
    disposeDecoderPrewarm()
  }
}

/** The first picture of a small copy, which is made and deleted again. */
export async function probeProxyPixels(request: SourceProbe): Promise<ProbedPixels> {
  // Taken once and passed on, so that making, reading and deleting all happen in the same
  // workspace even if another is opened meanwhile.
  const scope = currentWorkspaceScope()
  const response = await guardScopeWait(scope, fetch(request.url, { signal: scope.signal }))
  if (!response.ok) throw new Error(`Proxy source fetch failed: HTTP ${response.status}`)
  const source = new File([await guardScopeWait(scope, response.blob())], 'source')
  // A new key per run keeps this proxy apart from those of real media and of other runs.
  const key = `headless-hdr-proxy-${newId()}`
  try {
    await makeProxy(scope, key, source, request)
    const proxy = await readStoredProxy(scope, key)
    if (!proxy) throw new Error('Generated proxy has no video track')
    // The `await` matters: without it the proxy would be deleted while it is still being read.
    return await readFirstSample(new BlobSource(proxy), request)
  } finally {
    // A failed clean-up is swallowed so that it can't hide the result or the real error.
    await deleteStoredProxy(scope, key).catch(() => {})
  }
}

async function makeProxy(
  scope: StorageScope,
  mediaId: string,
  source: File,
  { width, height }: SourceProbe,
): Promise<void> {
  const worker = new Worker(new URL('../../media/proxy/proxy-generation.worker.ts', import.meta.url), {
    type: 'module',
  })
  try {
    // The worker writes to the workspace's storage, so it is connected before it gets the job.
    await initializeWorkerStorage(worker, scope)
    await new Promise<void>((resolve, reject) => {
      // Rejecting doesn't stop the worker; the `finally` below does. Once the promise is settled,
      // a late timeout has no effect.
      AbortSignal.timeout(PROXY_LIMIT_MS).onabort = () => reject(new Error('Proxy generation timed out'))
      worker.onerror = ({ message }) => reject(new Error(message))
      worker.onmessage = ({ data }: MessageEvent<ProxyAnswer>) => {
        // Messages of any other type leave the wait going.
        if (data.type === 'complete') resolve()
        else if (data.type === 'cancelled') reject(new Error('Proxy generation cancelled'))
        else if (data.type === 'error') reject(new Error(data.error || 'Proxy generation error'))
      }
      const request: GenerateProxyRequest = {
        type: 'generate',
        mediaId,
        scopeId: scope.id,
        requestId: `proxy-${newId()}`,
        source,
        sourceWidth: width,
        sourceHeight: height,
      }
      worker.postMessage(request)
    })
  } finally {
    worker.terminate()
  }
}

/** The first picture from the second decoder that two clips of one source share. */
export async function probePooledExtractorPixels(probe: SourceProbe): Promise<ProbedPixels> {
  // The request is spread last, so its own colour space replaces this default.
  const request = { colorSpace: 'display-p3', ...probe } as const
  const { url, colorSpace } = request
  const pool = new SharedExtractorPool({ maxLanesPerSource: 2 })
  // Every call uses a new item id for the same address. The first extractor stays in the pool, so
  // the second call counts as another clip and can't simply reuse it.
  const capture = async () => {
    const itemId = newId()
    const extractor = pool.getOrCreateItemExtractor(itemId, url)
    // Set before the capture, since it decides the colours of the frame.
    extractor.setWorkingColorSpace(colorSpace)
    const { frame } = await extractor.captureFrame(0)
    if (!frame) throw new Error('Pooled extractor returned no frame')
    return frame
  }
  try {
    ;(await capture()).close()
    const frame = await capture()
    try {
      return readPicture(frame, request)
    } finally {
      frame.close()
    }
  } finally {
    pool.dispose()
  }
}

/** Milliseconds for a plain and for a converted picture of an HDR film, on the page and in a worker. */
export async function measureHdrSource(request: object) {
  const context = openCanvas(HDR_SIZE)
  const frame = makeHdrFrame()
  try {
    const { width, height } = HDR_SIZE
    // The baseline: the same frame on the same canvas without conversion, so the difference is the
    // price of the HDR step.
    const drawImage = medianMs(context, () => context.drawImage(frame, 0, 0))
    const hdr = medianMs(context, () => {
      drawHdrSource(context, frame, 0, 0, 0, width, height, HDR_COLOR, 'srgb')
    })
    // The worker is started after both page timings are done, so it doesn't compete with them.
    return { main: { drawImage, hdr, overhead: hdr - drawImage }, worker: await askHdrWorker(request) }
  } finally {
    frame.close()
  }
}

function askHdrWorker(request: object): Promise<unknown> {
  return probeWorker(
    new Worker(new URL('../../media/workers/hdr-source-perf.worker.ts', import.meta.url), { type: 'module' }),
    request,
  )
}

/** Mid grey. */
function makeHdrFrame(): VideoFrame {
  const { width: codedWidth, height: codedHeight } = HDR_SIZE
  // I420 has a full plane of brightness and two colour planes of a quarter each, so 1.5 bytes per
  // pixel: 3,110,400 here. A colour value of 128 means no tint.
  const data = new Uint8Array((codedWidth * codedHeight * 3) / 2).fill(128)
  return new VideoFrame(data, {
    format: 'I420',
    codedWidth,
    codedHeight,
    timestamp: 0,
    // The library's types lack the names of HDR.
    colorSpace: { ...HDR_COLOR, matrix: 'bt2020-ncl', fullRange: false } as object,
  })
}

/** Reading a pixel waits until the picture is really drawn. */
function medianMs(context: OffscreenCanvasRenderingContext2D, draw: () => void): number {
  const times = Array.from({ length: TIMING_ROUNDS }, () => {
    const start = performance.now()
    draw()
    context.getImageData(0, 0, 1, 1)
    return performance.now() - start
  })
  // The median, at index 7 of 15, keeps slow first rounds from skewing the result. The comparator
  // is needed because a plain sort orders numbers as text.
  return times.sort((a, b) => a - b)[Math.floor(TIMING_ROUNDS / 2)]!
}

/**
 * For pictures that are already decoded and converted; they are just scaled to the requested size.
 * The caller still owns the picture and may close it afterwards, as the pixels are read before
 * this returns.
 */
function readPicture(picture: CanvasImageSource, request: SourceProbe): ProbedPixels {
  const context = openCanvas(request)
  context.drawImage(picture, 0, 0, request.width, request.height)
  return readPixels(context, request.probes, request.colorSpace)
}

function openCanvas({
  width,
  height,
  colorSpace = 'srgb',
}: Pick<SourceProbe, 'width' | 'height' | 'colorSpace'>): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d', {
    colorSpace,
    willReadFrequently: false,
  })
  if (!context) throw new Error('No canvas context')
  return context
}
