/*
 * Draws the way of the selected layer as a line, with knobs for its keys and tangents. The stored
 * keys, or those a running drag tries out, are sampled through a path space into canvas points,
 * which are then scaled to the screen. A camera in the scene selects the space that projects 3D
 * layers; otherwise the flat one is used. Knobs pass their ways to the edit functions: a press
 * starts a drag that shows its trial here, while a nudge stores at once.
 */
import { useDeferredValue, useMemo, useState } from 'react'
import type { Point } from '@/base/geometry'
import { placePoint4, type Vector3 } from '@/base/matrix4'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isTrackLocked, liveTimeline } from '@/document/core/open-timeline'
import type { ItemKeyframes, TimelineItem, VectorValue } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { projectPoint } from '@/scene3d/math/projection'
import { add3, subtract3 } from '@/scene3d/math/vectors'
import { evaluateScene3d } from '@/scene3d/placement/scene-at-frame'
import type { CameraRecord } from '@/scene3d/records'
import { CanvasKnob } from './canvas-knob'
import type { GizmoScene } from './gizmo-scene'
import type { GizmoStage } from './layer-drags'
import {
  flatPathSpace,
  type MotionPathPoint,
  type PathSpace,
  positionKeysOf,
  sampleMotionPath,
} from './motion-path'
import {
  movePathKey,
  pullPathTangent,
  startPathDrag,
  storePathKeys,
  toggleSmoothKey,
} from './motion-path-edits'
import { type OverlayView, overlayViewScale } from './overlay-mapping'
import { intoSpace } from './placed-target'
import { cameraAxes, meetPlane, viewRay } from './view-rays'

/**
 * From this many keys on, those that share a place on the screen get one knob.
 */
const MANY_KEYS = 200
/**
 * Beyond this, sampling is put off so that it doesn't hold up the selection or the edit. Only keys
 * of the position lane count.
 */
const LONG_PATH_KEYS = 2000
/** Of the screen. */
const SAME_PLACE_PX = 4

interface MotionPathHandlesProps {
  item: TimelineItem
  /** The scene that a 3D layer goes through. */
  gizmoScene?: GizmoScene | null
  view: OverlayView
  /**
   * Asked at the press, so a drag starts with the view and frame of that moment.
   */
  openStage(): GizmoStage
}

/** The way that the selected layer goes, with its keys and their tangents. */
export function MotionPathHandles({ item, gizmoScene, view, openStage }: MotionPathHandlesProps) {
  const stored = useStore(KeyframesStore, ({ keyframesByItemId }) => keyframesByItemId.get(item.id))
  // Keys of the running drag; they take the place of the stored ones until the drag sets null.
  const [tried, setTried] = useState<ItemKeyframes | null>(null)
  // Read only to sample again when another item changes, such as a parent that carries this layer.
  const items = useStore(ItemsStore, (state) => state.items)
  // A long path comes a moment after its layer is chosen or edited.
  const later = useDeferredValue(stored, null)
  // For a long path the deferred value is null at first, which gives no points and draws nothing
  // until the later render.
  const shown = tried ?? (positionKeysOf(stored).length > LONG_PATH_KEYS ? later : stored)
  const camera = gizmoScene?.camera
  // Kept as one object while the camera is the same; a new space at each render would sample the
  // path anew each time.
  const space = useMemo(() => (camera ? scenePathSpace(camera) : flatPathSpace), [camera])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the layer may hang on others
  const points = useMemo(
    () => (shown === null ? [] : sampleMotionPath({ item, itemKeyframes: shown }, space)),
    [item, shown, items, space],
  )
  if (points.length === 0) return null

  const scale = overlayViewScale(view)
  // A tangent is an offset from its point, so it is added before scaling.
  const onScreen = ({ x, y }: Point, { x: right, y: down }: Point = { x: 0, y: 0 }) => ({
    x: (x + right) * scale,
    y: (y + down) * scale,
  })
  // Relies on x being set before y in onScreen: each pair reads "x,y", as a polyline expects.
  const line = points.map((point) => Object.values(onScreen(point)).join()).join(' ')
  const tangents = points.flatMap((point) =>
    (['in', 'out'] as const).flatMap((side) => {
      const tangent = point.spatial?.[side === 'in' ? 'inTangent' : 'outTangent']
      return tangent ? [{ point, side, from: onScreen(point), to: onScreen(point, tangent) }] : []
    }),
  )
  // Built from the stored keys, never the tried ones: the way of a drag is counted from the press
  // and would otherwise be added twice. On a locked track the line is drawn without knobs.
  const layer = stored && !isTrackLocked(item.trackId) ? { item, keyframes: stored, space } : null
  const drag = (press: PointerEvent, editAt: (way: Point, isBroken: boolean) => ItemKeyframes) =>
    layer && startPathDrag(press, layer, openStage(), editAt, setTried)
  const keyLabel = ({ frame }: MotionPathPoint) => translate('preview.motionPath.key', { frame })
  return (
    <>
      <svg className="quobrix-canvas-lines" data-gizmo="motion-path" aria-hidden="true">
        <polyline points={line} />
        {tangents.map(({ point, side, from, to }) => (
          <line key={`${point.frame}${side}`} data-faint="" x1={from.x} y1={from.y} x2={to.x} y2={to.y} />
        ))}
      </svg>
      {layer &&
        uncoveredKeys(points, scale).map((point) => (
          <CanvasKnob
            key={point.frame}
            kind="key"
            name={`key-${point.frame}`}
            at={onScreen(point)}
            label={keyLabel(point)}
            onPress={(press) => drag(press, (way) => movePathKey(layer, point, way))}
            onNudge={(way) => storePathKeys(item, layer.keyframes, movePathKey(layer, point, way))}
            onDoubleClick={() => point.keyframeId && toggleSmoothKey(layer, point.keyframeId)}
          />
        ))}
      {layer &&
        tangents.map(({ point, side, to }) => (
          <CanvasKnob
            key={`${point.frame}${side}`}
            kind="handle"
            name={`${side}-${point.frame}`}
            at={to}
            label={translate('preview.motionPath.tangent', {
              frame: point.frame,
            })}
            onPress={(press) =>
              drag(press, (way, isBroken) => pullPathTangent(layer, point, side, way, isBroken))
            }
            onNudge={(way) =>
              storePathKeys(item, layer.keyframes, pullPathTangent(layer, point, side, way, false))
            }
          />
        ))}
    </>
  )
}

