/*
 * Reads the facts of a media file without decoding it whole: length, size, frame rate, codecs and
 * key frames. The probes open the file through `withMediaInput`, which closes it again whatever
 * happens, so nothing read from an input may be used after the callback ends. Problems that a
 * person should hear of are thrown as `TextError`, and `readingProblem` turns other errors into a
 * reason as well. `readSvgSize` works on text alone, and `withTimeout` also serves other callers.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import {
  ALL_FORMATS,
  BlobSource,
  EncodedPacketSink,
  type FrameRateMetrics,
  HLS,
  Input,
  type InputAudioTrack,
  type InputVideoTrack,
  type Source,
} from 'mediabunny'
import { mediaLengthOf, mediaStartOf } from '@/assets/media-start'
import type { Size } from '@/base/geometry'
import { firstOf, hasFour, lastOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import type { ProbedMedia } from '@/storage/ports'
import { isAc3Codec } from './ac3-decoder'

const KEYFRAME_INDEX_MS = 3_000
const MAX_KEYFRAMES = 20_000
const SLOWEST_FILM_FPS = 23
/** Slower pictures don't move. */
const SLOWEST_MOTION_FPS = 10
const SCREEN_FPS = 60
const FALLBACK_SIZE: Size = { width: 1920, height: 1080 }

/** A playlist would load other files from wherever it likes. */
const FILE_FORMATS = ALL_FORMATS.filter((format) => format !== HLS)

const log = createLogger('MediaProbe')

/** What the person is told. */
export function readingProblem(error: unknown): Reason {
  // These already carry their reason. Of the rest, only the WAVE message is told apart: "format
  // tag 85" becomes the format `WAV 85`.
  if (error instanceof TextError) return reasonOf(error)
  const waveCodec = /^Unsupported WAVE codec \(format tag (\d+)\)/.exec((error as Error).message)?.[1]
  return waveCodec
    ? newReason('errors.otherSound', { format: `WAV ${waveCodec}` })
    : newReason('errors.wrongKind')
}

export async function withMediaInput<T>(file: Blob | Source, read: (input: Input) => Promise<T>): Promise<T> {
  const source = file instanceof Blob ? new BlobSource(file) : file
  const input = new Input({ source, formats: FILE_FORMATS })
  try {
    // The `await` matters: without it the input would be disposed while `read` is still at work.
    return await read(input)
  } finally {
    input.dispose()
  }
}

/** Browsers record sound alone into files that look like videos. */
export async function holdsSoundAlone(file: Blob | Source, mimeType: string): Promise<boolean> {
  // Only WebM is opened; for the others the type decides, so `audio/mpeg` is true and `video/mp4`
  // false without a read.
  if (mimeType !== 'video/webm') return mimeType.startsWith('audio/')
  return withMediaInput(file, async (input) => (await input.getPrimaryVideoTrack()) === null)
}

export function probeVideo(file: Blob | Source, options: { keyframes: boolean }): Promise<ProbedMedia> {
  return withMediaInput(file, async (input) => {
    const [video, audio] = await Promise.all([input.getPrimaryVideoTrack(), input.getPrimaryAudioTrack()])
    if (!video) throw new TextError(reasonOf('No video track found in file', 'errors.wrongKind'))
    const duration = await mediaLengthOf(input)
    // Written this way round so that NaN is refused too.
    if (!(duration > 0)) throw new TextError(newReason('errors.cutOff'))
    const fps = countedRate(await video.computeFrameRateMetrics())
    // Undefined when not asked for or not found; the result then has neither the times nor the
    // mean distance.
    const keyframeTimestamps = options.keyframes ? await readKeyframeTimes(video) : undefined
    return {
      type: 'video',
      duration,
      width: (await video.getDisplayWidth()) || FALLBACK_SIZE.width,
      height: (await video.getDisplayHeight()) || FALLBACK_SIZE.height,
      fps: Number.isFinite(fps) ? fps : 0,
      codec: await codecNameOf(video),
      bitrate: 0,
      ...(audio && { audioCodec: await codecNameOf(audio) }),
      ...(audio && { audioCodecSupported: await canDecodeSound(audio) }),
      videoCodecSupported: await canDecodePicture(video),
      sourceColor: (await video.hasHighDynamicRange())
        ? await (await import('./hdr-picture')).readHdrSourceColor(video)
        : null,
      ...((await video.canBeTransparent()) && { alphaInterpretation: 'straight' as const }),
      ...(keyframeTimestamps && { keyframeTimestamps, gopInterval: meanDistance(keyframeTimestamps) }),
    }
  })
}

export function probeSound(file: Blob | Source, size: number): Promise<ProbedMedia> {
  return withMediaInput(file, async (input) => {
    const audio = await input.getPrimaryAudioTrack()
    if (!audio) throw new TextError(reasonOf('No audio track found in file', 'errors.wrongKind'))
    const duration = await mediaLengthOf(input)
    // Where the file gives no average, its size stands in: 40,000 bytes over 2 s make 160,000 bits
    // per second. A length of 0 gives 0 instead of a division by zero.
    const averageBitrate = await audio.getAverageBitrate()
    return {
      type: 'audio',
      duration,
      codec: await codecNameOf(audio),
      bitrate: Math.round(averageBitrate ?? (duration > 0 ? (size * 8) / duration : 0)),
      audioCodecSupported: await canDecodeSound(audio),
    }
  })
}

