/*
 * Turns pointer drags on the gizmo, on an aimed point or with a camera tool into transform values
 * of layers. Each begin function hands dragTargets a way to work out the changed fields from the
 * press point and the present point; dragTargets previews them during the drag and stores them on
 * release. Values are worked out from the targets as they were at the press, so moves replace each
 * other instead of adding up.
 */
import type { Layer3D } from '@/animation/values/evaluate-item'
import type { Point } from '@/base/geometry'
import { invert4, placePoint4, type Vector3 } from '@/base/matrix4'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemTransform } from '@/document/records'
import { isAutoKeyed } from '@/editing/keys/auto-keyframes'
import { editableItem } from '@/editing/keys/editable-item'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { type CameraTool, type GizmoMode, View3DStore } from '@/render/frame/view-3d-store'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { setLayers3DTransform } from '@/scene3d/commands/layer-keys'
import { subtract3 } from '@/scene3d/math/vectors'
import { moveViewCamera } from '@/scene3d/math/views'
import type { CameraRecord } from '@/scene3d/records'
import { type DragKeys, startFrameThrottledDrag } from './drag-sessions'
import {
  axisDragDistance,
  type GizmoDrag,
  type GizmoHandle,
  type GizmoPlace,
  moveDragEffect,
  turnAboutAxis,
  turnDragEffect,
} from './gizmo-3d'
import { evaluationFrameOf, resolveGizmoLocalTransform } from './gizmo-transforms'
import { cameraDragWay, clientToCanvasPoint, type OverlayView } from './overlay-mapping'
import {
  intoSpace,
  movedTarget,
  type PlacedTarget,
  scaleBox3D,
  targetAxes,
  turnOwnAngle,
  turnToAngles,
} from './placed-target'
import { draggedValues, toStoredValue } from './transform-commit'

/**
 * Holds just the fields that a drag changes; a field that is absent stays as it is.
 */
type SceneValues = Partial<ItemTransform>

interface SceneStage {
  view: OverlayView
  /** Of the timeline. */
  frame: number
}

/** Moves, turns or scales things of the scene by a handle of the gizmo; shift goes in steps. */
export function beginGizmo3DDrag(
  press: PointerEvent,
  targets: readonly PlacedTarget[],
  place: GizmoPlace,
  handle: GizmoHandle,
  mode: GizmoMode,
  stage: SceneStage,
): void {
  // Runs once per target with the same handle and points, so several targets follow one pull, each
  // in its own terms.
  dragTargets(press, targets, stage, (target, from, to, { shiftKey }) => {
    const drag: GizmoDrag = { ...place, handle, from, to, isStepped: shiftKey }
    if (mode === 'move') return movedTarget(target, moveDragEffect(drag))
    return mode === 'rotate' ? turned(target, drag) : scaled(target, drag)
  })
}

/** Takes what a camera or light aims at along the picture. */
export function beginPointOfInterestDrag(
  press: PointerEvent,
  target: PlacedTarget & { pointOfInterest: Vector3 },
  place: GizmoPlace,
  stage: SceneStage,
): void {
  dragTargets(press, [target], stage, (_, from, to) => {
    const drag: GizmoDrag = { ...place, handle: { kind: 'free' }, from, to, isStepped: false }
    // The origin of the gizmo gives way to the aimed point, so the way is worked out from where
    // that point lies in the scene.
    return movedPointOfInterest(target, moveDragEffect({ ...drag, origin: target.pointOfInterest }))
  })
}

/** Moves the camera that the composition is seen through. */
export function beginCameraDrag(
  press: PointerEvent,
  tool: CameraTool,
  target: PlacedTarget,
  camera: CameraRecord,
  stage: SceneStage,
): void {
  dragTargets(press, [target], stage, (_, from, to) =>
    cameraToolValues(tool, target, camera, cameraDragWay(tool, from, to, stage.view)),
  )
}

