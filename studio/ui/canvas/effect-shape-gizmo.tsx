import { radians } from '@/animation/values/box-matrix'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import type { Point, Size } from '@/base/geometry'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { getGpuEffect } from '@/document/core/effect-registry'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import type { EffectEntry, TimelineItem } from '@/document/records'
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
import { boxStyle } from './gizmo-box'
import { clientToCanvasPoint, type OverlayView, overlayViewScale } from './overlay-mapping'
import { startPropertyDrag } from './property-drag'

interface EffectShapeGizmosProps {
  item: TimelineItem
  /** Of the timeline. */
  frame: number
  view: OverlayView
  openView(): OverlayView
}

/** px of the screen between the window and the handle that turns it. */
const TURN_HANDLE_DISTANCE = 24

/** The windows of the selected layer's effects. */
export function EffectShapeGizmos({ item, frame, view, openView }: EffectShapeGizmosProps) {
  const keyframes = useStore(KeyframesStore, ({ keyframesByItemId }) => keyframesByItemId.get(item.id))
  const tried = useStore(PreviewOverrideStore, ({ preview }) => preview[item.id]?.properties?.effects)
  if (!item.effects?.some(hasWindow) || isTrackLocked(item.trackId)) return null
  const stored = evaluateItemAtFrame(item, keyframes, frame - item.from, openTimelineCanvas().fps).effects
  return (tried ?? stored ?? []).filter(hasWindow).map((entry) => (
    <EffectWindow
      key={entry.id}
      entry={entry}
      view={view}
      onDrag={(handle, press) => dragWindow(press, handle, item, stored ?? [], entry, frame, openView())}
      onNudge={(handle, way) => {
        const { width, height } = view.projectSize
        const shape = shapeOf(entry)
        const to = { x: way.x / width, y: way.y / height }
        const moved = effectShapeDrag(handle, shape, { x: 0, y: 0 }, to, {
          aspect: width / height,
          isStepped: false,
        })
        storeEffectParams(item.id, entry, { ...limited(entry, moved) }, frame)
      }}
    />
  ))
}

interface EffectWindowProps {
  entry: EffectEntry
  view: OverlayView
  onDrag(handle: EffectShapeHandle, press: PointerEvent): void
  onNudge(handle: 'center', way: Point): void
}

function EffectWindow({ entry, view, onDrag, onNudge }: EffectWindowProps) {
  const shape = shapeOf(entry)
  const scale = overlayViewScale(view)
  const { width: canvasWidth, height: canvasHeight } = view.projectSize
  const [width, height] = [shape.sizeX * canvasWidth, shape.sizeY * canvasHeight]
  const centre = { x: shape.centerX * canvasWidth, y: shape.centerY * canvasHeight }
  const [cos, sin] = [Math.cos(radians(shape.rotation)), Math.sin(radians(shape.rotation))]
  const at = (x: number, y: number): Point => ({
    x: (centre.x + x * cos - y * sin) * scale,
    y: (centre.y + x * sin + y * cos) * scale,
  })
  const places: Record<EffectShapeHandle, Point> = {
    center: at(0, 0),
    rotation: at(0, -height / 2 - TURN_HANDLE_DISTANCE / scale),
    east: at(width / 2, 0),
    west: at(-width / 2, 0),
    north: at(0, -height / 2),
    south: at(0, height / 2),
  }
  const box = {
    x: centre.x - canvasWidth / 2,
    y: centre.y - canvasHeight / 2,
    width,
    height,
    rotation: shape.rotation,
    opacity: 1,
  }
  return (
    <>
      <div
        className="quobrix-effect-window"
        data-gizmo="effect-window"
        data-shape={shape.shape}
        style={boxStyle(box, view)}
      />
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

function dragWindow(
  press: PointerEvent,
  handle: EffectShapeHandle,
  item: TimelineItem,
  effects: readonly EffectEntry[],
  entry: EffectEntry,
  frame: number,
  view: OverlayView,
): void {
  const { projectSize } = view
  const start = shapeOf(entry)
  const from = onFrame(clientToCanvasPoint(press.clientX, press.clientY, view), projectSize)
  let shape = start
  startPropertyDrag(press, view, item.id, {
    move(point, { shiftKey }) {
      const options = { aspect: projectSize.width / projectSize.height, isStepped: shiftKey }
      shape = limited(entry, effectShapeDrag(handle, start, from, onFrame(point, projectSize), options))
      return { effects: withEffectParams(effects, entry.id, { ...shape }) }
    },
    commit: () => storeEffectParams(item.id, entry, { ...shape }, frame),
  })
}

function hasWindow({ enabled, effect }: EffectEntry): boolean {
  const params = enabled !== false && getGpuEffect(effect.gpuEffectType)?.params
  return params ? EFFECT_SHAPE_PARAMS.every((key) => key in params) : false
}

function shapeOf({ effect }: EffectEntry): EffectShape {
  const params = completeEffectParams(effect.gpuEffectType, effect.params)
  return Object.fromEntries(EFFECT_SHAPE_PARAMS.map((key) => [key, params[key]])) as unknown as EffectShape
}

function limited({ effect }: EffectEntry, shape: EffectShape): EffectShape {
  return withinParams(shape, getGpuEffect(effect.gpuEffectType)!.params)
}

function onFrame({ x, y }: Point, { width, height }: Size): Point {
  return { x: x / width, y: y / height }
}
