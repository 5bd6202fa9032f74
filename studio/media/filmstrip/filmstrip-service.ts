/*
 * Serves stills of videos from memory, from storage or by extracting them. A request first loads
 * what is stored, then joins the medium's running extraction or queues a new one. `startNext` lets
 * one run at a time; `run` goes from way to way until each target is there or known to be
 * unavailable, and `settle` publishes the strip that callers wait for. `media` holds the working
 * state and `strips` the published one. Clearing replaces the `Medium` object, so code that waits
 * must check the signal of the one it took before.
 */
import { onCanvasesLost } from '@/base/canvas-loss'
import { createLogger } from '@/base/logger'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { Filmstrip, FilmstripFrame } from '../records'
import {
  createExtraction,
  type Extraction,
  isDefaultRequest,
  missingFrames,
  nextWay,
  type StripRequest,
  stripOf,
  targetsOf,
  urgentFrames,
} from './extraction'
import { countFrame, type ExtractionOutcome, endRecord, extractionMetrics } from './extraction-metrics'
import type { ExtractedFrame } from './frame-messages'
import { countWorkers, endFrameWorkers, extractFramesInWorkers, warmFrameWorker } from './frame-workers'
import {
  deleteStoredStrip,
  readStoredPicture,
  readStoredStrip,
  storeCompletion,
  storePicture,
} from './stored-strips'
import { makeFrame, releaseFrame, StripMemory } from './strip-memory'
import { buildTargetIndices, countFrames, type StripRange, sortedIndices } from './target-frames'
import { extractFramesFromVideoElement } from './video-element-frames'

interface StripOptions {
  targetFrameCount?: number
  targetFrameIndices?: readonly number[]
  sourceIsHdr?: boolean
}

/**
 * Outlives its extractions. They share the `unavailable` set by reference, so a gap that one finds
 * is not tried again by the next.
 */
interface Medium {
  /** Clearing the medium ends all that runs for it. */
  ending: AbortController
  loading: Promise<Filmstrip | null> | null
  extraction: Extraction | null
  /** The file has no picture there. */
  unavailable: Set<number>
  /** Besides frames that somebody asked for. */
  hasDefaultFrames: boolean
}

/**
 * 440,401,920 bytes. Beyond 80 % of it memory counts as short, which `countWorkers` is told;
 * beyond the whole, media without subscribers are put off.
 */
const MEMORY_BUDGET_BYTES = 420 * 1024 * 1024
/** Of the budget, for decoded frames; of the page's heap, for everything else. */
const SHORT_MEMORY = { frames: 0.8, heapBytes: 1024 ** 3 }
const NO_MEMORY = { frames: 1, heapBytes: 2 * 1024 ** 3 }
/**
 * Frames that come faster are gathered into one new state, so listeners don't get a strip per
 * frame.
 */
const NOTICE_MS = 150

const log = createLogger('FilmstripService')

const strips = new StripMemory()
const media = new Map<string, Medium>()
/** One extraction runs, the others wait. */
let queue: Extraction[] = []
let active: Extraction | null = null