function cameraToolValues(
  tool: CameraTool,
  target: PlacedTarget,
  { pointOfInterest, ...camera }: CameraRecord,
  way: Point,
): SceneValues {
  // Both the placed target and the camera record need a point of interest; if one lacks it, the
  // camera is moved as one that doesn't aim.
  const aims = target.pointOfInterest !== null && pointOfInterest !== undefined
  const moved = moveViewCamera(tool, aims ? { ...camera, pointOfInterest } : camera, way.x, way.y)
  // The move is taken as the difference between the eye after and before, which movedTarget turns
  // into position fields.
  const place = movedTarget(target, subtract3(moved.eye, camera.eye))
  if (aims) {
    // An aiming camera gets a position and an aimed point but no angles, as its direction follows
    // from the two.
    return { ...place, ...movedPointOfInterest(target, subtract3(moved.pointOfInterest, pointOfInterest)) }
  }
  // Without an aimed point, an orbit has to store the new direction too, and does so as
  // orientation. Other tools leave the angles alone.
  return tool === 'orbit' ? { ...place, ...turnToAngles(target, moved.turn, 'orientation') } : place
}

function turned(target: PlacedTarget, drag: GizmoDrag): SceneValues {
  const { turnInto, axisSpace } = View3DStore.getState()
  const { axis, angle } = turnDragEffect(drag)
  const { handle } = drag
  // A drag off the rings may turn about a slanted axis, which no single angle can hold, so the
  // whole turn is converted into angles.
  if (handle.kind !== 'ring') return turnToAngles(target, turnAboutAxis(axis, angle), turnInto)
  // A ring changes just the one angle of its axis here, by the angle that was dragged.
  if (turnInto === 'rotation') return turnOwnAngle(target, handle.axis, angle)
  // In local space each target turns about its own axis, so targets that face different ways turn
  // differently; otherwise they share the axis of the gizmo.
  const about = axisSpace === 'local' ? targetAxes(target)[handle.axis] : axis
  return turnToAngles(target, turnAboutAxis(about, angle), turnInto)
}

/** An arm scales as far as its end is pulled, the middle all sides at once. */
function scaled(target: PlacedTarget, { handle, from, to, axes, camera, origin }: GizmoDrag): SceneValues {
  // Right and up enlarge, left and down shrink. The exponential keeps the factor above zero: 100
  // px right and 100 up give e, about 2.72, and the same way back gives 0.37.
  if (handle.kind !== 'axis')
    return scaleBox3D(target.box, null, Math.exp((to.x - from.x - to.y + from.y) / 200))
  const axis = axes[handle.axis]
  const distance = axisDragDistance({ camera, origin }, axis, from, to)
  const side = { 0: target.box.width, 1: target.box.height, 2: target.box.depth ?? 0 }[handle.axis]
  // The distance counts twice because an arm's end stands for one of two opposite sides: pulling a
  // side of 100 by 20 gives 1.4. The floor of 1 avoids a division by zero for a box without depth.
  return scaleBox3D(target.box, handle.axis, 1 + (2 * distance) / Math.max(1, side))
}

function movedPointOfInterest({ parent, pointOfInterest }: PlacedTarget, way: Vector3): SceneValues {
  const { width, height } = openTimelineCanvas()
  const back = invert4(parent)
  // Takes the point from the scene back into the parent's space. If the parent can't be inverted
  // or there is no point, the middle of the canvas stands in, which is zero in the stored fields.
  const stored = back && pointOfInterest ? placePoint4(back, pointOfInterest) : [width / 2, height / 2, 0]
  const [dx, dy, dz] = intoSpace(parent, way)
  // Stored x and y count from the middle of the canvas: at a width of 640, a point at 400 is
  // stored as 80, plus the way.
  return {
    pointOfInterestX: stored[0] - width / 2 + dx,
    pointOfInterestY: stored[1] - height / 2 + dy,
    pointOfInterestZ: stored[2] + dz,
  }
}

/**
 * Gets the press point and the present one, not the step since the last move.
 */
type ValuesAt = (target: PlacedTarget, from: Point, to: Point, keys: DragKeys) => SceneValues

