import { hasOnly, pictureTraits } from '@/document/core/picture-traits'
import { buildTransitionWindows, type TransitionWindow } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import type { DrawnTimeline } from './drawn-timeline'

/** A transition with the frames around it in which the preview minds it. */
export interface PlannedTransition extends TransitionWindow {
  isComplex: boolean
  /** Of playing: from here on it is about to come. */
  armFrame: number
  /** Playing has left it behind. */
  cooledFrame: number
}

const AHEAD_SECONDS = 3
const COMPLEX_ARM_SECONDS = 1.5
const ARM_SECONDS = 0.25
const COOLDOWN_SECONDS = 0.1
const FEWEST_FRAMES = 2
/** Two halves of one clip go on with the same decoder. */
const SPLIT_COOLDOWN_SECONDS = 0.5
const FEWEST_SPLIT_FRAMES = 12

const plans = new WeakMap<DrawnTimeline, readonly PlannedTransition[]>()

/** In order of their start. */
export function planTransitions(timeline: DrawnTimeline): readonly PlannedTransition[] {
  let plan = plans.get(timeline)
  if (!plan) {
    const { fps, tracks, transitions = [] } = timeline
    const items = transitions.length > 0 ? tracks.flatMap((track) => track.items) : []
    const itemById = new Map(items.map((item) => [item.id, item]))
    plan = buildTransitionWindows(transitions, itemById).map((window) => planTransition(window, fps))
    plans.set(timeline, plan)
  }
  return plan
}

/** The one that runs at the frame, or the next one within the seconds that are made ready ahead. */
export function transitionAhead(timeline: DrawnTimeline, frame: number): PlannedTransition | undefined {
  return planTransitions(timeline).find(
    (window) => window.endFrame > frame && isNear(window, frame, timeline),
  )
}

/** The same, but that it is minded until it has cooled down. */
export function transitionNear(timeline: DrawnTimeline, frame: number): PlannedTransition | undefined {
  return planTransitions(timeline).find(
    (window) => window.cooledFrame > frame && isNear(window, frame, timeline),
  )
}

function isNear({ startFrame }: TransitionWindow, frame: number, { fps }: DrawnTimeline): boolean {
  return startFrame - frame <= framesOf(AHEAD_SECONDS, fps)
}

function planTransition(window: TransitionWindow, fps: number): PlannedTransition {
  const { startFrame, endFrame, leftClip, rightClip, transition } = window
  const isComplex = transition.presentation === 'morph' || isComplexClip(leftClip) || isComplexClip(rightClip)
  const isSplitClip = leftClip.originId !== undefined && leftClip.originId === rightClip.originId
  const cooldown = isSplitClip
    ? framesOf(SPLIT_COOLDOWN_SECONDS, fps, FEWEST_SPLIT_FRAMES)
    : framesOf(COOLDOWN_SECONDS, fps)
  return {
    ...window,
    isComplex,
    armFrame: startFrame - framesOf(isComplex ? COMPLEX_ARM_SECONDS : ARM_SECONDS, fps),
    cooledFrame: endFrame + cooldown,
  }
}

/** It takes more than a decoded picture in its place. */
function isComplexClip(clip: TimelineItem): boolean {
  const { type } = clip
  return type === 'composition' || type === 'graphic' || !hasOnly(pictureTraits(clip), ['places', 'crops'])
}

function framesOf(seconds: number, fps: number, fewest = FEWEST_FRAMES): number {
  return Math.max(fewest, Math.round(fps * seconds))
}
