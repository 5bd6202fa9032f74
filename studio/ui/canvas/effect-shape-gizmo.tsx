/*
 * Shows the windows of a layer's effects as outlines with handles and stores what is done to them.
 * EffectShapeGizmos picks the effects and the plane they lie on, EffectWindow places outline and
 * handles on that plane, and dragWindow maps the pointer back to it. During a drag the changed
 * effect list goes to startPropertyDrag, and the preview override, where there is one, is drawn
 * instead of the stored values. Drags and nudges both end in storeEffectParams, after the values
 * were limited to the effect's declared ranges.
 */
import { radians } from '@/animation/values/box-matrix'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import type { Point, Size } from '@/base/geometry'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { getGpuEffect } from '@/document/core/effect-registry'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import type { EffectEntry, FractionPair, TimelineItem } from '@/document/records'
import { completeEffectParams } from '@/document/values/effect-params'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { CanvasKnob } from './canvas-knob'
import { storeEffectParams, withEffectParams } from './effect-param-edits'
import {
  EFFECT_SHAPE_PARAMS,
  type EffectShape,
  type EffectShapeHandle,
  effectShapeDrag,
  withinParams,
} from './effect-shape-drag'
import type { GizmoScene } from './gizmo-scene'
import { type LayerMapping, layerBoxMapping } from './layer-mapping'
import { clientToCanvasPoint, type OverlayView, overlayViewScale } from './overlay-mapping'
import { startPropertyDrag } from './property-drag'
import { sceneLayerMapping } from './scene-layer-mapping'

interface EffectShapeGizmosProps {
  item: TimelineItem
  /** Where a 3D layer stands: its windows lie on its own plane. */
  gizmoScene?: GizmoScene
  /** Of the timeline. */
  frame: number
  view: OverlayView
  openView(): OverlayView
}

/** px of the screen between the window and the handle that turns it. */
const TURN_HANDLE_DISTANCE = 24

/**
 * An ellipse is drawn as a closed polygon of so many points.
 */
const ELLIPSE_POINTS = 64

/** Half the size of the window is 1. */
const OUTLINES: Partial<Record<string, readonly FractionPair[]>> = {
  rectangle: [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
  ],
  ellipse: Array.from({ length: ELLIPSE_POINTS }, (_, at) => {
    const angle = (at / ELLIPSE_POINTS) * 2 * Math.PI
    return [Math.cos(angle), Math.sin(angle)]
  }),
}

/** The windows of the selected layer's effects. */
export function EffectShapeGizmos({ item, gizmoScene, frame, view, openView }: EffectShapeGizmosProps) {
  const keyframes = useStore(KeyframesStore, ({ keyframesByItemId }) => keyframesByItemId.get(item.id))
  const tried = useStore(PreviewOverrideStore, ({ preview }) => preview[item.id]?.properties?.effects)
  // Must stay below the store hooks, which React needs to run in the same order on each render.
  if (!item.effects?.some(hasWindow) || isTrackLocked(item.trackId)) return null
  const stored = evaluateItemAtFrame(item, keyframes, frame - item.from, openTimelineCanvas().fps).effects
  // Fractions count in the 3D layer's own box where a scene knows it, else in the whole project
  // frame.
  const size = gizmoScene?.scene.boxSize(item.id) ?? view.projectSize
  // Without a scene the plane is an unturned box of that size at the canvas centre, so the layer's
  // own position and rotation don't move its windows.
  const plane: WindowPlane = {
    ...size,
    ...(gizmoScene
      ? sceneLayerMapping(gizmoScene, item, view)
      : layerBoxMapping({ ...size, x: 0, y: 0, rotation: 0, opacity: 1 }, view)),
  }
  return (tried ?? stored ?? []).filter(hasWindow).map((entry) => (
    <EffectWindow
      key={entry.id}
      entry={entry}
      plane={plane}
      onDrag={(handle, press) =>
        dragWindow(press, handle, { item, effects: stored ?? [], entry, frame, plane }, openView())
      }
      onNudge={(handle, way) => {
        // Moving the centre uses only the difference of the two points, so a nudge can start at
        // zero. On a plane 1920 px wide, a step of 10 px adds 10 / 1920, about 0.0052, to centerX.
        const { width, height } = size
        const shape = shapeOf(entry)
        const to = { x: way.x / width, y: way.y / height }
        const moved = effectShapeDrag(handle, shape, { x: 0, y: 0 }, to, {
          aspect: width / height,
          isStepped: false,
        })
        // Stored straight away, so each nudge that changes a value is an undo step of its own.
        storeEffectParams(item.id, entry, { ...limited(entry, moved) }, frame)
      }}
    />
  ))
}

/** What a window counts in fractions of: the canvas, or the box of a 3D layer, px. */
interface WindowPlane extends Size, LayerMapping {}

interface EffectWindowProps {
  entry: EffectEntry
  plane: WindowPlane
  onDrag(handle: EffectShapeHandle, press: PointerEvent): void
  onNudge(handle: 'center', way: Point): void
}

/**
 * Turns the window in px rather than in fractions, since the two fractions have different units
 * unless the plane is square. Only then does each point go through the plane's mapping to the
 * screen.
 */
