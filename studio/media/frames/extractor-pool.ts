/*
 * Shares video decoders among the timeline items that show the same source. An item receives a
 * thin extractor whose calls go through the pool: the source is opened on first use, the item is
 * given a lane, and the call waits behind that lane's previous one. Bindings count how often an
 * item has asked for its extractor, and each request needs a matching release before the source
 * can be pruned. Sources over the limit may lose their decoders while their state and facts stay,
 * so a later call opens them again. The preview's renderers hold one common pool through counted
 * leases.
 */
import type { Size } from '@/base/geometry'
import { createLogger } from '@/base/logger'
import type { FrameExtractor, FrameFailureKind, IsWanted } from '../records'
import { releaseBlendFrames } from './blend-frames'
import { VideoFrameExtractor } from './frame-extractor'

interface PoolOptions {
  maxLanesPerSource?: number
  maxActiveSources?: number
  /**
   * Time a source must have gone unused before its decoders may be evicted; without it, being idle
   * is enough.
   */
  evictAfterIdleMs?: number
  /** How long a source that no item uses keeps its decoders. */
  idleSourceGraceMs?: number
  logFrameFailuresAsDebug?: boolean
  onStatsChange?(stats: ExtractorPoolStats): void
}

/**
 * The peak, the evictions and the created lanes only grow over a pool's life; the other numbers
 * describe the present moment.
 */
export interface ExtractorPoolStats {
  registeredBindings: number
  sourceStates: number
  initializedSources: number
  lanes: number
  activeOperations: number
  peakInitializedSources: number
  sourceEvictions: number
  lanesCreated: number
}

interface SourceState {
  src: string
  lanes: Lane[]
  laneByItem: Map<string, Lane>
  colorByItem: Map<string, Parameters<FrameExtractor['setWorkingColorSpace']>>
  failureByItem: Map<string, FrameFailureKind>
  /** Once for a source, until its decoders are given back. */
  opening: Promise<boolean> | null
  isReady: boolean
  lastUsed: number
  /**
   * Calls begun and not yet finished, including those still waiting; above zero, the source is
   * spared from eviction.
   */
  activeOperations: number
  /** Stays known while the decoders are away. */
  facts: { size: Size; decodedSize: Size | null; duration: number; canBeTransparent: boolean }
}

/** One decoder of a source. */
interface Lane {
  extractor: VideoFrameExtractor
  /**
   * Number of items assigned to this decoder, by which the least loaded one is found.
   */
  items: number
  opening: Promise<boolean> | null
  /** Its last call; the next one waits for it. */
  lastCall: Promise<unknown>
}

interface Binding {
  itemId: string
  src: string
  extractor: FrameExtractor
  uses: number
}

/**
 * Reported until a decoder has opened, so that callers have a usable size from the start.
 */
const SIZE_BEFORE_OPENING: Size = { width: 1920, height: 1080 }

const IDLE_GRACE_MS = 10_000
const SHARED_OPTIONS: PoolOptions = {
  maxActiveSources: 6,
  idleSourceGraceMs: IDLE_GRACE_MS,
  logFrameFailuresAsDebug: true,
}

const log = createLogger('ExtractorPool')

/** The decoders of a render: items that show one file share a few of them. */
export class SharedExtractorPool {
  private readonly sources = new Map<string, SourceState>()
  /**
   * Keyed by item and source together, since one item may use several sources.
   */
  private readonly bindings = new Map<string, Binding>()
  private readonly idleTimers = new Map<string, ReturnType<typeof setTimeout>>()
  private peakInitializedSources = 0
  private sourceEvictions = 0
  private lanesCreated = 0

  constructor(private readonly options: PoolOptions = {}) {}

  /** The item's decoder, in use once more than before. */
  getOrCreateItemExtractor(itemId: string, src: string): FrameExtractor {
    const key = bindingKey(itemId, src)
    const known = this.bindings.get(key)
    if (known) {
      known.uses++
      return known.extractor
    }
    this.openState(src)
    const extractor = this.createBinding(itemId, src)
    this.bindings.set(key, { itemId, src, extractor, uses: 1 })
    this.reportStats()
    return extractor
  }