function dragTargets(
  press: PointerEvent,
  targets: readonly PlacedTarget[],
  { view, frame }: SceneStage,
  valuesAt: ValuesAt,
): void {
  const from = clientToCanvasPoint(press.clientX, press.clientY, view)
  // Read once at the press: previews are laid on these starts, each with the whole way so far.
  const starts = targets.map(({ item }) => resolveGizmoLocalTransform(item, frame))
  // Stays empty until the first move, so a plain click gives storeSceneValues nothing to change.
  let values: SceneValues[] = []
  const leave = () => PreviewOverrideStore.getState().clearPreviewForItems(targets.map(({ item }) => item.id))
  startFrameThrottledDrag(press, view, {
    move(point, keys) {
      values = targets.map((target) => valuesAt(target, from, point, keys))
      const shown = targets.map(
        (target, at) => [target.item.id, onLocal(target, starts[at]!, values[at]!)] as const,
      )
      PreviewOverrideStore.getState().setTransformPreview(Object.fromEntries(shown))
    },
    commit() {
      // Stored before the preview is cleared, so that the layers needn't show their old place in
      // between.
      storeSceneValues(targets, values, frame)
      leave()
    },
    cancel: leave,
  })
}

/** One undo step: what has keys gets one at the frame. */
export function storeSceneValues(
  targets: readonly PlacedTarget[],
  values: readonly SceneValues[],
  frame: number,
): void {
  const changes = targets.flatMap((target, at) => {
    const { item } = target
    // Leaves out layers that can't be edited, and targets for which the drag gave no values.
    if (!editableItem(item.id) || !values[at]) return []
    const itemKeyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
    const moment = evaluationFrameOf(item, frame)
    const before = flatValuesOf(target)
    // Only the flat fields go this way, compared between two complete transforms. Fields without a
    // flat value, such as z, are handled below.
    const flat = draggedValues({
      item,
      itemKeyframes,
      frame: moment,
      from: before,
      to: { ...before, ...values[at] },
    })
    // A drag may return fields it didn't really change; storing those would add needless values
    // and keys.
    const spatial = Object.entries(values[at]).filter(
      ([field, value]) => !(field in before) && isNew(target, field, value),
    )
    const stored: SceneValues = {
      ...flat,
      ...Object.fromEntries(spatial.map(([field, value]) => [field, toStoredValue(Number(value))])),
    }
    // A field gets a key if it has a lane already or is keyed automatically; the others change
    // their plain value.
    const keyed = Object.keys(stored).filter(
      (field) => (itemKeyframes && findKeyframeLane(itemKeyframes, field)) || isAutoKeyed(item.id, field),
    )
    return [{ itemId: item.id, values: stored, keyed }]
  })
  setLayers3DTransform(changes, frame)
}

/** Flat values count in the scene, previews in the layer's own space: both change by as much. */
function onLocal(target: PlacedTarget, local: ItemTransform, values: SceneValues): SceneValues {
  // If x is 50 in the scene and 30 in the layer's own space, a dragged value of 70 is previewed as
  // 30 + 70 - 50 = 50. Fields without a number on both sides are shown as given.
  const before = flatValuesOf(target)
  return Object.fromEntries(
    Object.entries(values).map(([field, value]) => {
      const start = before[field as keyof typeof before]
      const own = local[field as keyof ItemTransform]
      return [
        field,
        typeof start === 'number' && typeof own === 'number' ? own + Number(value) - start : value,
      ]
    }),
  )
}

function flatValuesOf({ values, rotation, box }: PlacedTarget): ItemTransform {
  const { width, height, anchorX, anchorY } = box
  // Anchors are left out when undefined, because storeSceneValues asks with "in" whether a field
  // is flat: a key holding undefined would pass for one.
  return {
    x: values[0],
    y: values[1],
    rotation,
    width,
    height,
    opacity: 1,
    ...(anchorX !== undefined && { anchorX }),
    ...(anchorY !== undefined && { anchorY }),
  }
}

function isNew({ layer3d }: PlacedTarget, field: string, value: unknown): boolean {
  const before = layer3d[field as keyof Layer3D] as number | undefined
  // A field without an earlier value counts as changed. The tolerance drops rounding noise from
  // the matrix work: 45 and 45.0000001 are the same.
  return before === undefined || Math.abs(before - Number(value)) > 1e-6
}
