/*
 * Makes ready in idle time what may be wanted after the frame that the preview is paused on.
 * `lookAhead` schedules one pass: it waits for the sources of the next frame, then gives that
 * frame to the pump and starts the transition, cut, preload and expression work without waiting
 * for any of it. One abort signal goes through the pass, the transition work and the cut decodes,
 * so that the returned function can stop them midway. The cuts of a timeline are worked out once
 * and kept for as long as that timeline object lives.
 */
import { warmExpressions } from '@/animation/drivers/expressions'
import { isVectorProperty } from '@/animation/properties/vector-components'
import { scheduleIdleTask } from '@/base/background-work'
import { createLogger } from '@/base/logger'
import { itemEnd } from '@/document/core/item-rules'
import { PlaybackStore } from '@/document/core/playback-store'
import { decodeFrameBatch } from '@/media/frames/preview-decodes'
import type { DrawnTimeline } from './drawn-timeline'
import { decodeSources } from './frame-decodes'
import type { FramePump } from './frame-pump'
import { interactionModeOf } from './interaction'
import { notePreviewReadiness } from './preview-readiness'
import { boundaryPrefetchFrames, preloadWindowForMode } from './scrub-lookahead'
import { shownSourcesAt } from './shown-videos'
import type { TimelineRenderer } from './timeline-renderer'
import { transitionAhead } from './transition-plan'
import { TRANSITION_RUNWAY_FRAMES } from './transition-sessions'

const log = createLogger('PreviewRenderer')

const DELAY_MS = 120
const TIMEOUT_MS = 600
const PRELOAD_SECONDS = 3
/**
 * Three seconds at two steps each make six steps, so seven frames with both ends.
 */
const PRELOAD_STEPS_A_SECOND = 2

/**
 * While a picture stands, what may be wanted next is made ready in idle time: the frame behind it, then the frames around
 * the cuts beside it, the media of the next seconds and the expressions. The answer calls it off.
 */
export function lookAhead(
  timeline: DrawnTimeline,
  frame: number,
  pump: FramePump,
  renderer: TimelineRenderer,
  /** Told when the frame behind it is drawn already. */
  onReady: () => void,
): () => void {
  const calledOff = new AbortController()
  const { signal } = calledOff
  const prepare = async () => {
    const playhead = PlaybackStore.getState()
    // The task runs some time after it was scheduled. If playing or scrubbing has begun or the
    // playhead has moved by then, the pass ends before it notes or decodes anything.
    if (interactionModeOf(playhead) !== 'paused' || playhead.currentFrame !== frame) return
    notePreviewReadiness({ lookaheadFrame: frame + 1, lookaheadReadyMs: null })
    const { colorSpace: workingColorSpace = 'srgb' } = timeline
    await decodeSources(shownSourcesAt(timeline, frame + 1), { workingColorSpace })
    // The decoding may outlast the stay on this frame; a pass that was called off must not hand
    // its frames to the pump.
    if (signal.aborted) return
    // Asked before `prepare`, so `onReady` tells only of a frame that the pump had already.
    if (pump.has(frame + 1)) onReady()
    pump.prepare([frame + 1])
    void prepareTransition(timeline, frame, pump, renderer, signal)
    prefetchCuts(timeline, frame, signal)
    void renderer.preload(framesToPreload(timeline, frame))
    warmExpressionsOf(timeline)
  }
  const cancelTask = scheduleIdleTask(() => void prepare(), DELAY_MS, TIMEOUT_MS)
  return () => {
    // Cancelling covers a pass that has not begun, aborting one that is waiting for its decodes.
    cancelTask()
    calledOff.abort()
  }
}

/** A transition takes longest to draw: its first frames are there before it plays. */
async function prepareTransition(
  timeline: DrawnTimeline,
  frame: number,
  pump: FramePump,
  renderer: TimelineRenderer,
  signal: AbortSignal,
): Promise<void> {
  const next = transitionAhead(timeline, frame)
  if (!next) return
  // Inside a transition only the frames still to come count: with a start at 40 and the playhead
  // on 45, `first` is 46.
  const first = Math.max(next.startFrame, frame + 1)
  await renderer.prewarmItems([next.leftClip.id, next.rightClip.id], first)
  if (signal.aborted) return
  // Stops before the transition's end: an end at 50 and `first` at 46 leave at most four frames,
  // 46 to 49. A count of zero or less gives an empty list.
  const count = Math.min(TRANSITION_RUNWAY_FRAMES, next.endFrame - first)
  pump.prepare([frame + 1, ...Array.from({ length: count }, (_, index) => first + index)])
}

/** A few frames of the next seconds, enough to meet all that shows in them. */
export function framesToPreload({ fps }: DrawnTimeline, frame: number, direction = 1): number[] {
  const { startFrame, endFrame } = preloadWindowForMode({
    fps,
    aheadSeconds: PRELOAD_SECONDS,
    mode: direction < 0 ? 'scrubbing' : 'playing',
    scrubDirection: direction,
    anchorFrame: frame,
  })
  const count = PRELOAD_SECONDS * PRELOAD_STEPS_A_SECOND
  // Spread evenly with both ends included: a window from 100 to 190 gives 100, 115, 130 and so on
  // up to 190.
  const frames = Array.from({ length: count + 1 }, (_, step) =>
    Math.round(startFrame + ((endFrame - startFrame) * step) / count),
  )
  // A window that reaches back past the start of the timeline yields fewer frames.
  return frames.filter((wanted) => wanted >= 0)
}

function warmExpressionsOf({ keyframes = [] }: DrawnTimeline): void {
  const expressions = keyframes.flatMap((container) => container.expressions ?? [])
  const used = expressions.filter(({ enabled }) => enabled)
  if (used.length === 0) return
  const sources = used.map(({ source, targetProperty }) => ({
    source,
    vector: isVectorProperty(targetProperty),
  }))
  // Warming is only a head start, so a failure is logged and goes no further.
  warmExpressions(sources).catch((error) => log.warn('Expressions could not be made ready', error))
}

function prefetchCuts(timeline: DrawnTimeline, targetFrame: number, signal: AbortSignal): void {
  const { fps, colorSpace: workingColorSpace } = timeline
  const frames = boundaryPrefetchFrames({ boundaryFrames: cutsOf(timeline), targetFrame, direction: 0, fps })
  // Gathered by source, so that each file gets one batch. The set drops times that several frames
  // share: 1, 2 and 2, 3 become 1, 2, 3.
  const timesBySource = new Map<string, Set<number>>()
  for (const { src, times } of frames.flatMap((frame) => shownSourcesAt(timeline, frame))) {
    timesBySource.set(src, new Set([...(timesBySource.get(src) ?? []), ...times]))
  }
  for (const [src, times] of timesBySource) {
    // Called off when another frame is looked at.
    decodeFrameBatch(src, [...times], { signal, workingColorSpace }).catch(() => {})
  }
}

/**
 * Kept by identity: a changed timeline has to be a new object, or its old cuts would be used.
 */
const cutsByTimeline = new WeakMap<DrawnTimeline, readonly number[]>()

/** Where clips begin and end. */
function cutsOf(timeline: DrawnTimeline): readonly number[] {
  let cuts = cutsByTimeline.get(timeline)
  if (!cuts) {
    const clips = timeline.tracks.flatMap(({ items }) => items.filter(({ type }) => type !== 'audio'))
    // Where one clip ends on the frame that the next begins on, the set keeps that cut once.
    cuts = [...new Set(clips.flatMap((clip) => [clip.from, itemEnd(clip)]))]
    cutsByTimeline.set(timeline, cuts)
  }
  return cuts
}
