/*
 * Presents the open timeline to whatever evaluates its animation, such as expressions, behaviours,
 * follows and 3D scenes. One evaluation object is built from the stores and kept until one of its
 * listed inputs changes. The exported functions hand out parts of it, some of them joined with
 * layers and markers read from the stores at the call. Those layers and markers belong to that
 * moment, so ask again after an edit.
 */
import type {
  AudioEnvelopes,
  CompositionLookup,
  EvaluationSession,
  ExpressionContext,
  Scene3DFor,
  TransformSource,
} from '@/animation/records'
import { buildEvaluationContext, createEvaluationSession } from '@/animation/values/evaluate-item'
import { builtFrom } from '@/base/built-from'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { layersInOrder } from '@/document/core/tracks'
import type { Canvas, Composition } from '@/document/records'
import { editingPorts } from '../ports'

interface OpenEvaluation {
  canvas: Canvas
  compositions: CompositionLookup
  activeCameraAt: (timelineFrame: number) => string | null
  scene3dFor: Scene3DFor
  soundLevels: () => AudioEnvelopes | undefined
}

const openEvaluation = builtFrom(readInputs, buildOpenEvaluation)

/** The open timeline and all compositions, as expressions and behaviours read them. The same until a store changes. */
export function currentEvaluationContext(): CompositionLookup {
  return openEvaluation().compositions
}

export function openTimelineCanvas(): Canvas {
  return openEvaluation().canvas
}

/** The open timeline as all that moves its layers reads it. */
export function openTransformSource(): TransformSource & Pick<ExpressionContext, 'getKeyframes'> {
  const { items, itemById, tracks } = ItemsStore.getState()
  const { canvas, compositions, activeCameraAt } = openEvaluation()
  return {
    canvas,
    compositions,
    activeCameraAt,
    getItem: (id) => itemById.get(id),
    getItems: () => layersInOrder(items, tracks),
    getKeyframes: KeyframesStore.getState().getKeyframesForItem,
    markers: MarkersStore.getState().markers,
  }
}

/** What a follow of the open timeline reads besides its layers. */
export function surroundingsOfOpenTimeline() {
  const { compositions, activeCameraAt } = openEvaluation()
  return { compositions, activeCameraAt, evaluationSession: openEvaluationSession() }
}

/** What its layers read at a frame; without a session each value is worked out anew. */
export function openExpressionContext(globalFrame: number): ExpressionContext {
  return { ...openTransformSource(), globalFrame, scene3dFor: openEvaluation().scene3dFor }
}

/** For one moment of the open timeline, whose layers may follow its sound. */
export function openEvaluationSession(): EvaluationSession {
  // Each call starts a new session, so layers that should share worked-out values must be handed
  // the same one. Only the sound levels come from the shared evaluation.
  return { ...createEvaluationSession(), audioBehaviourEnvelopes: openEvaluation().soundLevels() }
}

/** All that the context is made of. */
function readInputs(): readonly unknown[] {
  // Whatever the build below depends on has to be in this list: a change to a value that is
  // missing here would leave the old context in use.
  const { items, tracks } = ItemsStore.getState()
  return [
    items,
    tracks,
    KeyframesStore.getState().keyframes,
    MarkersStore.getState().markers,
    CompositionsStore.getState().compositions,
    CompositionNavigationStore.getState(),
    CurrentProjectStore.getState().currentProject?.metadata,
    useTimelineStore.getState().fps,
  ]
}

function buildOpenEvaluation(): OpenEvaluation {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { id, ...timeline } = getTimelineForComposition(activeCompositionId)
  const { tracks, keyframes, width, height, fps, textParentScale, startFrame } = timeline
  // Filled at the first lookup and then kept for the life of this evaluation. A change to the
  // compositions leads to a new build, and so to a new map.
  let byId: ReadonlyMap<string, Composition> | undefined
  const compositionById = () => {
    byId ??= new Map(allCompositions().map((composition) => [composition.id, composition]))
    return byId
  }
  // The open timeline goes in under its own id, while nested ones are found through the map. The
  // callback makes a 3D scene for whichever composition is evaluated, with empty lists for what it
  // lacks.
  const compositions = buildEvaluationContext(
    { ...timeline, compositionId: id },
    compositionById,
    (context, { tracks = [], items = [], markers = [], scene3d }) =>
      editingPorts.makeCompositionScene3D(
        context,
        { tracks, items, markers, ...(scene3d && { scene3d }) },
        compositionById(),
      ),
  )
  // An id of null means the root timeline. A composition that cannot be found comes back as an
  // object with an error, which becomes undefined here, so the camera is then null and the scene
  // undefined.
  const open = () => {
    const found = id === null ? compositions.root : compositions.find(id)
    return 'error' in found ? undefined : found
  }
  // The two optional fields are left out when unset or zero, so a start frame of 0 reads as no
  // start frame.
  return {
    canvas: {
      width,
      height,
      fps,
      ...(textParentScale && { textParentScale }),
      ...(startFrame && { startFrame }),
    },
    compositions,
    activeCameraAt: (frame) => open()?.activeCameraAt(frame) ?? null,
    scene3dFor: (session) => open()?.scene3dFor?.(session),
    soundLevels: editingPorts.followSoundLevels({ tracks, keyframes, fps }),
  }
}
