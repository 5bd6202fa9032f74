/*
 * Lays SVG lines and handles over the picture and turns presses and arrow keys on them into edits
 * of the selected 3D items. Places in the scene go through the camera of `gizmoScene` into canvas
 * px, and are then multiplied by the overlay scale to become screen px. Selection, gizmo mode and
 * axis space come from stores, while the hovered handle is local state. A press hands the whole
 * list of targets to a drag helper together with a freshly opened view; a nudge stores its values
 * at once.
 */
import { useMemo, useState } from 'react'
import type { Point } from '@/base/geometry'
import { firstOf, lastOf } from '@/base/known-entries'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { isIn3D } from '@/document/core/item-rules'
import { isTrackLocked } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { View3DStore } from '@/render/frame/view-3d-store'
import { clipToNearPlane, projectPoint } from '@/scene3d/math/projection'
import { add3, scale3 } from '@/scene3d/math/vectors'
import type { CameraRecord } from '@/scene3d/records'
import { CanvasKnob } from './canvas-knob'
import { type Axis, type GizmoHandle, type GizmoShape, gizmoHandles, hitGizmoHandle } from './gizmo-3d'
import type { GizmoScene } from './gizmo-scene'
import { takeNudge } from './layer-press'
import { clientToCanvasPoint, type OverlayView, overlayViewScale } from './overlay-mapping'
import { gizmoTargetOf, movedTarget, type PlacedTarget, targetAxes } from './placed-target'
import { beginGizmo3DDrag, beginPointOfInterestDrag, storeSceneValues } from './scene-drags'
import { sceneOverlaySegments } from './scene-glyphs'
import { cameraAxes, scenePixelAt } from './view-rays'
import './scene-gizmos.css'

interface SceneGizmosProps {
  gizmoScene: GizmoScene
  /** All that is on the screen. */
  items: readonly TimelineItem[]
  view: OverlayView
  openView(): OverlayView
}

/** px of the screen. */
const GIZMO_SIZE = 92
const HIT_TOLERANCE = 7
const AXIS_NAMES = ['x', 'y', 'z'] as const
const WORLD_AXES = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
] as const

/** What the 3D scene shows over the picture: its cameras and lights, and the handles of what is selected. */
export function SceneGizmos({ gizmoScene, items, view, openView }: SceneGizmosProps) {
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIdSet)
  const { camera, scene, frame } = gizmoScene
  // Only the lines in scene space are kept between renders. Their projection runs on each render,
  // as it depends on the camera and the scale too.
  const lines = useMemo(
    () => sceneOverlaySegments(gizmoScene, items, view.projectSize, selectedIds),
    [gizmoScene, items, view, selectedIds],
  )
  const scale = overlayViewScale(view)
  // The order of `items` matters: the first that passes carries the gizmo, and the others follow
  // its drags. The camera that is looked through gets no handles in its own view, but does in the
  // other views.
  const targets = items
    .filter((item) => selectedIds.has(item.id) && isIn3D(item) && !isTrackLocked(item.trackId))
    .filter(({ id }) => id !== scene.activeCameraId || gizmoScene.viewport.view !== 'camera')
    .map((item) => gizmoTargetOf(scene, item))
  // Undefined when nothing selected can be edited; then neither the gizmo nor the knob is drawn.
  const [target] = targets
  return (
    <>
      <svg className="quobrix-canvas-lines quobrix-scene-lines" data-gizmo="scene" aria-hidden="true">
        {lines.map(({ kind, points, isStrong }, at) => (
          <polyline
            // biome-ignore lint/suspicious/noArrayIndexKey: lines have no names
            key={at}
            data-kind={kind}
            data-strong={isStrong || undefined}
            points={projectedLine(points, camera, scale)}
          />
        ))}
      </svg>
      {target && (
        <TargetGizmo
          targets={targets}
          target={target}
          gizmoScene={gizmoScene}
          view={view}
          openView={openView}
        />
      )}
      {target?.pointOfInterest && (
        <PointOfInterest
          target={{ ...target, pointOfInterest: target.pointOfInterest }}
          camera={camera}
          scale={scale}
          onPress={(press, aimed) =>
            beginPointOfInterestDrag(press, aimed, placeOf(aimed, camera), { view: openView(), frame })
          }
        />
      )}
    </>
  )
}

