/*
 * Rewrites keyframe lanes of one clip, either with an assistant over chosen spans or from a drawn
 * path. The work is written as generators, so the same steps can run in one go or in turns with
 * the page, in both cases as a history command. Each first reads the lanes, then computes
 * replacements, and writes to the keyframes store only at the end. Refusals come back as a reason
 * and leave the store untouched.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { assistLaneInSteps, type KeyframeAssistant } from '@/animation/drivers/keyframe-assistant'
import { propertyLimits } from '@/animation/properties/animatable-properties'
import type { Lane } from '@/animation/records'
import type { Point } from '@/base/geometry'
import { idSeries } from '@/base/ids'
import { firstOf, lastOf } from '@/base/known-entries'
import { runHistoryCommand, runInTurn } from '@/document/core/history'
import { byFrame } from '@/document/core/keyframe-edits'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { ItemKeyframes, TimelineItem, VectorKeyframe } from '@/document/records'
import type { Outcome } from '../records'
import { editableItem } from './editable-item'
import { findKeyframeLane } from './lanes'

/** Frames of the clip, in either order. */
interface AssistSpan {
  property: string
  from: number
  to: number
}

interface AssistPlan {
  changes: { replacement: Lane; added: number; removed: number }[]
  /** The last reason met. */
  refusal: string
}

type AssistOutcome = Outcome<{ lanes: { property: string; added: number; removed: number }[] }, string>
type AssistRequest = [itemId: string, spans: readonly AssistSpan[], assistant: KeyframeAssistant]

/** Works over the keys of these spans; lanes that it cannot change stay as they are. */
export function keyframeAssist(...request: AssistRequest): AssistOutcome {
  // Drives the generator to its end within the call, so the outcome can be returned directly.
  return runHistoryCommand('KEYFRAME_ASSIST', () => runAtOnce(assistInSteps(request)), detailsOf(request))
}

/** The same while the page stays free. */
export function keyframeAssistInTurn(...request: AssistRequest): Promise<AssistOutcome> {
  return runInTurn('KEYFRAME_ASSIST', () => assistInSteps(request), detailsOf(request))
}

function detailsOf([itemId, , { type: assistant }]: AssistRequest) {
  return { itemId, assistant }
}

function* assistInSteps([itemId, spans, assistant]: AssistRequest): Generator<void, AssistOutcome> {
  const item = editableItem(itemId)
  const keyframes = KeyframesStore.getState().getKeyframesForItem(itemId)
  // A clip that cannot be edited is reported with the same reason as one without keys.
  if (!item || !keyframes) return { ok: false, reason: 'no-lane' }
  const { fps } = useTimelineStore.getState()
  const { changes, refusal } = yield* planKeyframeAssist(item, keyframes, spans, assistant, fps)
  // The reason counts only when no lane changed; a partial success does not mention refused lanes.
  if (changes.length === 0) return { ok: false, reason: refusal }
  // Writing starts after planning has ended and does not yield, so no pause falls between the
  // lanes.
  for (const { replacement } of changes) KeyframesStore.getState()._replaceLaneKeyframes(itemId, replacement)
  const lanes = changes.map(({ replacement, added, removed }) => ({
    property: replacement.property,
    added,
    removed,
  }))
  return { ok: true, lanes }
}

function* planKeyframeAssist(
  item: TimelineItem,
  keyframes: ItemKeyframes,
  spans: readonly AssistSpan[],
  assistant: KeyframeAssistant,
  fps: number,
): Generator<void, AssistPlan> {
  // This reason remains when no span leads to a lane.
  const plan: AssistPlan = { changes: [], refusal: 'no-lane' }
  // One series serves all lanes of the request.
  const newId = idSeries()
  for (const { lane, from, to } of mergeSpans(keyframes, spans)) {
    // Only scalar lanes have limits looked up, and the option is left out when there are none.
    const limits = lane.kind === 'scalar' ? propertyLimits(item, lane.property) : null
    const result = yield* assistLaneInSteps(lane, { from, to }, assistant, {
      fps,
      newId,
      ...(limits && { limits }),
    })
    if (!result.ok) {
      // A later refusal overwrites an earlier one, and the remaining lanes are still tried.
      plan.refusal = result.reason
      continue
    }
    const replacement = { ...lane, keyframes: result.keyframes } as Lane
    plan.changes.push({ replacement, added: result.added, removed: result.removed })
  }
  return plan
}

