/*
 * Turns pulls on a motion path's keys and tangents into new keyframe containers, tries them out
 * during a drag and stores them as one history command. The edit functions leave the given
 * container untouched and answer with a changed copy, so a drag can apply them again and again to
 * the keys it began with. A drag shows each tried copy through the preview store and the caller's
 * callback; what it stores at release is the last one tried. Stored changes go through the one
 * function that checks whether the item may be edited.
 */
import type { Point } from '@/base/geometry'
import { runHistoryCommand } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type {
  ItemKeyframes,
  SpatialTangents,
  TimelineItem,
  VectorKeyframe,
  VectorValue,
} from '@/document/records'
import { editableItem } from '@/editing/keys/editable-item'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { startFrameThrottledDrag } from './drag-sessions'
import { evaluationFrameOf, openLayerResolver } from './gizmo-transforms'
import {
  autoSmoothTangents,
  type MotionPathPoint,
  type PathSpace,
  positionKeysOf,
  withTangent,
} from './motion-path'
import { clientToCanvasPoint, type OverlayView } from './overlay-mapping'
import { toStoredValue } from './transform-commit'

interface PathLayer {
  item: TimelineItem
  keyframes: ItemKeyframes
  space: PathSpace
}

type TangentSide = 'in' | 'out'

/** The keys with one of them moved over the canvas. */
export function movePathKey(
  { item, keyframes, space }: PathLayer,
  point: MotionPathPoint,
  way: Point,
): ItemKeyframes {
  // Points count frames of the timeline, keys those of the clip: with the clip starting at 10, the
  // point at 43 belongs to the key at 33.
  const frame = point.frame - item.from
  const vectorKey = positionKeysOf(keyframes).find((key) => key.id === point.keyframeId)
  const { x, y, z } = space.storedWay(item, point, way)
  // A vector key takes x and y itself, below; without one they go to the scalar lanes. A scalar z
  // lane gets its share in both cases.
  const moved: Record<string, number | undefined> = { z, ...(!vectorKey && { x, y }) }
  const next = {
    ...keyframes,
    properties: keyframes.properties.map((lane) => {
      const change = moved[lane.property]
      // Lanes that hold no coordinate, such as opacity, pass through as the same object.
      if (change === undefined) return lane
      // Moves only a key that already sits at this frame; a lane without one gets no new key.
      const keys = lane.keyframes.map((key) =>
        key.frame === frame ? { ...key, value: toStoredValue(Number(key.value) + change) } : key,
      )
      return { ...lane, keyframes: keys }
    }),
  }
  if (!vectorKey) return next
  // A key without z stays without, even if the path space answers with a depth.
  const hasDepth = vectorKey.value.z !== undefined
  return withVectorKey(next, { ...vectorKey, value: movedValue(vectorKey.value, { x, y, z }, hasDepth) })
}

/** The keys with a tangent of one pulled over the canvas; broken, it leaves the other behind. */
export function pullPathTangent(
  { item, keyframes, space }: PathLayer,
  point: MotionPathPoint,
  side: TangentSide,
  way: Point,
  isBroken: boolean,
): ItemKeyframes {
  const key = positionKeysOf(keyframes).find(({ id }) => id === point.keyframeId)
  const tangent = key?.spatial?.[side === 'in' ? 'inTangent' : 'outTangent']
  // Returning the same container lets the store step see that nothing changed.
  if (!key?.spatial || !tangent) return keyframes
  const hasDepth = (tangent.z ?? key.value.z) !== undefined
  const pulled = movedValue(tangent, space.storedWay(item, point, way, tangent), hasDepth)
  // The mode must be broken before the tangent is set, since withTangent reads it to decide
  // whether the opposite one follows.
  const spatial: SpatialTangents = isBroken
    ? { ...key.spatial, continuous: false, tangentMode: 'broken' }
    : key.spatial
  return withVectorKey(keyframes, { ...key, spatial: withTangent(spatial, side, pulled) })
}

/** Leads the path smoothly through a key, or straight again. */
export function toggleSmoothKey({ item, keyframes }: PathLayer, keyframeId: string): void {
  const keys = positionKeysOf(keyframes)
  const key = keys.find(({ id }) => id === keyframeId)
  if (!key) return
  const { spatial, ...straight } = key
  // The key was found in this very list, so the tangents can't be null.
  const next = spatial ? straight : { ...key, spatial: autoSmoothTangents(keys, keyframeId)! }
  storePathKeys(item, keyframes, withVectorKey(keyframes, next))
}

export function storePathKeys(item: TimelineItem, before: ItemKeyframes, after: ItemKeyframes): void {
  // A drag or nudge that ends with equal keys runs no history command, and so leaves nothing to
  // undo.
  if (!editableItem(item.id) || JSON.stringify(after) === JSON.stringify(before)) return
  runHistoryCommand('UPDATE_KEYFRAMES', () => KeyframesStore.getState().setItemKeyframes(after), {
    itemId: item.id,
  })
}

/** Tries out other keys until the pointer is released; the layer goes where they take it now. */
export function startPathDrag(
  press: PointerEvent,
  { item, keyframes }: PathLayer,
  { view, frame }: { view: OverlayView; frame: number },
  editAt: (way: Point, isBroken: boolean) => ItemKeyframes,
  showKeys: (keyframes: ItemKeyframes | null) => void,
): void {
  const from = clientToCanvasPoint(press.clientX, press.clientY, view)
  const { setItemPreview, preview } = PreviewOverrideStore.getState()
  const earlier = preview[item.id] ?? null
  const moment = evaluationFrameOf(item, frame)
  // Starts as the stored keys, so a release without any move stores nothing.
  let tried = keyframes
  const leave = () => {
    setItemPreview(item.id, earlier)
    showKeys(null)
  }
  startFrameThrottledDrag(press, view, {
    move(point, { altKey }) {
      // The way is measured from the press, not from the last move, because editAt starts from the
      // unchanged keys each time.
      tried = editAt({ x: point.x - from.x, y: point.y - from.y }, altKey)
      // Resolved at the current frame, which need not be the key's: pulling one key shifts the
      // layer wherever it is between its neighbours.
      const place = openLayerResolver(moment, {}, { itemId: item.id, keyframes: tried }).resolveLocal(item)
      const { x, y, z } = place
      const transform = { ...earlier?.transform, x, y, ...(z !== undefined && { z }) }
      setItemPreview(item.id, { ...earlier, transform })
      showKeys(tried)
    },
    commit() {
      // Stored before the preview is dropped, so the layer doesn't fall back to its old place in
      // between.
      storePathKeys(item, keyframes, tried)
      leave()
    },
    cancel: leave,
  })
}

function movedValue(value: VectorValue, way: VectorValue, hasDepth: boolean): VectorValue {
  const moved = { x: toStoredValue(value.x + way.x), y: toStoredValue(value.y + way.y) }
  return hasDepth ? { ...moved, z: toStoredValue((value.z ?? 0) + (way.z ?? 0)) } : moved
}

function withVectorKey(keyframes: ItemKeyframes, next: VectorKeyframe): ItemKeyframes {
  return {
    ...keyframes,
    vectorProperties: keyframes.vectorProperties?.map((lane) =>
      lane.property === 'position'
        ? { ...lane, keyframes: lane.keyframes.map((key) => (key.id === next.id ? next : key)) }
        : lane,
    ),
  }
}
