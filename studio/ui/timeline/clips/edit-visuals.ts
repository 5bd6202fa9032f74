/*
 * Works out what is drawn around a clip during an edit, with one function for trims, ripples and
 * rolls and one each for stretch, slide and slip. Each takes the reach of the edit from the stored
 * item, in frames, and converts it to timeline pixels through the given scale. The moving edges
 * come from the current drawing position instead, so the box stays put while the edges travel
 * inside it. Nothing here reads or writes a store.
 */
import { itemEnd } from '@/document/core/item-rules'
import { sourceFramesToTimelineFrames, timelineFramesToSourceFrames } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import { fitRateStretch, rateStretchDurationRange } from '@/editing/clips/clip-modes'
import { clampSlipDelta } from '@/editing/clips/edit-limits'
import type { Edge } from '@/editing/records'
import type { EditLimits } from './edit-limits'

export type ToolOperationMode = 'trim' | 'ripple' | 'rolling' | 'stretch' | 'slide' | 'slip'

/** What is drawn around a clip while it is edited; pixels of the timeline. */
export interface ToolOperationVisual {
  mode: ToolOperationMode
  /** How far the edit can go; null where nothing bounds it. */
  boxLeftPx: number | null
  /**
   * Null together with the left side; the list of limits is empty then.
   */
  boxWidthPx: number | null
  limitEdgePositionsPx: number[]
  /**
   * One entry for a held edge, two where the whole clip or its content moves; the constraint
   * states use the same order.
   */
  edgePositionsPx: number[]
  /** For each moving edge, whether it is held at its limit. */
  edgeConstraintStates: boolean[]
  constrained: boolean
}

interface EditedClip {
  /**
   * As stored, not as previewed; the reach would otherwise shift with the drag.
   */
  item: TimelineItem
  frameToPixels(frame: number): number
  constrained: boolean
  /** Where the clip is drawn now. */
  currentLeftPx: number
  currentRightPx: number
}

export function trimVisual({
  item,
  limits: { min, max },
  handle,
  isRollingEdit,
  isRippleEdit,
  ...clip
}: EditedClip & {
  limits: EditLimits
  handle: Edge
  isRollingEdit: boolean
  isRippleEdit: boolean
}): ToolOperationVisual {
  // The limits count from the stored edges, so these must not come from the current pixels.
  const start = item.from
  const end = itemEnd(item)
  const edge = handle === 'start' ? start : end
  const edgePx = handle === 'start' ? clip.currentLeftPx : clip.currentRightPx
  const withEdge = (mode: ToolOperationMode, moving = edgePx) => ({
    mode,
    constrained: clip.constrained,
    edgePositionsPx: [moving],
    edgeConstraintStates: [clip.constrained],
  })
  // Only the cut moves in a roll, so the box spans the way of the cut and not the clip: an end at
  // 200 with limits -20 and 30 gives 180 to 230.
  if (isRollingEdit) return { ...withEdge('rolling'), ...boxOf(clip, edge + min, edge + max) }
  // The clip keeps its place and its length changes at the far end, so that end is drawn as the
  // moving one. A positive amount shortens the clip, hence the subtraction: -20 and 30 on an end
  // at 200 give limits of 220 and 170.
  if (isRippleEdit && handle === 'start') {
    return {
      ...withEdge('ripple', clip.currentRightPx),
      ...boxOf(clip, start, end - min, [end - max, end - min]),
    }
  }
  const limitEdges = [edge + min, edge + max]
  // The box covers the whole stored clip plus what it can gain; the marks alone show how far it
  // can shrink. A start at 100 with -20 and 30 gives a box from 80 to the clip's end, with marks
  // at 80 and 130.
  return {
    ...withEdge(isRippleEdit ? 'ripple' : 'trim'),
    ...(handle === 'start'
      ? boxOf(clip, Math.min(start, start + min), end, limitEdges)
      : boxOf(clip, start, Math.max(end, end + max), limitEdges)),
  }
}

export function stretchVisual({
  item,
  fps,
  handle,
  ...clip
}: EditedClip & { fps: number; handle: Edge }): ToolOperationVisual {
  const visual = {
    mode: 'stretch' as const,
    constrained: clip.constrained,
    edgePositionsPx: [handle === 'start' ? clip.currentLeftPx : clip.currentRightPx],
    edgeConstraintStates: [clip.constrained],
  }
  const source = stretchSourceWindow(item, fps)
  // A looping picture can fill any length, so its stretch has no box, just like an item without a
  // source.
  if (!source || source.isLoopingMedia) return { ...visual, ...NO_BOX }
  const { max } = rateStretchDurationRange(
    source.sourceDuration,
    item.isReversed === true,
    source.sourceFps,
    fps,
  )
  // The upper end of the range is passed through the same fit as a stretch, so the box shows a
  // length that the fit yields.
  const longest = fitRateStretch(source.sourceDuration, max, source.sourceFps, fps).duration
  const start = item.from
  const end = itemEnd(item)
  // The edge opposite the handle is the fixed one from which the longest length is measured. The
  // stored clip stays inside the box even if it is longer than that.
  return {
    ...visual,
    ...(handle === 'start'
      ? boxOf(clip, Math.min(start, end - longest), end)
      : boxOf(clip, start, Math.max(end, start + longest))),
  }
}

