/*
 * Evaluates a timeline at one frame and keeps what it has worked out, so that repeated questions
 * are cheap. `evaluateFrame` builds the look-ups of a view once, then hands out an object whose
 * transforms and expressions share one evaluation session. The look-ups hang on the view object in
 * a WeakMap: they go when the view goes, and a view changed in place would keep giving old
 * answers.
 */
import type {
  CompositionLookup,
  EvaluationSession,
  ExpressionContext,
  ResolvedTransform,
} from '@/animation/records'
import { buildEvaluationContext, createEvaluationSession } from '@/animation/values/evaluate-item'
import { resolveItemTransform } from '@/animation/values/item-transform'
import type { Canvas, ItemKeyframes, TimelineItem } from '@/document/records'
import type { ReviewTimeline } from '../records'

/** One timeline at one frame; all that is asked of it shares its caches. */
export interface FrameEvaluation {
  frame: number
  canvas: Canvas
  itemById: ReadonlyMap<string, TimelineItem>
  keyframesOf(itemId: string): ItemKeyframes | undefined
  /** Through parents, links, behaviours and expressions. */
  transformOf(item: TimelineItem): ResolvedTransform
  expressions: ExpressionContext
}

interface TimelineLookUps {
  canvas: Canvas
  itemById: ReadonlyMap<string, TimelineItem>
  keyframesById: ReadonlyMap<string, ItemKeyframes>
  compositions: CompositionLookup
  /** By layer and frame. The checks ask for the same few places again and again. */
  transforms: WeakMap<TimelineItem, Map<number, ResolvedTransform>>
  /**
   * Only one frame is held; asking for another replaces it, while the transforms found earlier
   * stay in `transforms`.
   */
  lastFrame?: FrameEvaluation
}

const lookUps = new WeakMap<ReviewTimeline, TimelineLookUps>()

/** Kept until the next frame of the same view is asked for. */
export function evaluateFrame(view: ReviewTimeline, frame: number): FrameEvaluation {
  const known = timelineLookUps(view)
  if (known.lastFrame?.frame === frame) return known.lastFrame
  const { canvas, itemById, keyframesById, compositions, transforms } = known
  let session: EvaluationSession | undefined
  // Opened at the first need and then shared within the frame; if all transforms are known
  // already, none is opened for them.
  const openSession = () => {
    session ??= createEvaluationSession()
    return session
  }
  const getItem = (id: string) => itemById.get(id)
  const getKeyframes = (id: string) => keyframesById.get(id)
  const { getItems, activeCameraAt } = compositions.root
  const source = { canvas, getItem, getItems, activeCameraAt, getKeyframes, compositions }
  known.lastFrame = {
    frame,
    canvas,
    itemById,
    keyframesOf: getKeyframes,
    transformOf(item) {
      // Keyed by the item object, not its id, so a patched copy of a layer is worked out afresh.
      const places = transforms.get(item) ?? new Map<number, ResolvedTransform>()
      const place =
        places.get(frame) ??
        resolveItemTransform(item, {
          ...source,
          frame,
          evaluationSession: openSession(),
          keyframes: keyframesById.get(item.id),
        })
      transforms.set(item, places.set(frame, place))
      return place
    },
    // A getter, so that merely asking for a frame doesn't open a session.
    get expressions() {
      return { ...source, globalFrame: frame, session: openSession() }
    },
  }
  return known.lastFrame
}

function timelineLookUps(view: ReviewTimeline): TimelineLookUps {
  const known = lookUps.get(view)
  if (known) return known
  const { tracks, items, keyframes, compositionById, width, height, fps, textParentScale, startFrame } = view
  // An unset or zero `textParentScale` is left out altogether.
  const canvas = { width, height, fps, startFrame, ...(textParentScale && { textParentScale }) }
  const made: TimelineLookUps = {
    canvas,
    itemById: new Map(items.map((item) => [item.id, item])),
    keyframesById: new Map(keyframes.map((container) => [container.itemId, container])),
    compositions: buildEvaluationContext({ ...canvas, tracks, items, keyframes }, () => compositionById),
    transforms: new WeakMap(),
  }
  lookUps.set(view, made)
  return made
}
