/*
 * Supplies expressions with everything they may read, such as the value before them, other layers,
 * other compositions, cameras and sound levels, and keeps the caches of one evaluation. A request
 * goes from the session to the evaluator with a set of reading functions bound to the requesting
 * context. Expressions count the frames of the film, contexts count from the start of their
 * canvas, so each reader that takes a frame subtracts the start frame first. Another composition
 * gets a session of its own, stored by id for the next visit.
 */
import type { TimelineItem } from '@/document/records'
import { isVectorProperty, vectorPropertyOf } from '../properties/vector-components'
import type {
  DrivenValue,
  EvaluationContext,
  EvaluationSession,
  ExpressionRequest,
  ExpressionResult,
  ExpressionRunContext,
  SessionContext,
} from '../records'
import { envelopeLevelAt, loudnessEnvelopeKey } from './audio-envelopes'
import { cameraSchedule } from './camera-schedule'
import { readEffectParamForExpression } from './effect-values'
import { retimeRovingKeys } from './interpolation'
import { laneIndexOf } from './lane-index'
import { atFrame, propertyValueAt, valueBeforeExpression } from './property-values'
import { freshCaches } from './session-caches'
import { worldTransformAt } from './world-transforms'

export type ExpressionEvaluator = (source: string, run: ExpressionRunContext) => ExpressionResult

/** Fresh caches around the evaluator of expressions. */
export function makeEvaluationSession(evaluate: ExpressionEvaluator): EvaluationSession {
  // These parts belong to a whole evaluation and not to one composition: `insideComposition`
  // passes the session back into `freshCaches` when it makes a nested one.
  return freshCaches({
    active: new Set(),
    loops: { cut: 0 },
    compositions: new Map(),
    runExpression: (request) => evaluate(request.source, expressionRunFor(request)),
  })
}

/** An expression where it stands, also one that is not stored yet. */
export function evaluateInPlace(
  itemId: string,
  property: string,
  source: string,
  context: SessionContext,
): ExpressionResult {
  const item = context.getItem(itemId)
  // An item that is not found, or a property without a value, gives the expression 0 to start
  // from.
  const preValue = (item && valueBeforeExpression(item, property, context)) ?? 0
  return context.session.runExpression({ itemId, property, source, preValue, context })
}

function expressionRunFor({ itemId, property, preValue, context }: ExpressionRequest): ExpressionRunContext {
  const item = context.getItem(itemId)
  // The spread has to come first, because it carries a `preValue` of 0 that the real one replaces.
  return {
    ...compositionRun(context),
    preValue,
    seed: `${item?.originId ?? itemId}:${property}`,
    itemId,
    property,
    // The frame arrives in film frames and is turned back into a context frame; where no value is
    // found, the one of the current frame stands in.
    valueAtFrame: (frame) =>
      (item && valueBeforeExpression(item, property, atFrame(context, frame - startOf(context)))) ?? preValue,
    propertyKeyframes: item && keysOf(item, property, context),
  }
}

/** What the layers of a composition show at the context's frame. Expressions count the frames of the film. */
function compositionRun(context: SessionContext): ExpressionRunContext {
  const { session, canvas } = context
  const start = startOf(context)
  // With a start frame of 100, context frame 20 is film frame 120, and the readers below take the
  // 100 off again.
  const filmFrame = context.globalFrame + start
  return {
    preValue: 0,
    globalFrame: filmFrame,
    fps: canvas.fps,
    canvas,
    layers: context.getItems?.() ?? [],
    markers: context.markers,
    // Without a frame of its own, the request reads the other property at the current moment.
    resolveProperty: (id, key, frame = filmFrame) =>
      propertyValueAt(id, key, atFrame(context, frame - start)),
    comp: (name) => {
      const found = context.compositions?.find(name)
      if (!found) return { error: `Couldn’t find comp named “${name}”` }
      // The found composition gets a full run of its own, so an expression can go on from there
      // into yet another one.
      return 'error' in found ? found : compositionRun(insideComposition(found, context))
    },
    effectParam: (id, effect, param, frame) =>
      readEffectParamForExpression(context, id, effect, param, frame - start),
    worldTransform: (id, frame) => {
      const layer = context.getItem(id)
      return layer ? worldTransformAt(layer, context, frame - start, session) : null
    },
    activeCameraAt: (frame) =>
      (context.activeCameraAt ?? cameraSchedule([], context.getItems?.() ?? []))(frame - start),
    sceneAt: (frame) => sceneOf(context)?.at(frame - start),
    audioLevel: (id, frame) =>
      envelopeLevelAt(session.audioBehaviourEnvelopes?.get(loudnessEnvelopeKey(id)), frame - start),
  }
}

/** The other composition at the same second; a loop that leads back here ends as any other. */
function insideComposition(composition: EvaluationContext, context: SessionContext): SessionContext {
  const { session } = context
  const known = session.compositions.get(composition.id)
  // The sound envelopes are cleared because they are looked up by layer id and were made for the
  // outer composition.
  const own = known ?? { ...freshCaches(session), audioBehaviourEnvelopes: undefined }
  session.compositions.set(composition.id, own)
  const { canvas, getItem, getItems, activeCameraAt, getKeyframes, markers, scene3dFor } = composition
  // Time is matched in seconds, not frames: film frame 60 at 30 fps is second 2, which is frame 50
  // at 25 fps, less the start frame of the inner canvas.
  return {
    globalFrame:
      ((context.globalFrame + startOf(context)) / context.canvas.fps) * canvas.fps - (canvas.startFrame ?? 0),
    canvas,
    getItem,
    getItems,
    activeCameraAt,
    getKeyframes,
    markers,
    compositions: context.compositions,
    scene3dFor,
    session: own,
  }
}

function startOf({ canvas }: Pick<SessionContext, 'canvas'>): number {
  return canvas.startFrame ?? 0
}

function sceneOf({ session, scene3dFor }: SessionContext) {
  // The view is wrapped in an object so that a missing scene is remembered too; a bare undefined
  // would make `??=` ask again each time.
  session.scene ??= { view: scene3dFor?.(session) }
  return session.scene.view
}

function keysOf(
  item: TimelineItem,
  property: string,
  context: SessionContext,
): { time: number; value: DrivenValue }[] {
  const keyframes = context.getKeyframes(item.id)
  if (!keyframes) return []
  const index = laneIndexOf(keyframes)
  const { fps } = context.canvas
  // Key frames count from the start of the clip, but expressions want seconds of the film: a clip
  // at 30 with a key at 15 gives 45 / 30 = 1.5 when the start frame is 0.
  const timeOf = (frame: number) => (item.from + frame + startOf(context)) / fps
  const lane = index.lanes.get(property)
  // A lane of the property itself goes before the vector it belongs to.
  if (lane) {
    return lane.keyframes.map(({ frame, value }) => ({ time: timeOf(frame), value: Number(value) }))
  }
  const vector = isVectorProperty(property) ? property : vectorPropertyOf(property)
  const vectorLane = vector && index.vectors.get(vector)
  if (!vectorLane) return []
  // A single component takes its half of the vector: horizontal ones read `x`, the rest `y`.
  // Asking for the vector itself returns both.
  const axis = property === 'x' || property === 'width' || property === 'anchorX' ? 'x' : 'y'
  // Roving keys get their frames worked out first, since their times are computed from those
  // frames.
  return retimeRovingKeys(vector, vectorLane.keyframes, fps).map(({ frame, value }) => ({
    time: timeOf(frame),
    value: vector === property ? { x: value.x, y: value.y } : value[axis],
  }))
}