interface TargetGizmoProps extends Pick<SceneGizmosProps, 'gizmoScene' | 'view' | 'openView'> {
  /**
   * Holds `target` as its first entry; drags and nudges act on the whole list.
   */
  targets: readonly PlacedTarget[]
  target: PlacedTarget
}

/** Arms, planes and rings around the first of the selected things. */
function TargetGizmo({ targets, target, gizmoScene, view, openView }: TargetGizmoProps) {
  const mode = useStore(View3DStore, (state) => state.gizmoMode)
  const axisSpace = useStore(View3DStore, (state) => state.axisSpace)
  const [hovered, setHovered] = useState<string | null>(null)
  const { camera, frame } = gizmoScene
  const scale = overlayViewScale(view)
  // Scaling keeps to the target's own axes, even when the store asks for world axes.
  const place = placeOf(target, camera, axisSpace === 'world' && mode !== 'scale')
  // The size is divided by the scale because the points are multiplied by it when drawn: at scale
  // 0.5 it asks for 184, which is 92 on the screen again. In scale mode the z arm stays only for a
  // target whose box has a depth. Since `hitAt` searches these same shapes, an arm that is
  // filtered out can't be grabbed either.
  const shapes = gizmoHandles({ ...place, size: GIZMO_SIZE / scale }, mode).filter(
    ({ handle }) =>
      mode !== 'scale' || handle.kind !== 'axis' || handle.axis < 2 || target.box.depth !== undefined,
  )
  // Must stay below the hooks, since React needs the same hook calls on each render. The first
  // target alone decides.
  if (mode === 'scale' && (target.item.type === 'camera' || target.item.type === 'light')) return null
  // Asks `openView()` at the time of the event instead of using the rendered `view`. The tolerance
  // is in canvas px, so at scale 0.5 it is 14, or 7 px of the screen.
  const hitAt = (event: { clientX: number; clientY: number }) =>
    hitGizmoHandle(
      shapes,
      clientToCanvasPoint(event.clientX, event.clientY, openView()),
      HIT_TOLERANCE / scale,
    )
  return (
    <button
      type="button"
      className="quobrix-scene-gizmo"
      data-gizmo="gizmo-3d"
      aria-label={translate(`scene3d.gizmo.${mode}`)}
      onPointerDown={(event) => {
        const handle = event.button === 0 && hitAt(event)
        // A press beside the handles is neither stopped nor prevented, so elements further up can
        // still act on it.
        if (!handle) return
        event.preventDefault()
        event.stopPropagation()
        beginGizmo3DDrag(event.nativeEvent, targets, place, handle, mode, { view: openView(), frame })
      }}
      onPointerMove={(event) => {
        // With a button held the highlight is left alone, so the handle being dragged doesn't lose
        // it to another one on the way.
        const handle = event.buttons === 0 && hitAt(event)
        if (event.buttons === 0) setHovered(handle ? nameOf(handle) : null)
      }}
      onPointerLeave={() => setHovered(null)}
      onKeyDown={(event) => {
        // Steps are px of the canvas along the camera's right and down. They become a scene vector
        // at the depth of the first target, and the same vector moves all targets, so their
        // distances to each other stay.
        const way = takeNudge(event)
        if (!way) return
        const [right, down] = cameraAxes(camera)
        const px = scenePixelAt(camera, target.position)
        const moved = add3(scale3(right, way.x * px), scale3(down, way.y * px))
        storeSceneValues(
          targets,
          targets.map((entry) => movedTarget(entry, moved)),
          frame,
        )
      }}
    >
      <svg aria-hidden="true">
        {shapes.map((shape, at) => (
          <GizmoShapeView
            // biome-ignore lint/suspicious/noArrayIndexKey: a ring may have several pieces
            key={at}
            shape={shape}
            scale={scale}
            mode={mode}
            isActive={hovered === nameOf(shape.handle)}
          />
        ))}
      </svg>
    </button>
  )
}

interface GizmoShapeViewProps {
  shape: GizmoShape
  scale: number
  mode: string
  isActive: boolean
}

