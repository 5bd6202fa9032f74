import { newId } from '@/base/ids'
import type { EffectEntry, MotionLayer, TextAnimator, TextItem, TimelineItem } from '../records'
import { shownTextChange, withTextChange } from '../values/text-changes'
import { type ItemPatch, patchItem } from './item-patch'
import { itemEnd } from './item-rules'
import { patchRecord } from './patch-record'
import { clipSourceTiming, shiftReverseConform, timelineFramesToSourceFrames } from './source-window'
import { clipsMeetAtCut } from './transition-rules'

/** Source frames by which two pieces may miss each other and still run on. */
const LARGEST_SOURCE_JUMP = 0.5

const CLOSING_FADE_FIELDS = ['fadeOut', 'audioFadeOut', 'audioFadeOutCurve', 'audioFadeOutCurveX'] as const

/**
 * Cuts a clip at a timeline frame strictly inside it. The left piece keeps the id; the right one is not linked
 * yet. Clips with speed keys need the source frame at the cut.
 */
export function splitClip(
  item: TimelineItem,
  frame: number,
  fps: number,
  sourceFrame?: number,
): { left: TimelineItem; right: TimelineItem } | null {
  const cut = Math.round(frame)
  if (!(cut > item.from && cut < itemEnd(item))) return null
  const frames = cut - item.from
  const originId = item.originId ?? item.id
  const source = cutSource(item, frames, fps, sourceFrame)
  const left = patchItem(item, {
    originId,
    durationInFrames: frames,
    ...source.left,
    ...(item.fadeOut !== undefined && { fadeOut: 0 }),
    ...(item.audioFadeOut !== undefined && { audioFadeOut: 0 }),
    ...(item.textMotion?.out && { textMotion: { ...item.textMotion, out: undefined } }),
  })
  const right = patchItem(continueAfter(item, frames, fps), {
    id: newId(),
    originId,
    linkedGroupId: undefined,
    alignedTo: undefined,
    from: cut,
    durationInFrames: item.durationInFrames - frames,
    ...source.right,
    ...(item.fadeIn !== undefined && { fadeIn: 0 }),
    ...(item.audioFadeIn !== undefined && { audioFadeIn: 0 }),
    ...(item.textMotion?.in && { textMotion: { ...item.textMotion, in: undefined } }),
  })
  return { left, right }
}

/** Pieces of one source, on one track, that run on without a jump. */
export function areContiguousPieces(left: TimelineItem, right: TimelineItem, fps: number): boolean {
  const sourceId = left.compositionId ?? left.mediaId
  if (!sourceId || sourceId !== (right.compositionId ?? right.mediaId)) return false
  if (!left.originId || left.originId !== right.originId || left.trackId !== right.trackId) return false
  if (!clipsMeetAtCut(itemEnd(left), right.from)) return false
  if ((left.speed ?? 1) !== (right.speed ?? 1) || !left.isReversed !== !right.isReversed) return false
  const [earlier, later] = left.isReversed ? [right, left] : [left, right]
  const span = timelineFramesToSourceFrames(
    earlier.durationInFrames,
    earlier.speed ?? 1,
    earlier.sourceFps ?? fps,
    fps,
  )
  const end = earlier.sourceEnd ?? (earlier.sourceStart ?? 0) + span
  return Math.abs(end - (later.sourceStart ?? 0)) <= LARGEST_SOURCE_JUMP
}

/** The first piece drawn out to the end of the last, with that one's source end and closing fades. */
export function joinPieces(pieces: readonly TimelineItem[]): TimelineItem {
  const inOrder = pieces.toSorted((a, b) => a.from - b.from)
  const first = inOrder[0]
  const last = inOrder.at(-1)
  if (!first || !last) throw new Error('There are no pieces to join.')
  const patch: ItemPatch = {
    durationInFrames: itemEnd(last) - first.from,
    ...(first.isReversed ? { sourceStart: last.sourceStart } : { sourceEnd: last.sourceEnd }),
    trimEnd: last.trimEnd,
  }
  for (const field of CLOSING_FADE_FIELDS) patch[field] = last[field]
  if (last.textMotion?.out) patch.textMotion = { ...first.textMotion, out: last.textMotion.out }
  return patchItem(first, patch)
}