  /** Tries a source once; true when it can be decoded. */
  initSource(src: string): Promise<boolean> {
    const source = this.openState(src)
    source.lastUsed = performance.now()
    // A failed attempt is remembered as well: its promise keeps answering false, so a damaged
    // source isn't opened again for every frame.
    source.opening ??= this.openSource(source)
    return source.opening
  }

  /** One use less, of one source or of all that the item has. */
  releaseItem(itemId: string, src?: string): void {
    for (const [key, binding] of [...this.bindings]) {
      if (binding.itemId !== itemId || (src !== undefined && binding.src !== src)) continue
      // With two uses, the first release stops here and the extractor goes on working.
      if (--binding.uses > 0) continue
      this.bindings.delete(key)
      // Blend frames are tied to the extractor object, so they are released before the binding is
      // forgotten.
      releaseBlendFrames(binding.extractor)
      const source = this.sources.get(binding.src)
      if (!source) continue
      const lane = source.laneByItem.get(itemId)
      if (lane) lane.items--
      for (const map of [source.laneByItem, source.colorByItem, source.failureByItem]) map.delete(itemId)
      this.pruneLater(source)
    }
    this.reportStats()
  }

  getStats(): ExtractorPoolStats {
    const sources = [...this.sources.values()]
    return {
      registeredBindings: this.bindings.size,
      sourceStates: sources.length,
      initializedSources: sources.filter(({ isReady }) => isReady).length,
      lanes: sources.reduce((count, { lanes }) => count + lanes.length, 0),
      activeOperations: sources.reduce((count, source) => count + source.activeOperations, 0),
      peakInitializedSources: this.peakInitializedSources,
      sourceEvictions: this.sourceEvictions,
      lanesCreated: this.lanesCreated,
    }
  }

  dispose(): void {
    for (const timer of this.idleTimers.values()) clearTimeout(timer)
    this.idleTimers.clear()
    for (const { extractor } of this.bindings.values()) releaseBlendFrames(extractor)
    this.bindings.clear()
    for (const source of this.sources.values()) closeDecoders(source)
    this.sources.clear()
    this.reportStats()
  }

  private createBinding(itemId: string, src: string): FrameExtractor {
    const run = <T>(
      failed: T,
      isWanted: IsWanted | undefined,
      call: (lane: VideoFrameExtractor) => Promise<T>,
    ) => this.runForItem(itemId, src, failed, isWanted, call)
    // The state is looked up anew for every question, because a source can be pruned and created
    // again while an item still holds its extractor.
    const state = () => this.sources.get(src)
    return {
      init: () => this.initSource(src),
      // The seventh argument is the caller's check whether the frame is still wanted; the pool
      // asks it before starting any work.
      drawFrame: (...request) => run(false, request[6], (lane) => lane.drawFrame(...request)),
      drawFrameWithCapture: (...request) =>
        run({ success: false, capturedFrame: null, capturedSourceTime: null }, request[6], (lane) =>
          lane.drawFrameWithCapture(...request),
        ),
      captureFrame: (...request) =>
        run({ success: false, frame: null, sourceTime: null, duration: 0 }, request[1], (lane) =>
          lane.captureFrame(...request),
        ),
      lendFrame: (...request) => run(null, undefined, (lane) => lane.lendFrame(...request)),
      prewarmBatch: (...request) => run(-1, request[6], (lane) => lane.prewarmBatch(...request)),
      isBatchPrewarmAvailable: () => {
        const source = state()
        // An item gets its lane with its first call; until then the source's first decoder answers
        // for it.
        const lane = source?.laneByItem.get(itemId) ?? source?.lanes[0]
        return lane?.extractor.isBatchPrewarmAvailable() ?? false
      },
      getLastFailureKind: () => state()?.failureByItem.get(itemId) ?? 'none',
      getDimensions: () => state()?.facts.size ?? SIZE_BEFORE_OPENING,
      getDecodedDimensions: () => state()?.facts.decodedSize ?? null,
      getDuration: () => state()?.facts.duration ?? 0,
      getCanBeTransparent: () => state()?.facts.canBeTransparent ?? false,
      // Only noted here. As items share decoders, runForItem sets the colour space right before
      // each call.
      setWorkingColorSpace: (...color) => state()?.colorByItem.set(itemId, color),
      // The pool frees decoders, by `releaseItem`.
      dispose: () => {},
    }
  }