type SketchOutcome = Outcome<{ keyframes: number }, 'no-lane' | 'separated' | 'too-few-samples'>

/** A drawn path becomes position keys, thinned out where they stray by no more than the tolerance, in px. */
export function motionSketch(
  itemId: string,
  samples: readonly { frame: number; value: Point }[],
  tolerance: number,
): Promise<SketchOutcome> {
  // Samples that round to the same frame collapse into one, and the last value wins: 2.4 and 2.2
  // both become frame 2.
  const drawn = new Map(samples.map(({ frame, value }) => [Math.round(frame), value]))
  return runInTurn('MOTION_SKETCH', () => sketchInSteps(itemId, drawn, tolerance), {
    itemId,
    samples: drawn.size,
  })
}

function* sketchInSteps(
  itemId: string,
  drawn: ReadonlyMap<number, Point>,
  tolerance: number,
): Generator<void, SketchOutcome> {
  const container = KeyframesStore.getState().getKeyframesForItem(itemId)
  // A missing container is no obstacle here: an editable clip without keys gets its first position
  // lane.
  if (!editableItem(itemId)) return { ok: false, reason: 'no-lane' }
  // An x or y lane without keys does not count as separated.
  const isSeparated = container?.properties.some(
    ({ property, keyframes }) => (property === 'x' || property === 'y') && keyframes.length > 0,
  )
  if (isSeparated) return { ok: false, reason: 'separated' }
  // Past this check there is a first and a last frame, and they differ.
  if (drawn.size < 2) return { ok: false, reason: 'too-few-samples' }

  const newId = idSeries()
  // The map keeps the order of drawing, which need not be that of time.
  const frames = [...drawn.keys()].sort((a, b) => a - b)
  const [first, last] = [firstOf(frames), lastOf(frames)]
  const isDrawnOver = (key: VectorKeyframe) => key.frame >= first && key.frame <= last
  const kept = container?.vectorProperties?.find((lane) => lane.property === 'position')?.keyframes ?? []
  const sketched = Array.from(
    drawn,
    ([frame, { x, y }]): VectorKeyframe => ({ id: newId(), frame, value: { x, y }, easing: 'linear' }),
  )
  // Old keys are kept only outside the drawn range and new ones lie inside it, so the two cannot
  // meet on a frame.
  const keyframes = [...kept.filter((key) => !isDrawnOver(key)), ...sketched].sort(byFrame)
  const lane: Extract<Lane, { kind: 'vector' }> = { kind: 'vector', property: 'position', keyframes }
  // A tolerance of 0 keeps a key for each drawn frame.
  if (tolerance > 0) {
    const { fps } = useTimelineStore.getState()
    const smooth = { type: 'smooth', tolerance } as const
    const result = yield* assistLaneInSteps(lane, { from: first, to: last }, smooth, { fps, newId })
    // If smoothing is refused, the unthinned keys are written.
    if (result.ok) lane.keyframes = result.keyframes as VectorKeyframe[]
  }
  KeyframesStore.getState()._replaceLaneKeyframes(itemId, lane)
  // Counts the keys in the drawn range, both ends included, and not the old ones kept around it.
  return { ok: true, keyframes: lane.keyframes.filter(isDrawnOver).length }
}

/** Spans of one lane, such as those of x and y, are worked over as one. */
function mergeSpans(keyframes: ItemKeyframes, spans: readonly AssistSpan[]) {
  const merged = new Map<string, { lane: Lane; from: number; to: number }>()
  for (const { property, from, to } of spans) {
    const lane = findKeyframeLane(keyframes, property)
    if (!lane) continue
    // The kind is part of the key, so lanes of different kinds with the same property name stay
    // apart.
    const key = `${lane.kind}:${lane.property}`
    const known = merged.get(key)
    // The result is one range from the lowest to the highest frame, gaps included: 10 to 4 and 20
    // to 12 become 4 to 20. The infinities let the first span set both ends.
    merged.set(key, {
      lane,
      from: Math.min(from, to, known?.from ?? Number.POSITIVE_INFINITY),
      to: Math.max(from, to, known?.to ?? Number.NEGATIVE_INFINITY),
    })
  }
  return merged.values()
}