/** The source windows of the two pieces; keys of a time remap read the whole window in both. */
function cutSource(
  item: TimelineItem,
  frames: number,
  fps: number,
  sourceFrame?: number,
): { left: ItemPatch; right: ItemPatch } {
  const playsNothing = item.sourceStart === undefined && item.type !== 'graphic'
  if (playsNothing || item.timeRemapExtrapolation) return { left: {}, right: {} }
  const { sourceStart = 0, sourceEnd } = item
  const { sourceFps = item.sourceFps ?? fps, speed } = clipSourceTiming(item)
  const toSource = (count: number) => {
    const span = timelineFramesToSourceFrames(count, item.speed ?? speed, sourceFps, fps)
    return item.type === 'graphic' ? span : Math.round(span)
  }
  if (item.isReversed) {
    const end = sourceEnd ?? sourceStart + toSource(item.durationInFrames)
    const cut = Math.max(sourceStart, sourceFrame === undefined ? end - toSource(frames) : sourceFrame + 1)
    return {
      left: { sourceStart: cut, sourceEnd: Math.max(end, cut + toSource(1)) },
      right: { sourceEnd: cut },
    }
  }
  const cut = sourceFrame ?? sourceStart + toSource(frames)
  return {
    left: { sourceStart, sourceEnd: cut },
    right: { sourceStart: cut, ...(sourceEnd !== undefined && { sourceEnd: Math.max(cut, sourceEnd) }) },
  }
}

/** The item with all that runs in time led on from a cut, as its keys are led on by `shiftItemKeyframes`. */
function continueAfter(item: TimelineItem, frames: number, fps: number): TimelineItem {
  const shift = <Timed extends { frame: number }>(entry: Timed): Timed => ({
    ...entry,
    frame: entry.frame - frames,
  })
  const text = item.type === 'text' ? continueText(item, frames, fps) : item
  const { groupStates, motionLayers, effects } = item
  return patchItem(text, {
    ...shiftReverseConform(item, frames),
    ...(groupStates && { groupStates: { ...groupStates, changes: groupStates.changes.map(shift) } }),
    ...(motionLayers && { motionLayers: motionLayers.map((layer) => continueMotion(layer, shift)) }),
    ...(effects?.some((entry) => entry.audioPulse) && {
      effects: effects.map((entry) => continuePulse(entry, shift)),
    }),
  })
}

type ShiftKey = <Timed extends { frame: number }>(entry: Timed) => Timed

function continueMotion(layer: MotionLayer, shift: ShiftKey): MotionLayer {
  return {
    ...layer,
    tracks: layer.tracks.map((track) => ({ ...track, keyframes: track.keyframes.map(shift) })),
  }
}

function continuePulse(entry: EffectEntry, shift: ShiftKey): EffectEntry {
  if (!entry.audioPulse) return entry
  return { ...entry, audioPulse: { ...entry.audioPulse, beats: entry.audioPulse.beats.map(shift) } }
}

/** Its own words are those shown at the cut. */
function continueText(item: TextItem, frames: number, fps: number): TextItem {
  const shown = withTextChange(item, shownTextChange(item, frames))
  const later = item.textChanges?.filter((change) => change.frame > frames)
  return patchRecord<TextItem>(shown, {
    textChanges: later?.length
      ? later.map((change) => ({ ...change, frame: change.frame - frames }))
      : undefined,
    ...(item.textAnimators && {
      textAnimators: item.textAnimators.map((animator) => continueAnimator(animator, frames, fps)),
    }),
  })
}

function continueAnimator(animator: TextAnimator, frames: number, fps: number): TextAnimator {
  return {
    ...animator,
    selectors: animator.selectors.map((selector) => {
      if (selector.type === 'stagger' && selector.anchor !== 'end') {
        return { ...selector, startFrame: selector.startFrame - frames }
      }
      if (selector.type !== 'wiggly') return selector
      const turns = (frames / fps) * selector.wigglesPerSecond
      return { ...selector, temporalPhase: selector.temporalPhase + turns * 360 }
    }),
  }
}