/** Of thousands most lie under others: of those in one place the topmost is there to be pressed. */
function uncoveredKeys(points: readonly MotionPathPoint[], scale: number): MotionPathPoint[] {
  const keys = points.filter(({ isKeyframe }) => isKeyframe)
  if (keys.length < MANY_KEYS) return keys
  // Cells of 4 screen px: at scale 0.5, x of 103 and 105 give 12.9 and 13.1, both cell 13.
  const cellOf = (px: number) => Math.round((px * scale) / SAME_PLACE_PX)
  // A later key replaces an earlier one of the same cell, and later knobs are also drawn on top.
  return [...new Map(keys.map((key) => [`${cellOf(key.x)} ${cellOf(key.y)}`, key])).values()]
}

/** Of 3D layers: their anchor, seen through a camera. What is dragged stays as far from it. */
function scenePathSpace(camera: CameraRecord): PathSpace {
  return {
    placeAt({ item, itemKeyframes }, frame, way) {
      // A whole scene is evaluated for each sampled frame, with the layer's tried keys in it.
      const shown = projectPoint(camera, placeInWorld(sceneAt(frame, itemKeyframes), item.id, way))
      return shown && { x: shown[0], y: shown[1] }
    },
    storedWay(item, { frame }, way, tangent) {
      // Measured in the scene as stored, which is also what the edits start from.
      const scene = sceneAt(frame)
      const place = placeInWorld(scene, item.id, tangent)
      const shown = projectPoint(camera, place)
      // The ray goes through the spot on the screen where the point, or the tangent's tip, has
      // been dragged.
      const aim = shown && viewRay(camera, { x: shown[0] + way.x, y: shown[1] + way.y })
      // The plane passes through the old place and is set by the camera's third axis, so the drag
      // doesn't change the depth before the camera.
      const moved = aim && meetPlane(aim, place, cameraAxes(camera)[2])
      // Where the place can't be seen or the ray misses the plane, the way is zero and the values
      // stay. Otherwise the step in the world is turned into the space of the stored values.
      const [x, y, z] = intoSpace(scene.valueSpace(item.id), moved ? subtract3(moved, place) : [0, 0, 0])
      return { x, y, z }
    },
  }
}

/** Of the layer's anchor, or so far from it in the layer's own values. */
function placeInWorld(scene: ReturnType<typeof sceneAt>, itemId: string, way?: VectorValue): Vector3 {
  const place = scene.positionInWorld(itemId)
  if (!way) return place
  const space = scene.valueSpace(itemId)
  // Taking the difference of two mapped points cancels the shift of the space: in one shifted by
  // 100, a way of 10 gives 110 - 100 = 10.
  return add3(place, subtract3(placePoint4(space, [way.x, way.y, way.z ?? 0]), placePoint4(space, [0, 0, 0])))
}

function sceneAt(frame: number, own?: ItemKeyframes) {
  const timeline = liveTimeline()
  // Replaces the layer's container among the others, so parents and other layers keep their stored
  // motion.
  const keyframes = own
    ? timeline.keyframes.map((container) => (container.itemId === own.itemId ? own : container))
    : timeline.keyframes
  return evaluateScene3d({ ...timeline, ...openTimelineCanvas(), keyframes }, frame)
}