export function slideVisual({
  item,
  limits: { min, max },
  constraintEdge,
  ...clip
}: EditedClip & { limits: EditLimits; constraintEdge: Edge | null }): ToolOperationVisual {
  const start = item.from
  const end = itemEnd(item)
  // The box runs from the earliest start to the latest end: a clip from 100 to 200 with limits -20
  // and 30 gets 80 to 230.
  return {
    ...bothEdges('slide', clip, constraintEdge),
    ...boxOf(clip, Math.min(start, start + min), Math.max(end, end + max)),
  }
}

/** The box shows how much source lies beyond each end. */
export function slipVisual({
  item,
  fps,
  constraintEdge,
  ...clip
}: EditedClip & { fps: number; constraintEdge: Edge | null }): ToolOperationVisual {
  const visual = bothEdges('slip', clip, constraintEdge)
  const { sourceStart = 0, sourceEnd, sourceDuration, sourceFps = fps, speed = 1 } = item
  const plays = item.type === 'video' || item.type === 'audio' || item.type === 'composition'
  // The room beyond the ends can only be told with both the end of the window and the length of
  // the source.
  if (!plays || sourceEnd === undefined || sourceDuration === undefined) return { ...visual, ...NO_BOX }
  // Asks the clamp for a shift by the whole source and takes what it lets through as the room on
  // that side. With a window of 20 to 120 in 160 frames that is 20 and 40, or 10 and 20 on the
  // timeline at double speed.
  const roomFor = (delta: number) => {
    const frames = Math.abs(clampSlipDelta(sourceStart, sourceEnd, sourceDuration, delta))
    return sourceFramesToTimelineFrames(frames, speed, sourceFps, fps)
  }
  return {
    ...visual,
    ...boxOf(clip, item.from - roomFor(-sourceDuration), itemEnd(item) + roomFor(sourceDuration)),
  }
}

/** The source that a stretch spreads over the clip; null for what has none. */
export function stretchSourceWindow(
  item: TimelineItem,
  fps: number,
): { sourceDuration: number; sourceFps: number; isLoopingMedia: boolean } | null {
  // Among images only those whose label ends in .gif, in any case, have something to stretch.
  const isLoopingMedia = item.type === 'image' && item.label.toLowerCase().endsWith('.gif')
  const plays = item.type === 'video' || item.type === 'audio' || item.type === 'composition'
  if (!plays && !isLoopingMedia) return null
  const { sourceStart = 0, sourceEnd, sourceDuration, sourceFps = fps, speed = 1 } = item
  const end = sourceEnd ?? sourceDuration
  // If neither a window end nor a source length is known, the source frames are derived from what
  // the clip plays now at its speed.
  const frames =
    end === undefined
      ? timelineFramesToSourceFrames(item.durationInFrames, speed, sourceFps, fps)
      : end - sourceStart
  // At least one frame, so that an empty or inverted window gives no zero or negative length.
  return { sourceDuration: Math.max(1, frames), sourceFps, isLoopingMedia }
}

/**
 * Shared by all visuals without a box, including its array, so the result must not be changed in
 * place.
 */
const NO_BOX = { boxLeftPx: null, boxWidthPx: null, limitEdgePositionsPx: [] }

/** Without limits of their own the edges of the box are the limits. */
function boxOf(
  { frameToPixels }: Pick<EditedClip, 'frameToPixels'>,
  start: number,
  end: number,
  limitEdges: readonly number[] = [start, end],
) {
  // The limit marks are rounded to whole pixels while the box keeps its fractions, so the two may
  // differ by up to half a pixel.
  const boxLeftPx = frameToPixels(start)
  return {
    boxLeftPx,
    boxWidthPx: frameToPixels(end) - boxLeftPx,
    limitEdgePositionsPx: limitEdges.map((frame) => Math.round(frameToPixels(frame))),
  }
}

function bothEdges(
  mode: ToolOperationMode,
  { constrained, currentLeftPx, currentRightPx }: Omit<EditedClip, 'item'>,
  constraintEdge: Edge | null,
) {
  return {
    mode,
    constrained,
    edgePositionsPx: [currentLeftPx, currentRightPx],
    edgeConstraintStates: [constraintEdge === 'start', constraintEdge === 'end'],
  }
}
