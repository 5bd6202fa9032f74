/*
 * Reports stretches where nothing happens, frames that show only the background, and light
 * surfaces that flash up. The first two work by subtraction: the spans in which something happens
 * or shows are collected, and the gaps between them are held against a limit. What shows is
 * gathered through nested compositions too, with their frames mapped back to the outer timeline.
 * Flashes are judged layer by layer, by fill, covered area and visible time.
 */
import type { VideoKind } from '@quobrix/agent-core/records'
import { counted } from '@quobrix/agent-core/wording/counted'
import { labOf, parseHexColor } from '@/base/color'
import { itemEnd } from '@/document/core/item-rules'
import { buildTransitionWindows } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import { plainFillOf } from '../../perception/backdrops'
import { canvasEdges, overlapArea } from '../../perception/layer-edges'
import { type FrameSpan, mergeSpans } from '../../perception/layer-motion'
import type { ReviewTimeline } from '../../records'
import { tellTime } from '../wording'
import { timelineMotionWindows } from './activity'
import { isBackground, layerBoxAt, nestedPace, nestedView, readMotionTimeline } from './motion-timeline'
import { visibleSpans } from './opacity'
import type { MotionFinding, MotionTimeline } from './records'

/**
 * Compositions nested deeper are not opened and count as content for as long as they are visible.
 * The limit also ends the recursion when compositions contain each other.
 */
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
  // Only the limit within the video depends on its kind; the hold at the end is the same for all.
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
    // A gap that reaches the last frame is judged as the closing hold, with its own limit. At 30
    // fps a promo may stand still for 75 frames in the middle and 90 at the end; one frame more is
    // reported. With no motion at all, the whole video is one such final gap.
    const isFinal = end >= endFrame
    if (end - start <= (isFinal ? finalHold : deadAir) * fps) return []
    // Gaps end exclusively and `toFrame` is the last still frame: 60–150 becomes 60 to 149.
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
  return emptySpans(view, endFrame)
    .filter(([start, end]) => end - start >= BACKGROUND_FRAMES_MIN)
    .map(([frame, end]) => {
      const message = `${counted(end - frame, 'frame')} from ${tellTime(frame, view.fps)} show only the background. Start the next element during the transition, or open on it, so no frame is empty.`
      return { code: 'background_only', message, frame }
    })
}

/** The frames that show nothing but the background. */
export function emptySpans(view: ReviewTimeline, endFrame: number): FrameSpan[] {
  return gapsBetween(contentSpans(view), endFrame)
}

/** The whole frames that show any layer beyond the background; they may overlap. */
function contentSpans(view: ReviewTimeline, depth = 0): FrameSpan[] {
  const { pictures, keyframesOf, itemById } = readMotionTimeline(view)
  const changes = buildTransitionWindows(view.transitions, itemById)
  // In a transition both clips are drawn, so the incoming one counts from the start of the window
  // and the outgoing one to its end, whatever their own edges say. Without this, the overlap could
  // pass for empty frames.
  const entering = new Map(changes.map(({ rightClip, startFrame }) => [rightClip.id, startFrame]))
  const leaving = new Map(changes.map(({ leftClip, endFrame }) => [leftClip.id, endFrame]))
  return pictures.flatMap((item) => {
    if (isBackground(item, view)) return []
    const shown: FrameSpan = [entering.get(item.id) ?? item.from, leaving.get(item.id) ?? itemEnd(item)]
    const spans = visibleSpans(item, keyframesOf(item.id), shown)
    const inner = depth < MAX_DEPTH ? nestedView(item, view) : undefined
    // No inner view means a plain layer, or one at the depth limit: its visible time counts whole.
    if (!inner) return spans
    const pace = nestedPace(item, inner, view)
    // Undoes trim and speed. A composition at frame 100 with a source start of 20 and a pace of 2
    // shows its frame 60 at 100 + (60 − 20) / 2 = 120.
    const toOuter = (frame: number) => Math.ceil(item.from + (frame - (item.sourceStart ?? 0)) / pace)
    const inside = mergeSpans(contentSpans(inner, depth + 1))
    // Keeps the overlap of when the composition is visible and when something shows inside it, so
    // an empty stretch within it is empty on the outer timeline as well.
    return spans.flatMap(([start, end]) =>
      inside
        .map(([from, to]): FrameSpan => [Math.max(start, toOuter(from)), Math.min(end, toOuter(to))])
        .filter(([from, to]) => from < to),
    )
  })
}

/** Light surfaces that fill the frame for a moment. */
function findFlashes(timeline: MotionTimeline): MotionFinding[] {
  return timeline.pictures.flatMap((item) => flashOf(item, timeline))
}

function flashOf(item: TimelineItem, { view, endFrame, keyframesOf }: MotionTimeline): MotionFinding[] {
  const { from } = item
  const fill = parseHexColor(plainFillOf(item) ?? '')
  // A layer that spans the whole video is a backdrop, however light it is.
  const lastsThroughout = from === 0 && itemEnd(item) >= endFrame
  if (lastsThroughout || !fill || labOf([fill[0], fill[1], fill[2]])[0] < FLASH_LIGHTNESS_MIN) return []
  // Measured at the layer's first frame only; a surface that grows to full size later is not
  // judged by that size.
  const covered = overlapArea(layerBoxAt(item, from, view), canvasEdges(view)) / (view.width * view.height)
  if (covered < FLASH_COVER_SHARE) return []
  const spans = visibleSpans(item, keyframesOf(item.id), undefined, FLASH_OPACITY)
  // Separate visible stretches are added up, so the limit applies to their sum. At 30 fps it is
  // 7.5 frames: 7 are a flash, 8 are a surface that stays.
  const seen = spans.reduce((frames, [start, end]) => frames + end - start, 0)
  if (seen === 0 || seen > FLASH_SECONDS_MAX * view.fps) return []
  const message = `a light full-frame layer flashes for ${counted(seen, 'frame')} at ${tellTime(from, view.fps)}: it washes the picture out and strobes. Hand the beats over with a transition (beats()) instead.`
  return [{ code: 'flash', message, itemId: item.id, frame: from }]
}

export function gapsBetween(spans: readonly FrameSpan[], end: number): FrameSpan[] {
  const gaps: FrameSpan[] = []
  let still = 0
  // The empty span at `end` closes the last gap. Spans 10–20 and 30–40 with an end of 50 give
  // 0–10, 20–30 and 40–50, and no spans at all give one gap from 0 to the end. The walk relies on
  // the spans being in order.
  for (const [from, to] of [...mergeSpans(spans), [end, end] as FrameSpan]) {
    const until = Math.min(from, end)
    if (until > still) gaps.push([still, until])
    still = Math.max(still, to)
  }
  return gaps
}