  private async runForItem<T>(
    itemId: string,
    src: string,
    failed: T,
    isWanted: IsWanted | undefined,
    call: (extractor: VideoFrameExtractor) => Promise<T>,
  ): Promise<T> {
    const source = this.sources.get(src)
    // After its last release an item gets the failed answer, even if it still holds the extractor.
    if (isWanted?.() === false || !source || !this.bindings.has(bindingKey(itemId, src))) return failed
    // Counted before the first await, so the source can't be evicted while it opens or while the
    // call waits in the queue.
    source.activeOperations++
    try {
      const lane = (await this.initSource(src)) && this.laneOf(source, itemId)
      if (!lane || !(await this.openLane(source, lane))) {
        source.failureByItem.set(itemId, 'decode-error')
        return failed
      }
      // Calls to one decoder run one after another, so the colour space, the call and the reading
      // of its failure kind belong together and no other item comes between them.
      const result = lane.lastCall.then(async () => {
        const { extractor } = lane
        extractor.setWorkingColorSpace(...(source.colorByItem.get(itemId) ?? ['srgb']))
        const answer = await call(extractor)
        source.failureByItem.set(itemId, extractor.getLastFailureKind())
        source.facts.decodedSize = extractor.getDecodedDimensions()
        return answer
      })
      // The queue swallows a rejection so that the next call still runs; the caller gets the error
      // through the result itself.
      lane.lastCall = result.catch(() => {})
      return await result
    } finally {
      source.activeOperations--
      source.lastUsed = performance.now()
    }
  }

  private openState(src: string): SourceState {
    const known = this.sources.get(src)
    if (known) return known
    const source: SourceState = {
      src,
      lanes: [],
      laneByItem: new Map(),
      colorByItem: new Map(),
      failureByItem: new Map(),
      opening: null,
      isReady: false,
      lastUsed: performance.now(),
      activeOperations: 0,
      facts: { size: SIZE_BEFORE_OPENING, decodedSize: null, duration: 0, canBeTransparent: false },
    }
    this.sources.set(src, source)
    return source
  }

  private async openSource(source: SourceState): Promise<boolean> {
    const lane = source.lanes[0] ?? this.addLane(source)
    const isReady = await this.openLane(source, lane)
    // Meanwhile the source may have been given up.
    if (!source.lanes.includes(lane)) return false
    // Set before evicting, because the eviction counts the ready sources and this one must be
    // among them.
    source.isReady = isReady
    if (isReady) this.evictIdleSources(source)
    const { initializedSources } = this.getStats()
    this.peakInitializedSources = Math.max(this.peakInitializedSources, initializedSources)
    this.reportStats()
    return isReady
  }

  /**
   * Callers share one attempt per lane. A successful one refreshes the facts but keeps the decoded
   * size, which is learned only from calls.
   */
  private openLane(source: SourceState, lane: Lane): Promise<boolean> {
    const open = async () => {
      const { extractor } = lane
      const isReady = await extractor.init()
      if (isReady) {
        source.facts = {
          size: extractor.getDimensions(),
          decodedSize: source.facts.decodedSize,
          duration: extractor.getDuration(),
          canBeTransparent: extractor.getCanBeTransparent(),
        }
      } else {
        log.debug('A decoder could not be opened', { laneIndex: source.lanes.indexOf(lane) })
      }
      return isReady
    }
    lane.opening ??= open()
    return lane.opening
  }

  /** An item keeps its decoder; a new one gets its own while there may be more. */
  private laneOf(source: SourceState, itemId: string): Lane | null {
    // While the source was opening it may have been pruned, and perhaps replaced by a new state
    // under the same name.
    if (this.sources.get(source.src) !== source) return null
    const known = source.laneByItem.get(itemId)
    if (known) return known
    // On a tie the earlier lane stays. With four lanes of one item each, a fifth item joins the
    // first lane.
    let lane = source.lanes.reduce((least, other) => (other.items < least.items ? other : least))
    const { maxLanesPerSource = 4 } = this.options
    if (lane.items > 0 && source.lanes.length < maxLanesPerSource) lane = this.addLane(source)
    lane.items++
    source.laneByItem.set(itemId, lane)
    return lane
  }

