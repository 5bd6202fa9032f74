import { newId } from '@/base/ids'
import type { TimelineItem } from '../records'
import { type ItemPatch, patchItem } from './item-patch'
import { itemEnd } from './item-rules'
import { startLater } from './later-starts'
import { playedTiming, sourceWindowPatch, timelineFramesToSourceFrames } from './source-window'
import { clipsMeetAtCut } from './transition-rules'

/** Source frames by which two pieces may miss each other and still run on. */
const LARGEST_SOURCE_JUMP = 0.5

const CLOSING_FADE_FIELDS = ['fadeOut', 'audioFadeOut', 'audioFadeOutCurve', 'audioFadeOutCurveX'] as const

export type JoinObstacle =
  'not-adjoining' | 'not-alike' | 'not-forward' | 'not-pieces' | 'other-source' | 'other-track'

export interface ClipPieces {
  left: TimelineItem
  right: TimelineItem
}

/**
 * Cuts a clip at a timeline frame strictly inside it. The left piece keeps the id; the right one is not linked
 * yet. Clips with speed keys need the source frame at the cut.
 */
export function splitClip(
  item: TimelineItem,
  frame: number,
  fps: number,
  sourceFrame?: number,
): ClipPieces | null {
  const cut = Math.round(frame)
  if (!(cut > item.from && cut < itemEnd(item))) return null
  const frames = cut - item.from
  const originId = item.originId ?? item.id
  const source = cutSource(item, frames, fps, sourceFrame)
  const left = patchItem(endEarlier(item, frames, fps), {
    originId,
    durationInFrames: frames,
    ...source.left,
  })
  const right = patchItem(startLater(item, frames, fps, 'cut'), {
    id: newId(),
    originId,
    linkedGroupId: undefined,
    alignedTo: undefined,
    from: cut,
    durationInFrames: item.durationInFrames - frames,
    ...source.right,
    ...(item.fadeIn !== undefined && { fadeIn: 0 }),
    ...(item.audioFadeIn !== undefined && { audioFadeIn: 0 }),
  })
  return { left, right }
}

/** Another piece of the same layer. */
export function isPieceOf(item: TimelineItem, clip: TimelineItem): boolean {
  return item.id !== clip.id && item.type === clip.type && item.originId === (clip.originId ?? clip.id)
}

/** Pieces of one source, on one track, that run on without a jump. */
export function areContiguousPieces(left: TimelineItem, right: TimelineItem, fps: number): boolean {
  return findJoinObstacle(left, right, fps) === undefined
}

/** What keeps two clips from being one again. */
export function findJoinObstacle(
  left: TimelineItem,
  right: TimelineItem,
  fps: number,
): JoinObstacle | undefined {
  return left.trackId === right.trackId ? findBreak(left, right, fps) : 'other-track'
}

/** What keeps a clip from going on in another, on whichever track that lies. */
export function findBreak(left: TimelineItem, right: TimelineItem, fps: number): JoinObstacle | undefined {
  if (left.type !== right.type) return 'other-track'
  const sourceId = left.compositionId ?? left.mediaId
  if (!sourceId || sourceId !== (right.compositionId ?? right.mediaId)) return 'other-source'
  if (!clipsMeetAtCut(itemEnd(left), right.from) || !runsOn(left, right, fps)) return 'not-adjoining'
  if (!left.isReversed !== !right.isReversed) return 'not-forward'
  const isPaced = (left.speed ?? 1) === (right.speed ?? 1)
  if (!isPaced || left.timeRemapExtrapolation !== right.timeRemapExtrapolation) return 'not-alike'
  return left.originId && left.originId === right.originId ? undefined : 'not-pieces'
}

function runsOn(left: TimelineItem, right: TimelineItem, fps: number): boolean {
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

/** The item without what belongs to its end, for a piece that ends with a cut. */
function endEarlier(item: TimelineItem, frames: number, fps: number): TimelineItem {
  const { fadeOut, audioFadeOut } = item
  return patchItem(item, {
    ...(fadeOut !== undefined && { fadeOut: 0 }),
    ...(audioFadeOut !== undefined && { audioFadeOut: 0 }),
    ...(item.type === 'subtitle' && { cues: item.cues.filter((cue) => cue.startSeconds < frames / fps) }),
  })
}

/** The source windows of the two pieces. */
function cutSource(
  item: TimelineItem,
  frames: number,
  fps: number,
  sourceFrame?: number,
): { left: ItemPatch; right: ItemPatch } {
  if (item.sourceStart === undefined && item.type !== 'graphic') return { left: {}, right: {} }
  const { sourceStart, sourceFps = fps, speed, ...timing } = playedTiming(item)
  const toSource = (count: number) => timelineFramesToSourceFrames(count, speed, sourceFps, fps)
  if (item.isReversed) {
    const end = timing.sourceEnd ?? sourceStart + toSource(item.durationInFrames)
    // Speed keys may run on past the window.
    const cut = sourceFrame === undefined ? Math.max(sourceStart, end - toSource(frames)) : sourceFrame + 1
    return {
      left: sourceWindowPatch(item, cut, Math.max(end, cut + toSource(1))),
      right: sourceWindowPatch(item, Math.min(sourceStart, sourceFrame ?? sourceStart), cut),
    }
  }
  const cut = sourceFrame ?? sourceStart + toSource(frames)
  const end = item.sourceEnd === undefined ? undefined : Math.max(cut, item.sourceEnd)
  return { left: sourceWindowPatch(item, sourceStart, cut), right: sourceWindowPatch(item, cut, end) }
}
