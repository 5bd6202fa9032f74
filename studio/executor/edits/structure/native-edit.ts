/*
 * Holds the outcome of a native edit against its plan, and refuses on a mismatch. One check pairs
 * every resulting clip with a planned span and yields the receipt; another compares snapshots from
 * before and after for changes outside the touched clips. Both rest on throwing while the edit is
 * still open, as that is what takes it back. The comparison heeds the order of keys, for which
 * sortedFields offers items in one fixed order.
 */
import { itemEnd } from '@/document/core/item-rules'
import { clipSourceTiming, timelineFramesToSourceFrames } from '@/document/core/source-window'
import { tracksInOrder } from '@/document/core/tracks'
import type { EditorSnapshot, TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { refuseInvalid } from '../../core/errors'
import type { KeptSpan } from './kept-spans'

/** A clip that was cut or moved, as the receipt tells it. */
interface ClipSegment {
  originalItemId: string
  /**
   * Same as originalItemId where the piece kept the clip's id.
   */
  itemId: string
  trackId: string
  /**
   * Counted on the timeline after the edit.
   */
  fromFrame: number
  durationFrames: number
}

/** Source frames; a cut through other rates is rounded. */
const SOURCE_ROUNDING = 1

/** Holds the clips against the planned spans, inside the edit: a refusal takes it back. */
export function verifyNativeEdit(
  spans: readonly KeptSpan[],
  after: readonly TimelineItem[],
  fps: number,
): ClipSegment[] {
  // Clips that follow another are left out here because keptSpans makes no spans for them;
  // otherwise the counts could not agree.
  const left = new Set(after.filter((item) => !followsItsClip(item)))
  if (left.size !== spans.length) {
    refuseInvalid('The native edit changed an unplanned number of clips. The whole batch was rolled back.')
  }
  return spans.flatMap((span) => {
    const item = [...left].find((candidate) => carriesSpan(candidate, span, fps))
    if (!item) {
      return refuseInvalid(
        'The native edit did not preserve a reviewed clip or source range. The entire batch was rolled back.',
      )
    }
    // A matched clip is taken out so that it cannot answer for a second span. With equal counts at
    // the start, every clip ends up matched exactly once.
    left.delete(item)
    // An uncut clip that stayed put is checked but not reported. The first piece of a cut clip is
    // reported even if its start is unchanged.
    if (!span.split && item.from === span.original.from) return []
    const { id: itemId, trackId, from: fromFrame, durationInFrames: durationFrames } = item
    return [{ originalItemId: span.original.id, itemId, trackId, fromFrame, durationFrames }]
  })
}

/** Refuses an edit that touched more than the clips it was reviewed for. */
export function checkNoUnreviewedChange(
  before: EditorSnapshot,
  after: EditorSnapshot,
  touchedIds: ReadonlySet<string>,
): void {
  // Only the earlier tracks are sorted, so the later ones must already lie in track order.
  if (!deepEqualOrdered(tracksInOrder(before.tracks), after.tracks)) {
    refuseInvalid('The edit changed an unreviewed track. The batch was rolled back.')
  }
  const present = new Set(after.items.map(({ id }) => id))
  // Keyframes may vanish along with their clip. Any added to a new piece count as a change and are
  // refused.
  const kept = before.keyframes.filter(({ itemId }) => present.has(itemId))
  if (!deepEqualOrdered(kept, after.keyframes)) {
    refuseInvalid('The edit changed unreviewed animation. The batch was rolled back.')
  }
  // Gathered from the earlier snapshot alone, so a transition that the edit creates under a new id
  // is refused as unrelated.
  const touching = new Set(
    before.transitions
      .filter(({ leftClipId, rightClipId }) => touchedIds.has(leftClipId) || touchedIds.has(rightClipId))
      .map(({ id }) => id),
  )
  const others = ({ transitions }: EditorSnapshot) => transitions.filter(({ id }) => !touching.has(id))
  if (!deepEqualOrdered(others(before), others(after))) {
    refuseInvalid('The edit changed an unrelated transition. The batch was rolled back.')
  }
  // The asset organization is compared by identity: an equal but rebuilt object counts as changed.
  const isSameProject =
    deepEqualOrdered(before.compositions, after.compositions) &&
    before.assetOrganization === after.assetOrganization
  if (!isSameProject) refuseInvalid('The edit changed unreviewed project content. The batch was rolled back.')
}

/** The order of keys counts; a key without a value counts as none. */
export function deepEqualOrdered(a: unknown, b: unknown): boolean {
  // Shared references end the walk early, and NaN equals itself.
  if (Object.is(a, b)) return true
  // Through their JSON text, 0 and -0 count as equal, though Object.is tells them apart.
  if (!isObject(a) || !isObject(b))
    return !isObject(a) && !isObject(b) && JSON.stringify(a) === JSON.stringify(b)
  if (Array.isArray(a) !== Array.isArray(b)) return false
  const [left, right] = [entriesOf(a), entriesOf(b)]
  return (
    left.length === right.length &&
    left.every(([key, value], at) => key === right[at]![0] && deepEqualOrdered(value, right[at]![1]))
  )
}

/** Patches put fields that are new last. */
export function sortedFields(item: TimelineItem, omitted: ReadonlySet<string> = new Set()): object {
  // Sorts the top level only; nested objects keep their own key order.
  const fields = Object.entries(item).filter(([field, value]) => value !== undefined && !omitted.has(field))
  return Object.fromEntries(fields.sort(([a], [b]) => (a < b ? -1 : 1)))
}

function carriesSpan(
  item: TimelineItem,
  { original, fromFrame, toFrame, atFrame }: KeptSpan,
  fps: number,
): boolean {
  // A new piece is known by its originId, which names the first ancestor: if a clip with originId
  // a is cut, its pieces must carry a, not that clip's id.
  const isInPlace =
    item.type === original.type &&
    item.trackId === original.trackId &&
    item.from === atFrame &&
    itemEnd(item) === atFrame + toFrame - fromFrame &&
    (item.id === original.id || item.originId === (original.originId ?? original.id))
  const { sourceStart, sourceEnd, speed, sourceFps = fps } = clipSourceTiming(original)
  // Pictures, and what else has no source time, are the same throughout.
  if (!isInPlace || sourceEnd === undefined || original.isReversed) return isInPlace
  // A piece that begins 30 frames into a clip, at speed 1 and equal rates, should start 30 source
  // frames later: from 50 that is 80, and 79 to 81 pass.
  const offset = timelineFramesToSourceFrames(fromFrame - original.from, speed, sourceFps, fps)
  return Math.abs((item.sourceStart ?? 0) - sourceStart - offset) <= SOURCE_ROUNDING
}

function entriesOf(value: object): [string, unknown][] {
  const entries = Object.entries(value)
  // An undefined array entry still counts, so [1, undefined] differs from [1].
  return Array.isArray(value) ? entries : entries.filter(([, entry]) => entry !== undefined)
}

function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null
}
