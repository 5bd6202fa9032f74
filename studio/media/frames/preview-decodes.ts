import { nearestKeyframeTimeBefore, registerKeyframeTimes } from '@/base/keyframe-times'
import { firstOf, lastOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { getMediaIdByUrl } from '@/storage/library/media-urls'
import { updateMedia } from '@/storage/workspace/media-records'
import type { DecodedEntry, PrewarmAnswer } from './decode-messages'
import { framesAround } from './frames-around'
import { framePorts } from './ports'
import {
  getCachedPredecodedBitmap,
  hasDecodedFrame,
  SAME_FRAME_SECONDS,
  storeFallbackFrame,
  storePredecodedFrame,
  trackInflightDecode,
} from './predecoded-frames'
import { PrewarmWorker } from './prewarm-worker'

interface ActiveFrameRequest {
  src: string
  timestamp: number
  workingColorSpace?: PredefinedColorSpace
  lookaheadTimestamps?: readonly number[]
  /** A picture of the small copy is there and may be shown meanwhile. */
  onStandIn?(): void
}

interface ActiveRequest extends ActiveFrameRequest {
  workingColorSpace: PredefinedColorSpace
  done: Promise<ImageBitmap | null>
  resolve(bitmap: ImageBitmap | null): void
  ending: AbortController
  startedAt: number
  /** It came before the one before it was decoded. */
  isHasty: boolean
}

/** Beside the worker for what the preview wants right now. */
const POOL_SIZE = 2
const MAX_QUEUED_SOURCES = 8
const IDLE_MS = 30_000
/** A quick decode is worth waiting for; a slower one makes way for what is wanted now. */
const OVERTAKE_AFTER_MS = 150
const RUN_LEAD_FRAMES = 6

const log = createLogger('PreviewDecodes')

const activeWorker = new PrewarmWorker(takeNews)
const pool = Array.from({ length: POOL_SIZE }, () => new PrewarmWorker(takeNews))

/** At most one of each source waits, and one is being decoded. */
const queuedBySource = new Map<string, ActiveRequest>()
const runningBySource = new Map<string, ActiveRequest>()
const inflightByFrame = new Map<string, Promise<unknown>>()
const knownSources = new Set<string>()
/** These end the decode of a stand-in, by the source that it stands for, and what is decoded ahead of a source. */
const standInsBySource = new Map<string, AbortController>()
const lookaheadsBySource = new Map<string, AbortController>()

let idleTimer: ReturnType<typeof setTimeout> | undefined

/** What the service did, for diagnostics. */
export const previewDecodeStats = {
  activeRequests: 0,
  activeCacheHits: 0,
  inflightReuses: 0,
  activeSupersededRequests: 0,
  activeExtractorCount: 0,
  activeExtractorPeak: 0,
  activeLastInitMs: 0,
  activeLastDecodeMs: 0,
}

/** The frame that the preview wants now, then at most 3 more. False: failed, or a newer request overtook it. */
export async function requestPreviewSeek(request: ActiveFrameRequest): Promise<boolean> {
  return (await requestActiveFrame(request)) !== null
}

/** One plain frame. */
export async function requestPreviewDecode(
  src: string,
  seconds: number,
  options: { workingColorSpace?: PredefinedColorSpace } = {},
): Promise<boolean> {
  return (await decodeOne(src, seconds, options.workingColorSpace ?? 'srgb')) !== null
}

/** As `requestPreviewSeek`; the picture stays the cache's. */
export function requestActiveFrame(request: ActiveFrameRequest): Promise<ImageBitmap | null> {
  const { src, timestamp, workingColorSpace = 'srgb' } = request
  previewDecodeStats.activeRequests++
  const cached = takeActive(request)
  if (cached) {
    previewDecodeStats.activeCacheHits++
    return Promise.resolve(cached)
  }
  const queued = queuedBySource.get(src)
  const running = runningBySource.get(src)
  const same = [running, queued].find(
    (other) =>
      other?.workingColorSpace === workingColorSpace &&
      Math.abs(other.timestamp - timestamp) <= SAME_FRAME_SECONDS,
  )
  if (same) {
    previewDecodeStats.inflightReuses++
    if (same === running && queued) supersede(queued)
    return same.done
  }
  if (queued) supersede(queued)
  const onItsWay = inflightByFrame.get(frameKey(src, timestamp, workingColorSpace))
  if (onItsWay) {
    previewDecodeStats.inflightReuses++
    return onItsWay.then(() => takeActive(request))
  }
  if (running) overtakeLater(running)
  lookaheadsBySource.get(src)?.abort()
  let resolve: ActiveRequest['resolve'] = () => {}
  const done = new Promise<ImageBitmap | null>((settle) => {
    resolve = settle
  })
  const life = { ending: new AbortController(), startedAt: 0, isHasty: running !== undefined }
  queuedBySource.set(src, { ...request, ...life, workingColorSpace, done, resolve })
  if (queuedBySource.size > MAX_QUEUED_SOURCES) supersede(firstOf([...queuedBySource.values()]))
  startQueued()
  return done
}

/** Into the frame cache, which owns the pictures. */
export async function decodeFrameBatch(
  src: string,
  seconds: readonly number[],
  options: {
    signal: AbortSignal
    cacheCapacity?: number
    maxDimension?: number
    workingColorSpace?: PredefinedColorSpace
  },
): Promise<Map<number, ImageBitmap>> {
  const { signal, cacheCapacity = 0, maxDimension, workingColorSpace: colorSpace = 'srgb' } = options
  const timestamps = missingTimes(src, seconds, colorSpace)
  const picture = { colorSpace, ...(maxDimension && { maxDimension }) }
  const worker = idlestWorker()
  meetSource(src, worker)
  const entries = timestamps.length === 0 ? [] : await worker.decode({ src, timestamps, picture }, signal)
  const capacity = Math.max(cacheCapacity, entries.length)
  const decoded = entries.map((entry) => [entry.timestamp, store(src, entry, colorSpace, capacity)] as const)
  stopWhenIdle()
  signal.throwIfAborted()
  return new Map(decoded)
}

/** Ends the workers; new requests start them again. */
export function disposeDecoderPrewarm(): void {
  clearTimeout(idleTimer)
  for (const request of queuedBySource.values()) request.resolve(null)
  queuedBySource.clear()
  for (const worker of [activeWorker, ...pool]) worker.terminate()
  knownSources.clear()
}

function supersede(request: ActiveRequest): void {
  previewDecodeStats.activeSupersededRequests++
  queuedBySource.delete(request.src)
  request.resolve(null)
}

function overtakeLater({ src, startedAt, ending }: ActiveRequest): void {
  const waitMs = startedAt + OVERTAKE_AFTER_MS - performance.now()
  setTimeout(() => queuedBySource.has(src) && ending.abort(), waitMs)
}

function startQueued(): void {
  for (const [src, request] of queuedBySource) {
    if (runningBySource.has(src)) continue
    queuedBySource.delete(src)
    runningBySource.set(src, request)
    void runActive(request)
  }
}

async function runActive(request: ActiveRequest): Promise<void> {
  const { src, timestamp, workingColorSpace, ending, isHasty } = request
  request.startedAt = performance.now()
  void requestFallbackFrame(request)
  const before = missingTimes(src, timesAround(request, isHasty).before, workingColorSpace)
  await decodeRow(activeWorker, src, [...before, timestamp], workingColorSpace, ending.signal)
  runningBySource.delete(src)
  startQueued()
  request.resolve(takeActive(request))
}

/** The preview may have gone elsewhere while the frame was decoded. */
function takeActive(request: ActiveFrameRequest): ImageBitmap | null {
  const { src, timestamp, workingColorSpace = 'srgb' } = request
  const bitmap = getCachedPredecodedBitmap(src, timestamp, SAME_FRAME_SECONDS, workingColorSpace)
  if (bitmap && !queuedBySource.has(src) && !runningBySource.has(src)) lookAhead(request)
  return bitmap
}

/** The small copy of a heavy film is decoded sooner, and shows until the film's own picture is there. */
async function requestFallbackFrame({ src, timestamp, onStandIn }: ActiveRequest): Promise<void> {
  standInsBySource.get(src)?.abort()
  standInsBySource.delete(src)
  const mediaId = getMediaIdByUrl(src)
  const proxy = mediaId ? framePorts.resolveProxyUrl(mediaId) : null
  if (!proxy || proxy === src || hasDecodedFrame(src, timestamp)) return
  const latest = new AbortController()
  standInsBySource.set(src, latest)
  const picture = { colorSpace: 'srgb' } as const
  const request = { src: proxy, timestamps: [timestamp], picture }
  const [entry] = await idlestWorker().decode(request, latest.signal)
  if (entry) storeFallbackFrame(src, timestamp, entry.bitmap)
  if (standInsBySource.get(src) !== latest) return
  standInsBySource.delete(src)
  if (entry) onStandIn?.()
}

/** With the decoder that has just been there. It makes way for whatever else is wanted. */
function lookAhead(request: ActiveFrameRequest): void {
  const { src, workingColorSpace = 'srgb' } = request
  const { before, after } = timesAround(request, true)
  const missing = (times: readonly number[]) =>
    missingTimes(src, times, workingColorSpace).filter(
      (time) => !inflightByFrame.has(frameKey(src, time, workingColorSpace)),
    )
  // Backward the next run is due shortly before the last one is used up.
  const isRunDue = after.length === 0 && missing(before.slice(-RUN_LEAD_FRAMES)).length > 0
  const rows = isRunDue ? [missing(before)] : missing(after).map((time) => [time])
  if (rows.length === 0) return
  const known = lookaheadsBySource.get(src)
  const ending = known && !known.signal.aborted ? known : new AbortController()
  lookaheadsBySource.set(src, ending)
  for (const row of rows) void decodeRow(activeWorker, src, row, workingColorSpace, ending.signal)
}

function timesAround({ src, timestamp, lookaheadTimestamps = [] }: ActiveFrameRequest, goesOn: boolean) {
  const { width = 1920, height = 1080 } = getMediaMetadataById(getMediaIdByUrl(src)) ?? {}
  const passedSeconds = goesOn ? timestamp - (nearestKeyframeTimeBefore(src, timestamp, 0) ?? timestamp) : 0
  return framesAround(timestamp, lookaheadTimestamps, width * height * 4, passedSeconds)
}

/** Ascending. */
function missingTimes(src: string, times: readonly number[], colorSpace: PredefinedColorSpace): number[] {
  return times
    .filter((time) => Number.isFinite(time) && time >= 0)
    .filter((time) => !getCachedPredecodedBitmap(src, time, SAME_FRAME_SECONDS, colorSpace))
    .sort((a, b) => a - b)
}

async function decodeOne(
  src: string,
  timestamp: number,
  colorSpace: PredefinedColorSpace,
): Promise<ImageBitmap | null> {
  const cached = () => getCachedPredecodedBitmap(src, timestamp, SAME_FRAME_SECONDS, colorSpace)
  if (!cached()) {
    const onItsWay = inflightByFrame.get(frameKey(src, timestamp, colorSpace))
    await (onItsWay ?? decodeRow(idlestWorker(), src, [timestamp], colorSpace))
  }
  return cached()
}

/** Times are ascending. Whoever wants one of the frames meanwhile shares the decode. */
function decodeRow(
  worker: PrewarmWorker,
  src: string,
  timestamps: readonly number[],
  colorSpace: PredefinedColorSpace,
  signal?: AbortSignal,
): Promise<unknown> {
  clearTimeout(idleTimer)
  meetSource(src, worker)
  const decode = async () => {
    const picture = { colorSpace }
    const entries = await worker.decode({ src, timestamps, picture }, signal)
    forget()
    stopWhenIdle()
    // A run is scrubbed over from its end, and what was stored first is dropped first.
    for (const entry of entries.reverse()) store(src, entry, colorSpace)
    return entries.length > 0
  }
  const keys = timestamps.map((timestamp) => frameKey(src, timestamp, colorSpace))
  const forget = () => {
    signal?.removeEventListener('abort', forget)
    for (const key of keys) if (inflightByFrame.get(key) === decoding) inflightByFrame.delete(key)
  }
  const decoding: Promise<unknown> = decode()
  for (const key of keys) inflightByFrame.set(key, decoding)
  signal?.addEventListener('abort', forget)
  return trackInflightDecode(src, lastOf(timestamps), decoding)
}

function frameKey(src: string, timestamp: number, colorSpace: PredefinedColorSpace): string {
  return `${Math.round(timestamp / SAME_FRAME_SECONDS)}:${colorSpace}:${src}`
}

function store(
  src: string,
  entry: DecodedEntry,
  colorSpace: PredefinedColorSpace,
  capacity?: number,
): ImageBitmap {
  storePredecodedFrame(src, { ...entry, colorSpace }, capacity)
  return entry.bitmap
}

function idlestWorker(): PrewarmWorker {
  return pool.reduce((idlest, worker) => (worker.inflightCount < idlest.inflightCount ? worker : idlest))
}

/** Decoders begin at key frames: their times come from the media record, else from the file, which the worker opens. */
function meetSource(src: string, worker: PrewarmWorker): void {
  if (knownSources.has(src)) return
  knownSources.add(src)
  if (nearestKeyframeTimeBefore(src, Number.POSITIVE_INFINITY) !== null) return
  const times = getMediaMetadataById(getMediaIdByUrl(src))?.keyframeTimestamps
  if (times) registerKeyframeTimes(src, times)
  else worker.extractKeyframes(src)
}

function takeNews(answer: PrewarmAnswer): void {
  if (answer.type === 'keyframes_extracted') {
    const { src, keyframeTimestamps } = answer
    if (keyframeTimestamps.length === 0) return
    registerKeyframeTimes(src, keyframeTimestamps)
    const mediaId = getMediaIdByUrl(src)
    if (!mediaId) return
    updateMedia(mediaId, { keyframeTimestamps }).catch((error: unknown) => {
      log.warn('Could not save the key frame times', { mediaId }, error)
    })
  } else if (answer.type === 'debug') {
    const stats = previewDecodeStats
    if (answer.step === 'active_extractors') {
      stats.activeExtractorCount = answer.count
      stats.activeExtractorPeak = Math.max(stats.activeExtractorPeak, answer.count)
    } else if (answer.step === 'active_init_complete') stats.activeLastInitMs = answer.ms
    else stats.activeLastDecodeMs = answer.ms
  }
}

/** Decoders hold memory of the graphics card. */
function stopWhenIdle(): void {
  clearTimeout(idleTimer)
  idleTimer = setTimeout(() => {
    const workers = [activeWorker, ...pool]
    if (workers.every(({ inflightCount }) => inflightCount === 0)) disposeDecoderPrewarm()
  }, IDLE_MS)
}
