import type { VideoKind } from '@quobrix/agent-core/records'
import { labOf, parseHexColor } from '@/base/color'
import { itemEnd } from '@/document/core/item-rules'
import { buildTransitionWindows } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import { plainFillOf } from '../../perception/backdrops'
import { type FrameSpan, mergeSpans } from '../../perception/layer-motion'
import type { ReviewTimeline } from '../../records'
import { canvasEdges, overlapArea } from '../layer-edges'
import { countOf, tellTime } from '../wording'
import { timelineMotionWindows } from './activity'
import { isBackground, layerBoxAt, nestedPace, nestedView, readMotionTimeline } from './motion-timeline'
import { isVisibleAt, opacityAt } from './opacity'
import type { MotionFinding, MotionTimeline } from './records'

const MAX_DEPTH = 4
/** An entrance that starts invisible takes a frame or two to show. */
const BACKGROUND_FRAMES_MIN = 3

const FLASH_COVER_SHARE = 0.9
const FLASH_SECONDS_MAX = 0.25
/** CIELAB lightness from which a surface washes the picture out. */
const FLASH_LIGHTNESS_MIN = 80
const FLASH_OPACITY = 0.2

/** Seconds in which nothing may happen. */
export function stillLimits(kind: VideoKind | undefined): { deadAir: number; finalHold: number } {
  return { deadAir: isShortForm(kind) ? 2.5 : 4, finalHold: 3 }
}

/** Videos that people scroll past. */
export function isShortForm(kind: VideoKind | undefined): boolean {
  return kind === 'promo' || kind === 'social'
}

/** Stretches in which nothing happens or nothing shows, and surfaces that flash. */
export function findTimingProblems(timeline: MotionTimeline, kind: VideoKind | undefined): MotionFinding[] {
  return [...findStillStretches(timeline, kind), ...findEmptyStretches(timeline), ...findFlashes(timeline)]
}

function findStillStretches(
  { view, endFrame }: MotionTimeline,
  kind: VideoKind | undefined,
): MotionFinding[] {
  const { fps } = view
  const { deadAir, finalHold } = stillLimits(kind)
  const whose =
    kind === undefined || kind === 'other' ? '' : ` in ${kind === 'explainer' ? 'an' : 'a'} ${kind} video`
  return gapsBetween(timelineMotionWindows(view), endFrame).flatMap(([start, end]): MotionFinding[] => {
    const isFinal = end >= endFrame
    if (end - start <= (isFinal ? finalHold : deadAir) * fps) return []
    const place = { frame: Math.round(start), toFrame: Math.round(end) - 1 }
    const span = `${tellTime(end - start, fps)} from ${tellTime(start, fps)}`
    if (isFinal) {
      const message = `the end holds still for ${span} (an end card lands in 1.5–${finalHold} s${whose}): end the video sooner, or land its last element (the call to action, the logo) later.`
      return [{ code: 'long_final_hold', message, ...place }]
    }
    const message = `nothing happens for ${span} (limit ${deadAir} s${whose}): no entrance, accent, cut, word change or sound. A hold after something lands is good; past that, land the next element, give the beat one accent on the music (anim.accent), or cut to the next beat sooner.`
    return [{ code: 'dead_air', message, ...place }]
  })
}

function findEmptyStretches({ view, endFrame }: MotionTimeline): MotionFinding[] {
  const showsAt = showsSomethingAt(view)
  const findings: MotionFinding[] = []
  let first = 0
  for (let frame = 0; frame <= endFrame; frame++) {
    if (frame < endFrame && !showsAt(frame)) continue
    if (frame - first >= BACKGROUND_FRAMES_MIN) {
      const message = `${countOf(frame - first, 'frame')} from ${tellTime(first, view.fps)} show only the background. Start the next element during the transition, or open on it, so no frame is empty.`
      findings.push({ code: 'background_only', message, frame: first })
    }
    first = frame + 1
  }
  return findings
}

/** Whether a frame shows any layer beyond the background. */
function showsSomethingAt(view: ReviewTimeline, depth = 0): (frame: number) => boolean {
  const { pictures, keyframesOf, itemById } = readMotionTimeline(view)
  const changes = buildTransitionWindows(view.transitions, itemById)
  const layers = pictures
    .filter((item) => !isBackground(item, view))
    .map((item) => {
      const entering = changes.find(({ rightClip }) => rightClip.id === item.id)
      const leaving = changes.find(({ leftClip }) => leftClip.id === item.id)
      const inner = depth < MAX_DEPTH ? nestedView(item, view) : undefined
      return {
        ...{ item, keyframes: keyframesOf(item.id), start: entering?.startFrame ?? item.from },
        end: leaving?.endFrame ?? itemEnd(item),
        ...(inner && {
          pace: nestedPace(item, inner, view),
          showsInside: showsSomethingAt(inner, depth + 1),
        }),
      }
    })
  return (frame) =>
    layers.some(({ item, keyframes, start, end, pace = 1, showsInside }) => {
      if (frame < start || frame >= end || !isVisibleAt(item, keyframes, frame)) return false
      return !showsInside || showsInside(Math.floor((item.sourceStart ?? 0) + (frame - item.from) * pace))
    })
}

/** Light surfaces that fill the frame for a moment. */
function findFlashes(timeline: MotionTimeline): MotionFinding[] {
  return timeline.pictures.flatMap((item) => flashOf(item, timeline))
}

function flashOf(item: TimelineItem, { view, endFrame, keyframesOf }: MotionTimeline): MotionFinding[] {
  const { from, durationInFrames } = item
  const fill = parseHexColor(plainFillOf(item) ?? '')
  const lastsThroughout = from === 0 && itemEnd(item) >= endFrame
  if (lastsThroughout || !fill || labOf([fill[0], fill[1], fill[2]])[0] < FLASH_LIGHTNESS_MIN) return []
  const covered = overlapArea(layerBoxAt(item, from, view), canvasEdges(view)) / (view.width * view.height)
  if (covered < FLASH_COVER_SHARE) return []
  const keyframes = keyframesOf(item.id)
  let seen = 0
  for (let frame = 0; frame < durationInFrames; frame++) {
    if (opacityAt(item, keyframes, from + frame) > FLASH_OPACITY) seen++
  }
  if (seen === 0 || seen > FLASH_SECONDS_MAX * view.fps) return []
  const message = `a light full-frame layer flashes for ${countOf(seen, 'frame')} at ${tellTime(from, view.fps)}: it washes the picture out and strobes. Hand the beats over with a transition (beats()) instead.`
  return [{ code: 'flash', message, itemId: item.id, frame: from }]
}

function gapsBetween(spans: readonly FrameSpan[], end: number): FrameSpan[] {
  const gaps: FrameSpan[] = []
  let still = 0
  for (const [from, to] of [...mergeSpans(spans), [end, end] as FrameSpan]) {
    const until = Math.min(from, end)
    if (until > still) gaps.push([still, until])
    still = Math.max(still, to)
  }
  return gaps
}