/** One still a second of each video. */
export const filmstripService = {
  /** The strip once it has the wanted frames; a whole strip that lacks some answers at once and grows. */
  async getFilmstrip(
    mediaId: string,
    src: string,
    duration: number,
    onProgress?: (percent: number) => void,
    priority?: StripRange | null,
    options: StripOptions = {},
  ): Promise<Filmstrip> {
    // Taken before the first wait: if the medium is cleared meanwhile, this signal is the one that
    // ends, not that of its successor.
    const medium = mediumOf(mediaId)
    const { signal } = medium.ending
    if (!medium.extraction) await filmstripService.loadFromDisk(mediaId, duration)
    signal.throwIfAborted()
    const request: StripRequest = { src, duration, onProgress, priority, ...options }
    const known = strips.get(mediaId)
    if (medium.extraction) {
      // Not a branch of its own for new frames: the wish may be covered, added to the targets, or
      // lead to a successor. The caller waits below in each case.
      joinExtraction(medium.extraction, request)
    } else if (known?.isComplete && (medium.hasDefaultFrames || !isDefaultRequest(request))) {
      // A strip made of frames by index doesn't satisfy a default request; that one goes to the
      // last branch and waits for the whole.
      if (!lacksFrames(medium, known, request)) return known
      // The default frames are there already, so a default request is narrowed to its priority
      // frames.
      startExtraction(mediaId, { ...request, isPriorityOnly: isDefaultRequest(request) })
      return strips.get(mediaId)!
    } else {
      startExtraction(mediaId, request)
    }
    // An `abort` ends this wait with the frames brought so far; a cleared medium makes the next
    // line throw.
    const strip = await strips.settled(mediaId)
    signal.throwIfAborted()
    return strip
  },

  /** The listener gets each new state, and at once the present one if there is any. */
  subscribe(mediaId: string, listener: (strip: Filmstrip) => void): () => void {
    warmFrameWorker()
    return strips.subscribe(mediaId, listener)
  },

  getFromCacheSync: (mediaId: string): Filmstrip | null => strips.get(mediaId),

  /** What is there without the file itself: in memory, else in storage. */
  async loadFromDisk(mediaId: string, duration: number): Promise<Filmstrip | null> {
    const known = strips.get(mediaId)
    if (known || duration <= 0) return known
    const medium = mediumOf(mediaId)
    // Callers at the same time share one read. After `clearMedia` the promise in here is the
    // deletion, which they wait for and which gives null.
    medium.loading ??= loadStored(mediaId, duration).finally(() => {
      medium.loading = null
    })
    return medium.loading
  },

  /** The caller closes it. */
  createFrameBitmap({ bitmap, picture }: FilmstripFrame): Promise<ImageBitmap> {
    // A closed one has no width.
    return createImageBitmap(bitmap?.width ? bitmap : picture)
  },

  /** Has the frames of a stretch ready, in seconds, before somebody looks at it. */
  async prewarmPriorityWindow(
    mediaId: string,
    blob: Blob,
    duration: number,
    window: { startTime: number; endTime: number },
  ): Promise<void> {
    const medium = mediumOf(mediaId)
    const startIndex = Math.max(0, Math.floor(window.startTime))
    // The end is exclusive. A window from 3 to 3 becomes 3 to 4, so that even an empty one covers
    // a second.
    const priority = { startIndex, endIndex: Math.max(startIndex + 1, Math.ceil(window.endTime)) }
    const known = await filmstripService.loadFromDisk(mediaId, duration)
    // Storage was waited for, so the medium may have been cleared or got an extraction since.
    const isBusy = medium.ending.signal.aborted || medium.extraction !== null
    if (isBusy || duration <= 0 || (known && !lacksFrames(medium, known, { duration, priority }))) return
    const src = URL.createObjectURL(blob)
    ObjectUrlRegistry.register(src, blob)
    try {
      startExtraction(mediaId, { src, duration, priority, isPriorityOnly: true })
      // The address has to last until the extraction is over; it is unregistered right after.
      await strips.settled(mediaId)
    } finally {
      ObjectUrlRegistry.unregister(src)
    }
  },

  /** Reads frames again whose pictures in storage have changed. */
  async refreshFrames(mediaId: string, indices: readonly number[]): Promise<void> {
    const medium = mediumOf(mediaId)
    const wanted = sortedIndices(indices.filter((index) => Number.isInteger(index) && index >= 0))
    const pictures = await Promise.all(wanted.map((index) => readStoredPicture(mediaId, index)))
    // An index without a stored picture is skipped and keeps the frame it has.
    const fresh = wanted.flatMap((index, at) => (pictures[at] ? [makeFrame(index, pictures[at])] : []))
    const strip = strips.get(mediaId)
    if (!strip || medium.ending.signal.aborted) {
      fresh.forEach(releaseFrame)
      return
    }
    // A running extraction builds its strips from its own map. Changing just the published strip
    // would bring the old pictures back with the next state.
    const frames = medium.extraction?.frames ?? framesByIndex(strip)
    // Collected before the map is overwritten, but released after the new strip is out, so
    // listeners are not left with a strip of released frames.
    const replaced = fresh.flatMap(({ index }) => frames.get(index) ?? [])
    for (const frame of fresh) frames.set(frame.index, frame)
    strips.put(mediaId, { ...strip, frames: [...frames.values()].sort((a, b) => a.index - b.index) })
    replaced.forEach(releaseFrame)
  },

  /** Ends the extraction; what it brought stays. */
  abort(mediaId: string): void {
    const extraction = media.get(mediaId)?.extraction
    if (extraction) settle(extraction, 'aborted')
  },

  /** Drops decoded pictures that storage has too. */
  softEvictMedia: (mediaId: string): boolean => strips.evictBitmaps(mediaId),

  /** Whoever shows the medium may ask anew at once, and waits until what was stored has gone. */
  async clearMedia(mediaId: string): Promise<void> {
    // Up to the wait for the deletion this runs in one go, so no request comes between. The new
    // medium carries the deletion as its `loading`; a failure is swallowed there but still reaches
    // the caller of this method.
    endWork(mediaId)
    const deletion = deleteStoredStrip(mediaId)
    const medium = mediumOf(mediaId)
    medium.loading = deletion
      .catch(() => {})
      .then(() => {
        medium.loading = null
        return null
      })
    // Also removes the last strip that ending the extraction has just published.
    strips.delete(mediaId)
    await deletion
  },

  getMetrics: () => ({ ...extractionMetrics(), cacheBytes: strips.bytes, usedHeapBytes: usedHeapBytes() }),

  dispose(): void {
    for (const mediaId of [...media.keys()]) endWork(mediaId)
    strips.clear()
    endFrameWorkers()
  },
}

