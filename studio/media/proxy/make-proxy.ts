/*
 * Decodes a source film sample by sample, draws each picture onto one canvas of the proxy's size
 * and encodes that canvas into a video file in scoped storage. makeProxy opens the film, settles
 * size and codec and frees the input at the end, while writeVideo runs the loop from decoder to
 * canvas to encoder to file. finishProxy comes last, so a run that fails on the way never reaches
 * it.
 */
import {
  CanvasSource,
  getFirstEncodableVideoCodec,
  Mp4OutputFormat,
  Output,
  QUALITY_MEDIUM,
  type Source,
  StreamTarget,
  type VideoCodec,
  WebMOutputFormat,
} from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import type { Size } from '@/base/geometry'
import type { StorageScope } from '@/storage/records'
import { resolveStorageFile, scopedWritableStream } from '@/storage/workspace/storage-scope'
import { drawSample } from '../frames/draw-sample'
import { openVideoSource, type VideoSource } from '../frames/video-source'
import { proxySizeOf } from './proxy-size'
import { finishProxy, PROXY_CODECS, PROXY_VIDEO_FILE, proxyPath } from './stored-proxies'

const CHUNK_BYTES = 4 * 1024 * 1024
/** Scrubbing has to decode from one of them on. */
const KEYFRAME_SECONDS = 0.5

/**
 * Writes the proxy's files. Its pictures stand at the times of the source, the first at 0 however late it begins there;
 * the sound stays there.
 */
export async function makeProxy(
  scope: StorageScope,
  key: string,
  media: { source: Source; size: Size },
  onProgress: (progress: number) => void,
): Promise<void> {
  const film = await openVideoSource(media.source)
  try {
    // A caller that doesn't know the size passes 0 for either side, and the film's own size is
    // used instead.
    const size = proxySizeOf(media.size.width > 0 && media.size.height > 0 ? media.size : film.size)
    const codecs: readonly VideoCodec[] = film.canBeTransparent ? ['vp9', 'vp8'] : PROXY_CODECS
    const codec = await getFirstEncodableVideoCodec([...codecs], { ...size, quality: QUALITY_MEDIUM })
    if (!codec) throw new Error('This browser cannot write video of this size')
    await writeVideo(scope, key, film, { codec, ...size }, onProgress)
    await finishProxy(scope, key, { codec, ...size })
  } finally {
    film.input.dispose()
  }
}

async function writeVideo(
  scope: StorageScope,
  key: string,
  film: VideoSource,
  { codec, ...size }: Size & { codec: VideoCodec },
  onProgress: (progress: number) => void,
): Promise<void> {
  const handle = await resolveStorageFile(scope, proxyPath(key, PROXY_VIDEO_FILE), { create: true })
  const file = await handle.createWritable()
  const output = new Output({
    // Only WebM keeps alpha; readers go by the content, not by the file's name.
    format: film.canBeTransparent ? new WebMOutputFormat() : new Mp4OutputFormat(),
    target: new StreamTarget(scopedWritableStream(file, scope), { chunked: true, chunkSize: CHUNK_BYTES }),
  })
  const canvas = new OffscreenCanvas(size.width, size.height)
  const context = context2D(canvas, { alpha: film.canBeTransparent })
  const pictures = new CanvasSource(canvas, {
    codec,
    quality: QUALITY_MEDIUM,
    keyFrameInterval: KEYFRAME_SECONDS,
    alpha: film.canBeTransparent ? 'keep' : 'discard',
  })
  output.addVideoTrack(pictures)
  const rect = { x: 0, y: 0, ...size }
  const look = { hdr: film.hdr, colorSpace: 'srgb', keepLight: false } as const
  try {
    await output.start()
    let isFirst = true
    for await (const sample of film.sink.samples()) {
      try {
        scope.assertCurrent()
        // A film whose first sample runs from 0.3 to 0.4 gets a first picture from 0 to 0.4; the
        // next one starts at its own 0.4.
        const start = isFirst ? 0 : sample.timestamp
        const end = sample.timestamp + sample.duration
        // Samples that end at or before 0, or last no time, are left out. isFirst stays true then,
        // so the next sample that counts still starts at 0.
        if (end <= start) continue
        // The canvas is reused, so without this the previous picture would show through the clear
        // parts of the next.
        if (film.canBeTransparent) context.clearRect(0, 0, size.width, size.height)
        drawSample(context, sample, rect, look)
        await pictures.add(start, end - start)
        isFirst = false
        onProgress(Math.min(1, end / film.duration))
      } finally {
        // Runs after the continue above and after errors too, so no decoded sample is left open.
        sample.close()
      }
    }
    await output.finalize()
  } catch (error) {
    // Before the output closes it, which would keep the half of the film.
    await file.abort().catch(() => {})
    await output.cancel().catch(() => {})
    throw error
  }
}
