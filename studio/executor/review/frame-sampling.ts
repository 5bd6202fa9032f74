import { lengthInFrames } from '@/base/seconds-to-frames'
import { itemEnd } from '@/document/core/item-rules'
import { propertyTracks } from '@/document/core/keyframe-lanes'
import { buildTransitionWindows } from '@/document/core/transition-rules'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { nestedLayerEntries } from '../perception/composition-instances'
import { changingSpans, type FrameSpan, mergeSpans, stillFrameOf } from '../perception/layer-motion'
import type { ReviewTimeline } from '../records'

/** A frame worth looking at: a beat at rest, a move in mid-flight, or an end of the video. */
export interface SampledFrame {
  frame: number
  why: 'rest' | 'move' | 'start' | 'end' | 'held'
}

/** A longer change is a drift, not a move. */
const MOVE_SPAN_SECONDS = 1
const MIN_REST_FRAMES = 3
const UNSEEN_TYPES = ['audio', 'camera', 'light']

/** The frames that stand for the whole video, in order. */
export function sampleReviewFrames(view: ReviewTimeline, limit = 16): SampledFrame[] {
  const last = pictureEnd(view) - 1
  if (last < 0) return []
  const { fps } = view
  const spans = motionSpans(view)
  const sampled: SampledFrame[] = []
  const addRest = (from: number, to: number) => {
    if (to - from < MIN_REST_FRAMES) return
    sampled.push({ frame: Math.floor((from + to) / 2), why: 'rest' })
    if (to - from > MOVE_SPAN_SECONDS * fps) sampled.push({ frame: to - MIN_REST_FRAMES, why: 'rest' })
  }
  let cursor = 0
  for (const [start, end] of spans) {
    addRest(cursor, start)
    sampled.push({ frame: Math.round((start + end) / 2), why: 'move' })
    cursor = end
  }
  if (spans.length > 0) addRest(cursor, last)
  else {
    const step = lengthInFrames(2, fps)
    for (let frame = Math.round(fps); frame < last; frame += step) sampled.push({ frame, why: 'rest' })
  }
  sampled.push({ frame: last, why: 'end' })
  if (spans[0]?.[0] === 0) sampled.push({ frame: 0, why: 'start' })

  const byFrame = new Map(sampled.map((entry) => [entry.frame, entry]))
  return thinOut([...byFrame.values()], limit).sort((a, b) => a.frame - b.frame)
}

/** For the texts that none of these frames shows at rest, frames that do. */
export function missedTextFrames(view: ReviewTimeline, sampled: readonly SampledFrame[]): number[] {
  const rests = sampled.filter(({ why }) => why !== 'move').map(({ frame }) => frame)
  const missed: number[] = []
  const texts = reviewedLayers(view).filter(({ item }) => item.type === 'text')
  for (const { item, keyframes } of texts.sort((a, b) => itemEnd(a.item) - itemEnd(b.item))) {
    const { from, durationInFrames } = item
    const last = missed.at(-1) ?? -1
    if ([...rests, last].some((frame) => frame >= from && frame < itemEnd(item))) continue
    missed.push(from + (stillFrameOf(keyframes, durationInFrames) ?? Math.floor(durationInFrames / 2)))
  }
  return missed
}

/** The timeline frames in which something moves, merged and in order. */
export function motionSpans(view: ReviewTimeline): FrameSpan[] {
  const { fps, items, transitions } = view
  const layers = reviewedLayers(view)
  const changes = buildTransitionWindows(transitions, new Map(items.map((item) => [item.id, item])))
  const spans = [
    ...layers.flatMap(({ item, keyframes: container }) => layerSpans(item, container, fps)),
    ...changes.map(({ startFrame, endFrame }): FrameSpan => [startFrame, endFrame]),
  ]
  return mergeSpans(spans.filter(([start, end]) => end - start < MOVE_SPAN_SECONDS * fps))
}

/** The frame after the last one that shows something. */
export function pictureEnd({ items }: Pick<ReviewTimeline, 'items'>): number {
  return Math.max(0, ...items.filter((item) => !UNSEEN_TYPES.includes(item.type)).map(itemEnd))
}

/** Layers with a picture of their own. */
export function isReviewed({ hidden, type }: TimelineItem): boolean {
  return !hidden && !UNSEEN_TYPES.includes(type)
}

/** So many entries of a list, spread over it. */
export function pickEvenly<Entry>(entries: readonly Entry[], count: number): Entry[] {
  const place = (index: number) => Math.floor((index * count) / entries.length)
  return count >= entries.length
    ? [...entries]
    : entries.filter((_, index) => place(index) !== place(index - 1))
}

/** Those of compound clips too, at the frames of the timeline. */
function reviewedLayers({ items, keyframes, compositionById }: ReviewTimeline) {
  const keyframesById = new Map(keyframes.map((container) => [container.itemId, container]))
  return [
    ...items.map((item) => ({ item, keyframes: keyframesById.get(item.id) })),
    ...nestedLayerEntries(items, compositionById),
  ].filter(({ item }) => isReviewed(item))
}

/** Keys, fades and text motion of one layer, inside its own span. */
function layerSpans(item: TimelineItem, keyframes: ItemKeyframes | undefined, fps: number): FrameSpan[] {
  const end = itemEnd(item)
  const { fadeIn = 0, fadeOut = 0, textMotion } = item
  const spans: FrameSpan[] = [
    ...propertyTracks(keyframes)
      .flatMap((lane) => changingSpans(lane.keyframes))
      .map(([from, to]): FrameSpan => [item.from + from, item.from + to]),
    [item.from, item.from + fadeIn * fps],
    [end - fadeOut * fps, end],
    [item.from, item.from + (textMotion?.in?.durationFrames ?? 0)],
    [end - (textMotion?.out?.durationFrames ?? 0), end],
  ]
  return spans
    .map(([from, to]): FrameSpan => [Math.max(item.from, from), Math.min(end, to)])
    .filter(([from, to]) => to > from)
}

/** Moves go first. */
function thinOut(sampled: SampledFrame[], limit: number): SampledFrame[] {
  if (sampled.length <= limit) return sampled
  const moves = sampled.filter(({ why }) => why === 'move')
  const others = sampled.filter(({ why }) => why !== 'move')
  return others.length >= limit
    ? pickEvenly(others, limit)
    : [...others, ...pickEvenly(moves, limit - others.length)]
}
