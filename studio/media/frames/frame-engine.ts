/*
 * Decodes the pictures of playback ahead in a worker. `buildPlaybackFramesPlan` works out which
 * source times each layer shows soon and which of them are not there yet; `sendPlaybackFramesPlan`
 * drops the pictures outside that plan and asks the worker for the missing ones. Its answers land
 * in the store of `engine-frames`, from which the page draws. A source that the worker refuses is
 * marked there, and later plans skip it. Plans must keep coming, or the worker is ended.
 */
import type { Size } from '@/base/geometry'
import { firstOf, lastOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import type { Composition, ItemKeyframes, TimelineItem, Track, Transition } from '@/document/records'
import { getMediaIdByUrl } from '@/storage/library/media-urls'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { createSessionScopedWorker } from '@/storage/workers/session-worker'
import type { EngineAnswer, EngineRequest } from './decode-messages'
import { inDecodingOrder, isFalling } from './decoding-order'
import {
  isPageDecoded,
  keepEngineFrames,
  type LaneTimes,
  markPageDecoded,
  putEngineFrame,
  releaseEngineFrames,
} from './engine-frames'
import { visibleVideosAt } from './source-times'

export { frameEngineHas, frameEnginePair, readyVideoFrameAt } from './engine-frames'

/** What playback needs next, lane by lane; a lane is a video layer. */
export interface PlaybackFramesPlan {
  /** All that shows within the window. */
  needed: LaneTimes[]
  /** What of it is to be decoded now, in that order. */
  missing: LaneTimes[]
  box: Size
  colorSpace: PredefinedColorSpace
}

interface PlanContext {
  fps: number
  transitions?: readonly Transition[]
  resolveSrc(item: TimelineItem): string | null | undefined
  resolveComposition(compositionId: string): Composition | undefined
  keyframesOf(itemId: string): ItemKeyframes | undefined
  /** px that no picture needs to pass. */
  box: Size
  /** Of the canvas that shows them. */
  colorSpace?: PredefinedColorSpace
  have(src: string, seconds: number): boolean
}

/** Frames that are about to show, and those behind them. */
export const FRAME_ENGINE_WINDOW = { showFrames: 4, leadFrames: 12 }

/** Without a plan for so long, nothing plays. */
const IDLE_MS = 5_000

const log = createLogger('FrameEngine')

/**
 * Sources whose blob the present worker has been offered; it is only valid as long as that worker
 * lives.
 */
const registered = new Set<string>()
let idleTimer: ReturnType<typeof setTimeout> | undefined

/** What the engine did, for diagnostics. */
const frameEngineStats = { received: 0, refused: 0, reasons: [] as string[] }

const session = createSessionScopedWorker({
  createWorker: () =>
    new Worker(new URL('./frame-engine.worker.ts', import.meta.url), {
      type: 'module',
      name: 'frame-engine',
    }),
  setupWorker(worker) {
    worker.onmessage = ({ data }: MessageEvent<EngineAnswer>) => takeAnswer(data)
    worker.onerror = ({ message }) => {
      log.warn('The frame engine stopped', message)
      session.terminate()
    }
    // A new worker starts without blobs. If `registered` outlived the old one, `registerSource`
    // would skip sources that the new one has never seen.
    return () => {
      registered.clear()
      releaseEngineFrames()
    }
  },
})

/** Where the browser has workers and decoders, playback is decoded ahead. */
export function isFrameEngineInUse(): boolean {
  return typeof document !== 'undefined' && 'Worker' in globalThis && 'VideoDecoder' in globalThis
}

/**
 * Looks twice as far as the window, 32 frames for 4 + 12, to find clips that start behind it and
 * to see whether a lane goes on. The plan itself takes less of that, depending on the lane.
 */
export function buildPlaybackFramesPlan(
  tracks: readonly Track[],
  window: { frame: number; showFrames: number; leadFrames: number; warmFrames: number; direction: number },
  context: PlanContext,
): PlaybackFramesPlan {
  const { frame, showFrames, leadFrames, warmFrames, direction } = window
  const lookup = { ...context, resolveItemSrc: context.resolveSrc }
  const step = direction < 0 ? -1 : 1
  const lanes = new Map<string, { src: string; moments: { ahead: number; seconds: number }[] }>()
  const length = showFrames + leadFrames
  for (let ahead = 0; ahead < 2 * length; ahead++) {
    const at = frame + ahead * step
    // Backwards the playhead reaches the start of the timeline, and nothing lies before it.
    if (at < 0) break
    for (const { item, src, seconds } of visibleVideosAt(tracks, at, context.fps, lookup)) {
      if (isPageDecoded(src)) continue
      const lane = lanes.get(item.id) ?? { src, moments: [] }
      lanes.set(item.id, lane)
      const isKnown = lane.moments.some((moment) => moment.seconds === seconds)
      // Slow or held pictures show the same time on several frames, which counts once. A lane
      // keeps the source it was first seen with. As a new lane gets its moment at once, `moments`
      // is never empty below.
      if (lane.src === src && !isKnown) lane.moments.push({ ahead, seconds })
    }
  }
  const needed: LaneTimes[] = []
  const missing: LaneTimes[] = []
  for (const [lane, { src, moments }] of lanes) {
    const all = moments.map(({ seconds }) => seconds)
    // A lane whose times fall gets the double reach, as `inDecodingOrder` may turn its times
    // round.
    const reach = isFalling(all) ? 2 * length : length
    // Clips that start just behind the window get their first frames early.
    const first = firstOf(moments).ahead < length ? 0 : warmFrames
    // A clip first seen 20 frames ahead lies outside a reach of 16, but with 3 warm frames its
    // first three times pass by their index.
    const times = all.filter((_, at) => moments[at]!.ahead < reach || at < first)
    needed.push({ lane, src, times })
    // True if the lane still shows on the last frame looked at, so that its end is not known.
    const goesOn = lastOf(moments).ahead === 2 * length - 1
    const due = inDecodingOrder(times, goesOn).filter((time) => !context.have(src, time))
    if (due.length > 0) missing.push({ lane, src, times: due })
  }
  const { box, colorSpace = 'srgb' } = context
  return { needed, missing, box, colorSpace }
}

/** With `reset` the playhead has jumped: what is on its way is outdated. */
export function sendPlaybackFramesPlan(plan: PlaybackFramesPlan, options: { reset: boolean }): void {
  const worker = openWorker()
  if (!worker) return
  // Takes `needed` and not `missing`: pictures that have already arrived must be named too, or
  // they would be dropped.
  keepEngineFrames(plan.needed)
  const lanes = plan.missing.map(({ lane, src, times }) => ({ lane, src, times: [...times] }))
  // Messages arrive in the order they are sent, so the worker has the blob before the plan that
  // opens the source.
  for (const { src } of lanes) registerSource(worker, src)
  // A reset is sent even without lanes, since the worker has to give up what it is decoding.
  if (lanes.length > 0 || options.reset) {
    const { box, colorSpace } = plan
    post(worker, { type: 'plan', lanes, box, colorSpace, reset: options.reset })
  }
  // Every plan starts the wait anew, also one that sent nothing.
  clearTimeout(idleTimer)
  idleTimer = setTimeout(() => session.terminate(), IDLE_MS)
}

/**
 * Null when no worker can be had; that plan is then dropped, and the next one tries again.
 */
function openWorker(): Worker | null {
  try {
    return session.getWorker()
  } catch (error) {
    log.debug('The frame engine cannot start now', error)
    return null
  }
}

function registerSource(worker: Worker, src: string): void {
  if (registered.has(src)) return
  registered.add(src)
  const blob = ObjectUrlRegistry.blobOf(src)
  // A source without a blob is still remembered as registered; the worker then opens it by its
  // address alone.
  if (blob) post(worker, { type: 'register', src, blob })
}

function post(worker: Worker, request: EngineRequest): void {
  worker.postMessage(request)
}

function takeAnswer(answer: EngineAnswer): void {
  if (answer.type === 'frame') {
    const { lane, src, ...frame } = answer
    frameEngineStats.received++
    putEngineFrame(lane, src, frame)
    return
  }
  const { src, reason } = answer
  frameEngineStats.refused++
  frameEngineStats.reasons.push(reason)
  // From now on `buildPlaybackFramesPlan` passes over this source in every lane.
  markPageDecoded(src)
  const source = { scheme: src.split(':')[0], mediaId: getMediaIdByUrl(src) }
  log.info('Frame engine left a source to its own decoder', { reason, ...source })
}
