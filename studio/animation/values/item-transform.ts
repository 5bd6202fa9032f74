import type { ItemKeyframes, ItemTransform, TimelineItem } from '@/document/records'
import type {
  EvaluationSession,
  ExpressionContext,
  GetItem,
  ResolvedTransform,
  TransformResolver,
  TransformSource,
} from '../records'
import { createEvaluationSession, withSession } from './evaluate-item'
import { type LayerMoment, layerTransformAt } from './layer-transform'
import { makeTransformResolver, type OwnLayer, worldTransformAt } from './world-transforms'

type TransformRequest = Omit<TransformSource, 'getItem'> & {
  /** Of the timeline. */
  frame: number
  evaluationSession?: EvaluationSession
}

/** Where the layer stands in the canvas, through parents, rigs and chains; without `getItem` by itself, and undriven. */
export function resolveItemTransform(
  item: TimelineItem,
  request: TransformRequest & {
    getItem?: GetItem
    keyframes?: ItemKeyframes
    previewTransform?: Partial<ItemTransform>
  },
): ResolvedTransform {
  const { getItem, frame, keyframes, previewTransform, evaluationSession } = request
  if (getItem) {
    const own = { itemId: item.id, keyframes, previewTransform }
    const session = evaluationSession ?? createEvaluationSession()
    return worldTransformAt(item, { ...request, getItem }, frame, session, own)
  }
  const alone = { ...request, getItem: () => undefined, getKeyframes: undefined }
  return makeTransformResolver(alone, frame, undefined, {
    itemId: item.id,
    keyframes,
    previewTransform,
  }).resolveLocal(item)
}

/** Many layers at one frame, for `worldTransformOf`; `own` is the layer that is being edited. */
export function createTransformResolver(
  request: TransformRequest & { getItem: GetItem; own?: OwnLayer },
): TransformResolver {
  const session = request.evaluationSession ?? createEvaluationSession()
  return makeTransformResolver(request, request.frame, session, request.own)
}

/** The layer by itself at a frame of the clip. */
export function resolveLocalItemTransform(
  item: TimelineItem,
  { expressionContext, ...moment }: LayerMoment & { expressionContext?: ExpressionContext },
): ResolvedTransform {
  return layerTransformAt(item, moment, expressionContext && withSession(expressionContext))
}