function EffectWindow({ entry, plane, onDrag, onNudge }: EffectWindowProps) {
  const shape = shapeOf(entry)
  const [width, height] = [shape.sizeX * plane.width, shape.sizeY * plane.height]
  const [cos, sin] = [Math.cos(radians(shape.rotation)), Math.sin(radians(shape.rotation))]
  /** px from the middle of the window, before it is turned. */
  const at = (x: number, y: number): Point =>
    plane.toScreen([
      shape.centerX + (x * cos - y * sin) / plane.width,
      shape.centerY + (x * sin + y * cos) / plane.height,
    ])
  const [centre, top] = [at(0, 0), at(0, -height / 2)]
  // A window without height has its top at its centre; the 1 avoids a division by zero, and the
  // turning handle then lies on the centre as well.
  const reach = Math.hypot(top.x - centre.x, top.y - centre.y) || 1
  // Lengthens the line from centre to top by a fixed distance on the screen, whatever the zoom.
  // With a reach of 96 px the factor is 1 + 24 / 96 = 1.25, which puts the handle 120 px from the
  // centre.
  const beyond = 1 + TURN_HANDLE_DISTANCE / reach
  const places: Record<EffectShapeHandle, Point> = {
    center: centre,
    rotation: {
      x: centre.x + (top.x - centre.x) * beyond,
      y: centre.y + (top.y - centre.y) * beyond,
    },
    east: at(width / 2, 0),
    west: at(-width / 2, 0),
    north: top,
    south: at(0, height / 2),
  }
  // A shape without an outline of its own is drawn as a rectangle. The points run from −1 to 1,
  // hence half the width and height.
  const outline = (OUTLINES[shape.shape] ?? OUTLINES.rectangle!).map(([x, y]) =>
    at((x * width) / 2, (y * height) / 2),
  )
  return (
    <>
      <svg
        className="quobrix-canvas-lines quobrix-effect-window"
        data-gizmo="effect-window"
        data-shape={shape.shape}
        aria-hidden="true"
      >
        <path d={`M${outline.map(({ x, y }) => `${x} ${y}`).join('L')}Z`} />
      </svg>
      {(Object.keys(places) as EffectShapeHandle[]).map((handle) => (
        <CanvasKnob
          key={handle}
          kind={handle === 'center' ? 'centre' : handle === 'rotation' ? 'turn' : 'vertex'}
          name={`window-${handle}`}
          at={places[handle]}
          label={translate(`preview.effectWindow.${handle}`)}
          onPress={(press) => onDrag(handle, press)}
          {...(handle === 'center' && { onNudge: (way: Point) => onNudge(handle, way) })}
        />
      ))}
    </>
  )
}

/**
 * What a drag keeps from the moment of its press; effects is the stored list, into which each move
 * merges its trial values.
 */
interface DraggedWindow {
  item: TimelineItem
  effects: readonly EffectEntry[]
  entry: EffectEntry
  frame: number
  plane: WindowPlane
}

function dragWindow(
  press: PointerEvent,
  handle: EffectShapeHandle,
  { item, effects, entry, frame, plane }: DraggedWindow,
  view: OverlayView,
): void {
  const scale = overlayViewScale(view)
  // Canvas px are scaled to screen px, which the plane's mapping takes, and come back as fractions
  // of the plane.
  const onPlane = (point: Point): Point => {
    const [x, y] = plane.toLayer({ x: point.x * scale, y: point.y * scale })
    return { x, y }
  }
  const start = shapeOf(entry)
  const from = onPlane(clientToCanvasPoint(press.clientX, press.clientY, view))
  // Begins as the unchanged window, so a commit without a move finds no difference and makes no
  // undo step.
  let shape = start
  startPropertyDrag(press, view, item.id, {
    move(point, { shiftKey }) {
      const options = { aspect: plane.width / plane.height, isStepped: shiftKey }
      // Computed from start and from each time, not from the last shape, so limiting and rounding
      // don't build up along the drag.
      shape = limited(entry, effectShapeDrag(handle, start, from, onPlane(point), options))
      return { effects: withEffectParams(effects, entry.id, { ...shape }) }
    },
    commit: () => storeEffectParams(item.id, entry, { ...shape }, frame),
  })
}

/**
 * An effect has a window if it is registered and declares all the window parameters. One whose
 * enabled flag is missing counts as switched on.
 */
function hasWindow({ enabled, effect }: EffectEntry): boolean {
  const params = enabled !== false && getGpuEffect(effect.gpuEffectType)?.params
  return params ? EFFECT_SHAPE_PARAMS.every((key) => key in params) : false
}

/**
 * Completed first, so that parameters missing from the entry can be filled in before the window is
 * read.
 */
function shapeOf({ effect }: EffectEntry): EffectShape {
  const params = completeEffectParams(effect.gpuEffectType, effect.params)
  return Object.fromEntries(EFFECT_SHAPE_PARAMS.map((key) => [key, params[key]])) as unknown as EffectShape
}

function limited({ effect }: EffectEntry, shape: EffectShape): EffectShape {
  // The registry lookup needs no check here, because the entries drawn have passed hasWindow,
  // which requires a registered effect.
  return withinParams(shape, getGpuEffect(effect.gpuEffectType)!.params)
}
