/*
 * Listens to the playhead and to the displayed picture, and turns what it hears into two
 * measurements. A cold start opens when playing begins and closes with the first picture that
 * differs from the start frame, or as cancelled. A smooth run gathers picture times while playing
 * at normal speed and is reported when that ends. Both live as closure variables of one
 * measurement, shared by its two store subscriptions, and the returned function closes whatever is
 * still open.
 */
import { createLogger, newOperationId, type TimedEvent } from '@/base/logger'
import { sendPlaybackSmoothness } from '@/base/telemetry'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { isFrameEngineInUse } from '@/media/frames/frame-engine'
import { framePorts } from '@/media/frames/ports'
import { PreviewCaptureStore } from './preview-capture-store'
import { previewReadiness } from './preview-readiness'

interface ColdStart {
  event: TimedEvent
  startFrame: number
}

interface SmoothRun {
  startedAt: number
  startFrame: number
  /** When each picture came onto the screen. */
  shownAt: number[]
  wasHidden: boolean
}

/** Shorter runs tell nothing. */
const SHORTEST_RUN_MS = 1000
/** A picture that stays this many times as long as it should is a stall. */
const STALL_FRAMES = 3

const log = createLogger('PreviewRenderer')

/** Measures how soon playing begins and how evenly it runs, until the answered function ends it. */
export function measurePlayback(audioState: () => AudioContextState | 'unavailable'): () => void {
  let coldStart: ColdStart | null = null
  let run: SmoothRun | null = null

  const cancelColdStart = (reason: string) => {
    // Being cancelled still closes the event as a success, told apart by its outcome. With nothing
    // open this does nothing, so callers need not check.
    coldStart?.event.success({ outcome: 'cancelled', reason })
    coldStart = null
  }
  const endRun = () => {
    if (run) reportRun(run)
    run = null
  }
  const noteHidden = () => {
    // Stays set for the rest of the run, even once the page is visible again, and reportRun then
    // drops the run.
    if (run && document.hidden) run.wasHidden = true
  }
  const stopFollowingPlayhead = PlaybackStore.subscribe((playhead, previous) => {
    if (playhead.isPlaying && !previous.isPlaying) {
      cancelColdStart('superseded_by_new_play')
      coldStart = beginColdStart(playhead.currentFrame, audioState())
    } else if (!playhead.isPlaying) cancelColdStart('paused')
    // Shuttling or playing backwards ends the run, while an open cold start goes on.
    const isMeasured = playhead.isPlaying && playhead.playbackRate === 1
    if (!isMeasured) endRun()
    else if (!run) {
      const { currentFrame: startFrame } = playhead
      run = { startedAt: performance.now(), startFrame, shownAt: [], wasHidden: document.hidden }
    }
  })
  const stopFollowingPictures = PreviewCaptureStore.subscribe(({ displayedFrame }, previous) => {
    // The store also tells of changes to its other fields, which must not count as new pictures.
    if (displayedFrame === null || displayedFrame === previous.displayedFrame) return
    run?.shownAt.push(performance.now())
    // A picture of the start frame counts for the run, but does not yet show that playing has
    // moved on.
    if (!coldStart || displayedFrame === coldStart.startFrame) return
    coldStart.event.success({ first_advanced_frame: displayedFrame })
    coldStart = null
  })
  document.addEventListener('visibilitychange', noteHidden)
  return () => {
    stopFollowingPlayhead()
    stopFollowingPictures()
    document.removeEventListener('visibilitychange', noteHidden)
    cancelColdStart('preview_closed')
    endRun()
  }
}

function beginColdStart(startFrame: number, audioState: string): ColdStart {
  const now = performance.now()
  const ready = previewReadiness
  const span = (start: number | null, end: number | null) =>
    start === null || end === null ? null : Math.round(end - start)
  // A hit is the very next frame: from frame 10, only a picture prepared for 11 counts.
  const hasLookahead = ready.lookaheadReadyMs !== null && ready.lookaheadFrame === startFrame + 1
  const event = log.startEvent('playback_cold_start', newOperationId())
  event.merge({
    start_frame: startFrame,
    audio_context_state: audioState,
    visibility_state_at_play: document.visibilityState,
    renderer_state_at_play: stateOf(ready.rendererInitStartedMs, ready.rendererReadyMs),
    renderer_init_ms: span(ready.rendererInitStartedMs, ready.rendererReadyMs),
    renderer_ready_age_ms: span(ready.rendererReadyMs, now),
    renderer_preload_state_at_play: stateOf(ready.rendererPreloadStartedMs, ready.rendererPreloadFinishedMs),
    renderer_preload_ms: span(ready.rendererPreloadStartedMs, ready.rendererPreloadFinishedMs),
    priority_media_ready_at_play: ready.rendererPriorityMediaReadyMs !== null,
    gpu_warm_state_at_play: stateOf(ready.gpuWarmStartedMs, ready.gpuWarmFinishedMs),
    gpu_warm_ready_at_play: ready.gpuWarmAvailable,
    gpu_warm_ms: span(ready.gpuWarmStartedMs, ready.gpuWarmFinishedMs),
    prepared_lookahead_hit: hasLookahead,
    prepared_lookahead_origin: hasLookahead ? 'paused' : null,
    prepared_lookahead_age_ms: hasLookahead ? span(ready.lookaheadReadyMs, now) : null,
  })
  return { event, startFrame }
}

function stateOf(started: number | null, ended: number | null): 'idle' | 'pending' | 'ready' {
  // An end older than the latest start belongs to an earlier round: started at 500 and ended at
  // 300 is pending, ended at 700 is ready.
  if (ended !== null && ended >= (started ?? 0)) return 'ready'
  return started === null ? 'idle' : 'pending'
}

function reportRun({ startedAt, startFrame, shownAt, wasHidden }: SmoothRun): void {
  const durationMs = performance.now() - startedAt
  if (wasHidden || durationMs < SHORTEST_RUN_MS) return
  const { fps } = useTimelineStore.getState()
  const { currentFrame } = PlaybackStore.getState()
  // The slice begins with the second picture, so the index points to the one before. Times 0, 33
  // and 200 give gaps of 33 and 167; at 30 fps the limit is 100 ms, so there is one stall.
  const gaps = shownAt.slice(1).map((time, at) => time - shownAt[at]!)
  const seconds = durationMs / 1000
  const { items } = ItemsStore.getState()
  // Layers that start after the run's first frame, up to the playhead at its end. With starts at
  // 0, 30 and 60, a run of 3000 ms from 0 to 90 has 2 cuts, told as 0.7 a second.
  const shownItems = items.filter(
    ({ type, from }) => type !== 'audio' && from > startFrame && from <= currentFrame,
  )
  sendPlaybackSmoothness({
    durationMs: Math.round(durationMs),
    shownFps: Math.round((shownAt.length / seconds) * 10) / 10,
    longestGapMs: Math.round(Math.max(0, ...gaps)),
    stalls: gaps.filter((gap) => gap > (STALL_FRAMES * 1000) / fps).length,
    engine: isFrameEngineInUse() ? 'frames' : 'elements',
    fps,
    cutsPerSecond: Math.round((shownItems.length / seconds) * 10) / 10,
    proxies: items.some(
      ({ mediaId }) => mediaId !== undefined && framePorts.resolveProxyUrl(mediaId) !== null,
    ),
  })
}