function endWork(mediaId: string): void {
  // The order matters: with this signal ended first, waiting callers throw when the extraction
  // settles. The entry goes last, as settling looks the medium up and would otherwise create a new
  // one.
  media.get(mediaId)?.ending.abort(new DOMException('The medium was cleared', 'AbortError'))
  filmstripService.abort(mediaId)
  media.delete(mediaId)
}

async function loadStored(mediaId: string, duration: number): Promise<Filmstrip | null> {
  const medium = mediumOf(mediaId)
  const stored = await readStoredStrip(mediaId).catch((error) => {
    log.warn(`Could not read the stored filmstrip of ${mediaId}:`, error)
    return null
  })
  // Looked up again after the read: a strip that came meanwhile is newer than the stored one and
  // wins.
  const known = strips.get(mediaId)
  if (!stored || known || medium.ending.signal.aborted) return known
  const { isComplete, pictures } = stored
  medium.hasDefaultFrames = isComplete
  const frames = pictures
    .map(({ index, picture }) => makeFrame(index, picture))
    .sort((a, b) => a.index - b.index)
  const targets = buildTargetIndices(countFrames(duration), {})
  const present = new Set(frames.map(({ index }) => index))
  // Counts default targets alone: with 50 of them and 20 stored, progress is 40, whatever other
  // frames were stored by index.
  const found = targets.filter((index) => present.has(index)).length
  const progress = isComplete ? 100 : Math.round((100 * found) / Math.max(1, targets.length))
  const strip = { frames, isComplete, isExtracting: false, progress }
  strips.put(mediaId, strip)
  return strip
}

function lacksFrames({ unavailable }: Medium, strip: Filmstrip, request: Omit<StripRequest, 'src'>): boolean {
  const present = framesByIndex(strip)
  // Looks at the urgent frames, not the whole strip. Unavailable ones don't count, or each request
  // would start an extraction for them again.
  return urgentFrames(request).some((index) => !present.has(index) && !unavailable.has(index))
}

