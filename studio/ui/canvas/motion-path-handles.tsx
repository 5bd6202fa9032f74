import { useMemo, useState } from 'react'
import type { Point } from '@/base/geometry'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { CanvasKnob } from './canvas-knob'
import type { GizmoScene } from './gizmo-scene'
import type { GizmoStage } from './layer-drags'
import { flatPathSpace, type MotionPathPoint, sampleMotionPath } from './motion-path'
import {
  movePathKey,
  pullPathTangent,
  startPathDrag,
  storePathKeys,
  toggleSmoothKey,
} from './motion-path-edits'
import { type OverlayView, overlayViewScale } from './overlay-mapping'
import { scenePathSpace } from './scene-motion-path'

interface MotionPathHandlesProps {
  item: TimelineItem
  /** The scene that a 3D layer goes through. */
  gizmoScene?: GizmoScene | null
  view: OverlayView
  openStage(): GizmoStage
}

/** The way that the selected layer goes, with its keys and their tangents. */
export function MotionPathHandles({ item, gizmoScene, view, openStage }: MotionPathHandlesProps) {
  const stored = useStore(KeyframesStore, ({ keyframesByItemId }) => keyframesByItemId.get(item.id))
  const [tried, setTried] = useState<ItemKeyframes | null>(null)
  const items = useStore(ItemsStore, (state) => state.items)
  const shown = tried ?? stored
  const camera = gizmoScene?.camera
  const space = useMemo(() => (camera ? scenePathSpace(camera) : flatPathSpace), [camera])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the layer may hang on others
  const points = useMemo(
    () => sampleMotionPath({ item, itemKeyframes: shown }, space),
    [item, shown, items, space],
  )
  if (points.length === 0) return null

  const scale = overlayViewScale(view)
  const onScreen = ({ x, y }: Point, { x: right, y: down }: Point = { x: 0, y: 0 }) => ({
    x: (x + right) * scale,
    y: (y + down) * scale,
  })
  const line = points.map((point) => Object.values(onScreen(point)).join()).join(' ')
  const tangents = points.flatMap((point) =>
    (['in', 'out'] as const).flatMap((side) => {
      const tangent = point.spatial?.[side === 'in' ? 'inTangent' : 'outTangent']
      return tangent ? [{ point, side, from: onScreen(point), to: onScreen(point, tangent) }] : []
    }),
  )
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
        points
          .filter(({ isKeyframe }) => isKeyframe)
          .map((point) => (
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