/** From the first `svg` tag; null when that tells no size in pixels. Throws when there is no such tag. */
export function readSvgSize(text: string): Size | null {
  const tag = /<svg\b[^>]*>/i.exec(text)?.[0]
  if (!tag) throw new TextError(newReason('errors.notSvg'))
  // The space before the name keeps `stroke-width` from passing as `width`, and `\1` asks for the
  // same quote at both ends.
  const attribute = (name: string) => new RegExp(`\\s${name}\\s*=\\s*(["'])(.*?)\\1`, 'i').exec(tag)?.[2]
  // Takes plain numbers and `px`: "100.4" becomes 100 below. "100%" does not match, and then the
  // other side is dropped as well, because a size mixed from two sources would have the wrong
  // shape.
  const [width, height] = ['width', 'height'].map((name) =>
    /^\s*(\d*\.?\d+)(?:px)?\s*$/i.exec(attribute(name) ?? ''),
  )
  if (width && height) return { width: Math.round(Number(width[1])), height: Math.round(Number(height[1])) }
  // The numbers may be parted by spaces or commas: "0,0 30.6 20" gives a size of 31x20. A missing
  // box ends up as a single 0 and so as null.
  const box = (attribute('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number)
  if (!hasFour(box)) return null
  const [, , boxWidth, boxHeight] = box
  if (!Number.isFinite(boxWidth) || !Number.isFinite(boxHeight)) return null
  return { width: Math.round(boxWidth), height: Math.round(boxHeight) }
}

/**
 * Recordings of a screen hold a picture for each change, and slides one for a long while. Counted by the usual distance,
 * most moments would fall between two frames, and clips could begin and end at few.
 */
function countedRate(metrics: FrameRateMetrics): number {
  const { underlyingFrameRate, bestGuessFrameRate, probedPacketCount } = metrics
  // A film without one steady rate must reach 23 to be believed, a steady one only 10. So 12
  // frames per second stay 12 when steady and become 60 otherwise.
  const slowest = underlyingFrameRate === null ? SLOWEST_FILM_FPS : SLOWEST_MOTION_FPS
  // A single packet has no distance to another, so its rate would be a guess.
  return probedPacketCount < 2 || bestGuessFrameRate < slowest ? SCREEN_FPS : bestGuessFrameRate
}

/** One that nothing here decodes has the name that its file gives it. */
async function codecNameOf(track: InputAudioTrack | InputVideoTrack): Promise<string> {
  const codec = (await track.getCodec()) ?? (await track.getInternalCodecId())
  return typeof codec === 'string' ? codec.trim() : 'unknown'
}

async function canDecodeSound(track: InputAudioTrack): Promise<boolean> {
  const codec = await track.getCodec()
  // AC-3 counts as playable whatever the browser says of it.
  return codec !== null && (isAc3Codec(codec) || (await track.canDecode()))
}

/** Where the test itself fails, playing the file is worth a try. */
async function canDecodePicture(track: InputVideoTrack): Promise<boolean> {
  // Answered without asking the browser.
  if ((await track.getCodec()) === 'prores') return false
  return track.canDecode().catch(() => true)
}

/** The times at which decoding can begin; as many as the time allows, without reading the pictures. */
async function readKeyframeTimes(track: InputVideoTrack): Promise<number[] | undefined> {
  // One deadline for the whole index, not for each read.
  const deadline = performance.now() + KEYFRAME_INDEX_MS
  const start = await mediaStartOf(track.input)
  const sink = new EncodedPacketSink(track)
  const options = { metadataOnly: true }
  const times: number[] = []
  try {
    // Each read gets what is left: after 2.9 s the next has 0.1 s. A read that overruns it
    // rejects, and the result is undefined; a deadline noticed between two reads keeps the times
    // found so far.
    const inTime = <T>(read: Promise<T>) =>
      withTimeout(read, Math.max(0, deadline - performance.now()), 'Keyframe extraction')
    let packet = await inTime(sink.getFirstKeyPacket(options))
    while (packet) {
      // Relative to the start of the media, like the length: a key frame at 3601 s in a film from
      // 3600 s on is stored as 1.
      times.push(packet.timestamp - start)
      if (times.length >= MAX_KEYFRAMES) {
        log.warn('Keyframe extraction reached packet budget; using partial index')
        break
      }
      if (performance.now() > deadline) {
        log.warn('Keyframe extraction reached time budget; using partial index')
        break
      }
      packet = await inTime(sink.getNextKeyPacket(packet, options))
    }
  } catch (error) {
    // The index is an extra, so its failure must not fail the probe.
    log.warn('Keyframe extraction failed (non-fatal):', error)
    return undefined
  }
  return times.length > 0 ? times : undefined
}

function meanDistance(times: readonly number[]): number | undefined {
  // Times of 0, 1 and 2 give (2 - 0) / 2 = 1. One time alone has no distance.
  return times.length > 1 ? (lastOf(times) - firstOf(times)) / (times.length - 1) : undefined
}

/**
 * Gives up waiting but does not stop the work, which runs on with its result unused. Callers have
 * to release what it holds, as by disposing of the input.
 */
export async function withTimeout<T>(work: Promise<T>, ms: number, label: string): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`${label} took longer than ${ms / 1000} s`)), ms)
  })
  try {
    return await Promise.race([work, timeout])
  } finally {
    // Also after a success, or the timer would stay pending for the full time.
    clearTimeout(timer)
  }
}
