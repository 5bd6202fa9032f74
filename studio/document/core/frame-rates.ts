import type { ItemKeyframes, Marker, TimelineItem, Transition } from '../records'
import type { Fields } from '../values/stored-fields'
import { type ItemPatch, patchItem } from './item-patch'
import { itemEnd } from './item-rules'
import { moveSpans } from './keyframe-lanes'
import {
  clipSourceTiming,
  isLimitedBySource,
  sourceWindowPatch,
  timelineFramesToSourceFrames,
} from './source-window'

/** What of a clip runs in frames of its timeline; everything else counts seconds or frames of a source. */
const TIMED_FIELDS = [
  ...['textMotion', 'textAnimators', 'textChanges', 'groupStates', 'motionLayers', 'motionModifiers'],
  ...['effects', 'ownership', 'alignedTo', 'reverseConformLocalStart', 'ageAtStart'],
] as const

const FRAME_KEY =
  /^(?:frame|unitFrames|reverseConformLocalStart|ageAtStart|(?:duration|offset|before|behind|stagger|delay|phase|timeOffset)Frames|(?:at|start|capture)Frame)$/

/** Free values, where a name says nothing of frames. */
const VALUES = new Set(['params', 'agentValue', 'layers'])

/** The clip for a timeline of `ratio` times as many frames a second: it begins, moves and ends at the same moments. */
export function itemAtFrameRate(item: TimelineItem, ratio: number, formerFps: number): TimelineItem {
  const from = Math.round(item.from * ratio)
  const patch: ItemPatch = {
    from,
    durationInFrames: Math.max(1, Math.round(itemEnd(item) * ratio) - from),
    ...(item.sourceStart !== undefined && sourceLater(item, from / ratio - item.from, formerFps)),
    ...(item.sourceStart !== undefined &&
      item.type !== 'graphic' && { sourceFps: item.sourceFps ?? formerFps }),
  }
  const timed = Object.fromEntries(
    TIMED_FIELDS.flatMap((field) => {
      const value = (item as TimelineItem & Fields)[field]
      return value === undefined ? [] : [[field, scaleFrames(value, ratio, field)]]
    }),
  )
  return patchItem(item, { ...patch, ...timed })
}

/** Where a clip begins that many frames later, its source goes on: cut pieces would jump there, and lose their sound. */
function sourceLater(item: TimelineItem, frames: number, fps: number): ItemPatch {
  if (!isLimitedBySource(item)) return {}
  const { sourceStart, sourceEnd, sourceFps = fps, speed } = clipSourceTiming(item)
  // A faster clip shows the frame that it begins with: one from before its start would flash up.
  const shown = speed > 1 ? Math.max(frames, 0) : frames
  const moved = timelineFramesToSourceFrames(shown, speed, sourceFps, fps)
  if (!item.isReversed) return sourceWindowPatch(item, Math.max(0, sourceStart + moved), sourceEnd)
  return sourceEnd === undefined ? {} : sourceWindowPatch(item, sourceStart, sourceEnd - moved)
}

export function keyframesAtFrameRate(container: ItemKeyframes, ratio: number): ItemKeyframes {
  return {
    ...scaleFrames(container, ratio),
    ...(container.behaviours && { behaviours: moveSpans(container.behaviours, (frame) => frame * ratio) }),
  }
}

export function transitionAtFrameRate(transition: Transition, ratio: number): Transition {
  return {
    ...transition,
    durationInFrames: Math.max(1, Math.round(transition.durationInFrames * ratio)),
  }
}

export function markerAtFrameRate(marker: Marker, ratio: number): Marker {
  const scaled = <Fields extends { durationInFrames?: number }>(fields: Fields): Fields => ({
    ...fields,
    ...(fields.durationInFrames !== undefined && {
      durationInFrames: Math.max(1, Math.round(fields.durationInFrames * ratio)),
    }),
  })
  return {
    ...scaled(marker),
    frame: Math.round(marker.frame * ratio),
    ...(marker.clipOffset !== undefined && { clipOffset: Math.round(marker.clipOffset * ratio) }),
    ...(marker.triggers && { triggers: marker.triggers.map(scaled) }),
  }
}

function scaleFrames<Value>(value: Value, ratio: number, key = ''): Value {
  if (typeof value === 'number') return (FRAME_KEY.test(key) ? value * ratio : value) as Value
  if (typeof value !== 'object' || value === null || VALUES.has(key)) return value
  if (Array.isArray(value)) return value.map((entry) => scaleFrames(entry, ratio, key)) as Value
  return Object.fromEntries(
    Object.entries(value).map(([field, content]) => [field, scaleFrames(content, ratio, field)]),
  ) as Value
}