/** Takes the wish in, or starts anew with it; what was wanted before comes all the same. */
function joinExtraction(running: Extraction, request: StripRequest): void {
  const { src, duration, isPriorityOnly } = running.request
  const targets = targetsOf(request)
  const isSameFile = request.src === src && countFrames(request.duration) === countFrames(duration)
  const isCovered = targets.every((index) => running.targets.includes(index))
  const areByIndex = !isDefaultRequest(running.request) && !isDefaultRequest(request)
  if (isSameFile && isCovered) {
    // The latest caller gets the progress from here on, in place of the earlier one.
    running.request.onProgress = request.onProgress
  } else if (isSameFile && areByIndex && !isPriorityOnly) {
    running.request.onProgress = request.onProgress
    // `run` works out the missing frames anew after each pass, so these are taken up without a
    // restart.
    running.targets = sortedIndices([...running.targets, ...targets])
  } else {
    // Left without settling: no finished strip is published in between, so callers of the old
    // extraction wait on for its successor.
    leave(running, 'aborted')
    startExtraction(running.mediaId, request, running.frames, isSameFile ? running.targets : [])
  }
}

function startExtraction(
  mediaId: string,
  request: StripRequest,
  frames = framesByIndex(strips.get(mediaId)),
  earlierTargets: readonly number[] = [],
): void {
  const medium = mediumOf(mediaId)
  const { unavailable, ending } = medium
  const present = { frames, unavailable, life: ending.signal }
  const extraction = createExtraction(mediaId, request, present, earlierTargets)
  medium.extraction = extraction
  // Such an extraction skips the queue and settles at once, even while another one runs.
  if (missingFrames(extraction).length === 0) {
    settle(extraction, 'completed')
    return
  }
  strips.put(mediaId, stripOf(extraction, true))
  queue.push(extraction)
  startNext()
}

/** What somebody looks at goes first. */
function startNext(): void {
  if (active || queue.length === 0) return
  const next = queue.find(({ mediaId }) => strips.hasSubscribers(mediaId)) ?? queue[0]!
  queue = queue.filter((waiting) => waiting !== next)
  active = next
  void run(next)
}

async function run(extraction: Extraction): Promise<void> {
  const { mediaId, ending } = extraction
  strips.shrinkTo(MEMORY_BUDGET_BYTES)
  // Settles with the frames already present, so callers get an answer instead of waiting for
  // memory.
  if (isMemoryBeyond(NO_MEMORY) && !strips.hasSubscribers(mediaId)) {
    log.debug('Deferring filmstrip extraction under hard memory pressure (no subscribers)', { mediaId })
    settle(extraction, 'aborted')
    return
  }
  while (!ending.signal.aborted) {
    const missing = missingFrames(extraction)
    if (missing.length === 0) {
      settle(extraction, 'completed')
      return
    }
    try {
      await extractFrames(extraction, missing)
      // The pass ended without an error, so what it didn't bring isn't in the file. Without this
      // mark the loop would ask for the same frames forever.
      for (const index of missing) if (!extraction.frames.has(index)) extraction.unavailable.add(index)
    } catch (error) {
      if (ending.signal.aborted) return
      // Frames taken before the failure stay; the next way is asked for the rest alone.
      const way = nextWay(extraction.way, error)
      log.warn(`Could not extract filmstrip frames of ${mediaId} by ${extraction.way}:`, error)
      if (!way) {
        settle(extraction, 'failed')
        return
      }
      extraction.way = way
    }
  }
}

async function extractFrames(extraction: Extraction, missing: readonly number[]): Promise<void> {
  const { request, ending, way, record } = extraction
  const { src, sourceIsHdr } = request
  const take = (frame: ExtractedFrame) => takeFrame(extraction, frame)
  const urgent = new Set(urgentFrames(request))
  if (way === 'video element') {
    // No way comes after this one, so the error settles the extraction as failed.
    if (sourceIsHdr && !drawsHdrVideo()) throw new Error('This page cannot draw HDR video')
    record.usedVideoFallback = true
    // Urgent frames first, then ascending: 0, 1, 20 and 21 with 20 and 21 urgent become 20, 21, 0,
    // 1.
    const inTurn = [...missing].sort((a, b) => Number(urgent.has(b)) - Number(urgent.has(a)) || a - b)
    await extractFramesFromVideoElement(src, inTurn, ending.signal, take)
    return
  }
  const machine = {
    threads: navigator.hardwareConcurrency || 4,
    isMemoryShort: isMemoryBeyond(SHORT_MEMORY),
    isOtherWaiting: queue.length > 0,
  }
  const workerCount = way === 'workers' ? countWorkers(missing.length, machine) : 1
  record.workerCount = workerCount
  await extractFramesInWorkers(src, { indices: missing, urgent }, workerCount, ending.signal, take)
}

