/*
 * Follows the playhead and logs one timed event for each transition it comes near. `follow` opens
 * a session, notes when playing enters the transition and which early frames were not drawn by
 * then, and ends the session once another transition or none is near. Between those calls
 * `noteDrawn` counts what was prepared, but only until playing has entered. At most one session is
 * open at a time, and `end` turns it into the report.
 */
import { createLogger, newOperationId, type TimedEvent } from '@/base/logger'
import type { TimelineItem } from '@/document/records'
import type { DrawnTimeline } from './drawn-timeline'
import type { InteractionMode } from './interaction'
import { type PlannedTransition, transitionNear } from './transition-plan'

interface TransitionSession {
  planned: PlannedTransition
  event: TimedEvent
  startedAt: number
  /**
   * This and `enteredAt` are `performance.now()` times that are set once; null means that it has
   * not happened.
   */
  firstPreparedAt: number | null
  enteredAt: number | null
  lastPrepareMs: number
  lastPreparedFrame: number
  bufferedFramesPeak: number
  missedFrames: Set<number>
}

/** So many frames of a transition are drawn before it plays. */
export const TRANSITION_RUNWAY_FRAMES = 8

const log = createLogger('PreviewRenderer')

/** Measures how well each transition was made ready before the playhead came to it. */
export class TransitionSessions {
  private session: TransitionSession | null = null

  /** To be told wherever the playhead comes. */
  follow(
    { timeline, frame, mode }: { timeline: DrawnTimeline; frame: number; mode: InteractionMode },
    isDrawn: (frame: number) => boolean,
  ): void {
    // Scrubbing neither opens nor ends a session, so an open one outlasts it.
    if (mode === 'scrubbing') return
    const near = transitionNear(timeline, frame)
    // Compared by id, since an edit makes a new plan for the same transition. Without a session
    // and without a near transition both sides are undefined and nothing ends.
    if (this.session?.planned.transition.id !== near?.transition.id) this.end()
    if (!near) return
    // While paused, a session opens as soon as the transition is within the range of
    // `transitionNear`; while playing it waits for `armFrame`.
    if (!this.session && (mode === 'paused' || frame >= near.armFrame)) this.session = begin(near)
    const { session } = this
    const isInside = frame >= near.startFrame && frame < near.endFrame
    if (!session || mode !== 'playing' || !isInside) return
    session.enteredAt ??= performance.now()
    // Only the start of the transition counts: from 190 on, these are frames 190 to 197. The set
    // counts a frame once, however often the playhead is reported there.
    if (frame < near.startFrame + TRANSITION_RUNWAY_FRAMES && !isDrawn(frame)) session.missedFrames.add(frame)
  }

  /** A frame was drawn, maybe one of the transition that is still to come. */
  noteDrawn(frame: number, ms: number): void {
    const { session } = this
    // What is drawn after playing has entered was not made ready ahead.
    if (!session || session.enteredAt !== null) return
    const { startFrame, endFrame } = session.planned
    if (frame < startFrame || frame >= endFrame) return
    session.firstPreparedAt ??= performance.now()
    session.lastPrepareMs = Math.round(ms)
    session.lastPreparedFrame = frame
    session.bufferedFramesPeak++
  }

  end(): void {
    const { session } = this
    // Cleared before the report, so a second call finds nothing to report.
    this.session = null
    if (!session) return
    const { startedAt, firstPreparedAt, enteredAt } = session
    // Without both times there is no lead to measure, and 0 is reported.
    const isLead = enteredAt !== null && firstPreparedAt !== null
    session.event.success({
      prepareMs: session.lastPrepareMs,
      preparedFrame: session.lastPreparedFrame,
      bufferedFramesPeak: session.bufferedFramesPeak,
      entryMisses: session.missedFrames.size,
      readyLeadMs: isLead ? Math.max(0, Math.round(enteredAt - firstPreparedAt)) : 0,
      sessionDurationMs: Math.round(performance.now() - startedAt),
    })
  }
}

function begin(planned: PlannedTransition): TransitionSession {
  const { startFrame, endFrame, leftClip, rightClip, isComplex } = planned
  const event = log.startEvent('preview_transition_session', newOperationId())
  event.merge({
    startFrame,
    endFrame,
    mode: 'render',
    complex: isComplex,
    leftClipId: leftClip.id,
    rightClipId: rightClip.id,
    leftSpeed: leftClip.speed ?? 1,
    rightSpeed: rightClip.speed ?? 1,
    leftHasEffects: hasEffects(leftClip),
    rightHasEffects: hasEffects(rightClip),
  })
  return {
    planned,
    event,
    startedAt: performance.now(),
    firstPreparedAt: null,
    enteredAt: null,
    lastPrepareMs: 0,
    lastPreparedFrame: -1,
    bufferedFramesPeak: 0,
    missedFrames: new Set(),
  }
}

/**
 * An effect without an `enabled` field counts as switched on.
 */
function hasEffects({ effects = [] }: TimelineItem): boolean {
  return effects.some(({ enabled }) => enabled !== false)
}