  private addLane(source: SourceState): Lane {
    const { logFrameFailuresAsDebug } = this.options
    const firstUser = [...this.bindings.values()].find(({ src }) => src === source.src)
    const extractor = new VideoFrameExtractor(firstUser?.itemId ?? '', source.src, {
      logFrameFailuresAsDebug,
    })
    const lane: Lane = { extractor, items: 0, opening: null, lastCall: Promise.resolve() }
    source.lanes.push(lane)
    this.lanesCreated++
    this.reportStats()
    return lane
  }

  private pruneLater(source: SourceState): void {
    const { idleSourceGraceMs = 0 } = this.options
    // Asked again when the time is up: an item may have come back to the source meanwhile, and
    // then its decoders stay.
    const prune = () => {
      this.idleTimers.delete(source.src)
      const isUsed = [...this.bindings.values()].some(({ src }) => src === source.src)
      if (isUsed || this.sources.get(source.src) !== source) return
      closeDecoders(source)
      this.sources.delete(source.src)
      this.reportStats()
    }
    // A new release restarts the wait, so there is at most one timer for a source.
    clearTimeout(this.idleTimers.get(source.src))
    if (idleSourceGraceMs > 0) this.idleTimers.set(source.src, setTimeout(prune, idleSourceGraceMs))
    else prune()
  }

  /** Those used longest ago give their decoders back; a busy one never does. */
  private evictIdleSources(spared: SourceState): void {
    const { maxActiveSources = Number.POSITIVE_INFINITY, evictAfterIdleMs = 0 } = this.options
    const ready = [...this.sources.values()].filter(({ isReady }) => isReady)
    const latestUse = performance.now() - evictAfterIdleMs
    const idle = ready
      .filter((source) => source !== spared && source.activeOperations === 0 && source.lastUsed <= latestUse)
      .sort((a, b) => a.lastUsed - b.lastUsed)
    // With eight ready and a limit of six, the two used longest ago go. With five ready the
    // difference is -1; without the lower bound of zero, slice would take all idle sources but the
    // last.
    for (const source of idle.slice(0, Math.max(0, ready.length - maxActiveSources))) {
      closeDecoders(source)
      this.sourceEvictions++
    }
  }

  private reportStats(): void {
    this.options.onStatsChange?.(this.getStats())
  }
}

function bindingKey(itemId: string, src: string): string {
  // The NUL character keeps the parts apart: without it, "a" with "bc" and "ab" with "c" would
  // give the same key.
  return `${itemId}\0${src}`
}

/** The next use opens them again. */
function closeDecoders(source: SourceState): void {
  for (const { extractor } of source.lanes) extractor.dispose()
  // A new list also tells an opening still under way that its lane was given up. Items are
  // assigned to lanes afresh with their next call.
  source.lanes = []
  source.laneByItem.clear()
  source.opening = null
  source.isReady = false
}

declare global {
  var __PREVIEW_VIDEO_EXTRACTOR_STATS__: ExtractorPoolStats | undefined
}

interface SharedPool {
  pool: SharedExtractorPool
  leases: number
  idleTimer?: ReturnType<typeof setTimeout>
}

let shared: SharedPool | null = null

/** The decoders of the preview; they stay warm for a while after the last lease. */
export function acquireSharedExtractorPool(): { pool: SharedExtractorPool; release(): void } {
  const onStatsChange = (stats: ExtractorPoolStats) => {
    globalThis.__PREVIEW_VIDEO_EXTRACTOR_STATS__ = stats
  }
  // A pool in its grace period is still held here, so a new lease picks it up with its decoders
  // warm.
  const held = shared ?? { pool: new SharedExtractorPool({ ...SHARED_OPTIONS, onStatsChange }), leases: 0 }
  shared = held
  held.leases++
  clearTimeout(held.idleTimer)
  // Belongs to this lease alone, so a repeated release can't take away another holder's lease.
  let isReleased = false
  return {
    pool: held.pool,
    release() {
      if (isReleased) return
      isReleased = true
      // Only the last lease starts the timer, and a new lease within the ten seconds cancels it.
      if (--held.leases === 0) held.idleTimer = setTimeout(() => endSharedPool(held), IDLE_GRACE_MS)
    },
  }
}

function endSharedPool(held: SharedPool): void {
  held.pool.dispose()
  shared = null
  // Must come after dispose, which reports its final numbers and would fill the global again.
  globalThis.__PREVIEW_VIDEO_EXTRACTOR_STATS__ = undefined
}