function takeFrame(extraction: Extraction, { index, picture, bitmap }: ExtractedFrame): void {
  const { mediaId, ending, frames, request, record, life } = extraction
  // A late or second frame is closed here, since no strip will hold its bitmap.
  if (ending.signal.aborted || frames.has(index)) {
    bitmap.close()
    return
  }
  frames.set(index, makeFrame(index, picture, bitmap))
  // Bound to the medium's life, not to the extraction's end: a write may finish after settling,
  // but clearing ends it.
  storePicture(mediaId, { index, picture }, life)
  countFrame(record)
  // The first frame passes, as `noticedAt` starts at minus infinity. Frames held back here show up
  // with the next notice or when the extraction settles.
  if (performance.now() - extraction.noticedAt < NOTICE_MS) return
  extraction.noticedAt = performance.now()
  const strip = stripOf(extraction, true)
  strips.put(mediaId, strip)
  request.onProgress?.(strip.progress)
}

function settle(extraction: Extraction, outcome: ExtractionOutcome): void {
  const { mediaId, request, targets, frames, life } = extraction
  leave(extraction, outcome)
  const strip = stripOf(extraction, false)
  if (strip.isComplete && isDefaultRequest(request)) {
    mediumOf(mediaId).hasDefaultFrames = true
    // Stores how many targets have a picture: 49 for 50 targets of which one is unavailable.
    storeCompletion(mediaId, targets.filter((index) => frames.has(index)).length, life)
  }
  strips.put(mediaId, outcome === 'failed' ? { ...strip, progress: 0 } : strip)
  if (outcome === 'completed') request.onProgress?.(strip.progress)
  strips.shrinkTo(MEMORY_BUDGET_BYTES)
}

/** Makes room for the next one. */
function leave(extraction: Extraction, outcome: ExtractionOutcome): void {
  extraction.ending.abort()
  endRecord(extraction.record, outcome)
  mediumOf(extraction.mediaId).extraction = null
  queue = queue.filter((waiting) => waiting !== extraction)
  // One that was still waiting has left the queue, and the running one goes on.
  if (active !== extraction) return
  active = null
  // Deferred until the calling code is through, so that `settle` publishes its strip before the
  // next extraction begins.
  queueMicrotask(startNext)
}

/** What the decoded ones showed is still in their files. */
function closeBitmaps(): void {
  for (const [mediaId, { extraction }] of media) {
    // A running extraction may hold frames that no published strip has yet, so its map comes
    // first.
    const frames = extraction?.frames.values() ?? strips.get(mediaId)?.frames ?? []
    for (const { bitmap } of frames) bitmap?.close()
  }
}

function mediumOf(mediaId: string): Medium {
  const known = media.get(mediaId)
  if (known) return known
  onCanvasesLost(closeBitmaps)
  const medium: Medium = {
    ending: new AbortController(),
    loading: null,
    extraction: null,
    unavailable: new Set(),
    hasDefaultFrames: false,
  }
  media.set(mediaId, medium)
  return medium
}

function framesByIndex(strip: Filmstrip | null): Map<number, FilmstripFrame> {
  // Gives a new map, empty without a strip; changing it leaves the strip's own list alone.
  return new Map(strip?.frames.map((frame) => [frame.index, frame]))
}

function isMemoryBeyond({ frames, heapBytes }: typeof NO_MEMORY): boolean {
  return strips.bytes > frames * MEMORY_BUDGET_BYTES || usedHeapBytes() > heapBytes
}

/** 0 where the browser doesn't tell. */
function usedHeapBytes(): number {
  // Not a standard property, hence the cast. Where it is missing, the heap limit has no effect and
  // the frames alone decide.
  const { memory } = performance as { memory?: { usedJSHeapSize: number } }
  return memory?.usedJSHeapSize ?? 0
}

/** Elsewhere its colours come out washed out. */
function drawsHdrVideo(): boolean {
  return matchMedia('(video-dynamic-range: high)').matches
}