function GizmoShapeView({ shape, scale, mode, isActive }: GizmoShapeViewProps) {
  const { handle, filled, closed } = shape
  // From canvas px to screen px, so that the head sizes in `axisHead` are screen px at any zoom.
  const points = shape.points.map(({ x, y }) => ({ x: x * scale, y: y * scale }))
  const line = points.map(({ x, y }) => `${x},${y}`).join(' ')
  const axis =
    handle.kind === 'axis' || handle.kind === 'ring' || handle.kind === 'plane'
      ? AXIS_NAMES[handle.axis as Axis]
      : undefined
  // Undefined makes React leave the attribute out; false would be written as the text "false" and
  // still match a bare attribute selector.
  const marks = { 'data-handle': nameOf(handle), 'data-axis': axis, 'data-active': isActive || undefined }
  return (
    <g {...marks}>
      {/* The line is thin, what the pointer finds is not. */}
      <polyline className="quobrix-gizmo-reach" points={line} />
      {filled ? (
        <polygon points={line} fillOpacity={handle.kind === 'plane' ? 0.35 : 0.85} />
      ) : (
        <polyline points={closed ? `${line} ${firstOf(points).x},${firstOf(points).y}` : line} />
      )}
      {handle.kind === 'axis' && <polygon points={axisHead(points, mode)} />}
    </g>
  )
}

/** A box at the tip of an arm that scales, else an arrow. */
function axisHead(points: readonly Point[], mode: string): string {
  // Needs two points or more; the last two give the direction. An arm that points straight at the
  // viewer has length 0, and the 1 then avoids a division by zero: the direction is 0,0 and the
  // head shrinks to the tip.
  const [from, tip] = [points.at(-2)!, lastOf(points)]
  const length = Math.hypot(tip.x - from.x, tip.y - from.y) || 1
  const [dx, dy] = [(tip.x - from.x) / length, (tip.y - from.y) / length]
  // Steps along the arm and square to it, from the tip. For an arm from 0,0 to 92,0 the direction
  // is 1,0, so `at(-12, 5)` gives 80,5.
  const at = (along: number, aside: number) =>
    `${tip.x + dx * along - dy * aside},${tip.y + dy * along + dx * aside}`
  return mode === 'scale'
    ? [at(-4.5, -4.5), at(4.5, -4.5), at(4.5, 4.5), at(-4.5, 4.5)].join(' ')
    : [at(0, 0), at(-12, 5), at(-12, -5)].join(' ')
}

/**
 * Lets `onPress` rely on a point of interest without checking again; `SceneGizmos` makes it after
 * its own check.
 */
type AimedTarget = PlacedTarget & { pointOfInterest: NonNullable<PlacedTarget['pointOfInterest']> }

interface PointOfInterestProps {
  target: AimedTarget
  camera: CameraRecord
  scale: number
  onPress(press: PointerEvent, target: AimedTarget): void
}

function PointOfInterest({ target, camera, scale, onPress }: PointOfInterestProps) {
  const place = projectPoint(camera, target.pointOfInterest)
  // Without a place in this view there is nothing to put the knob on.
  if (!place) return null
  return (
    <CanvasKnob
      kind="centre"
      name="point-of-interest"
      at={{ x: place[0] * scale, y: place[1] * scale }}
      label={translate('preview.pointOfInterest')}
      onPress={(press) => onPress(press, target)}
    />
  )
}

/**
 * Own axes unless asked otherwise, which is what the drag of a point of interest gets.
 */
function placeOf(target: PlacedTarget, camera: CameraRecord, isWorld = false) {
  return { camera, origin: target.position, axes: isWorld ? WORLD_AXES : targetAxes(target) }
}

/**
 * Serves as the hover key and as `data-handle`. Pieces of one ring share it, `ring-z` for axis 2,
 * so they light up together.
 */
function nameOf(handle: GizmoHandle): string {
  return 'axis' in handle ? `${handle.kind}-${AXIS_NAMES[handle.axis]}` : handle.kind
}

function projectedLine(
  points: Parameters<typeof clipToNearPlane>[0],
  camera: CameraRecord,
  scale: number,
): string {
  // A line that passes the camera is cut; what comes back to it is the same cut again.
  const shown = points.length === 2 ? clipToNearPlane(points, camera).slice(0, 2) : points
  // In outlines of more than two points, a point that can't be projected is left out and its
  // neighbours are joined directly.
  return shown
    .flatMap((point) => {
      const place = projectPoint(camera, point)
      return place ? [`${place[0] * scale},${place[1] * scale}`] : []
    })
    .join(' ')
}
