/*
 * Works out new keys for a layer whose motion path is edited on the canvas, and stores them with a
 * history command. The two edits made for dragging change nothing themselves: they return a copy,
 * so a drag can try one for each pointer position, starting from the same keys each time. A
 * position may be one vector key or separate keys for x and y. While a drag runs, the tried keys
 * and a preview of the layer are shown; both are withdrawn at its end, whether it is stored or
 * cancelled.
 */
import type { Point } from '@/base/geometry'
import { runHistoryCommand } from '@/document/core/history'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemKeyframes, SpatialTangents, TimelineItem, VectorKeyframe } from '@/document/records'
import { editableItem } from '@/editing/keys/editable-item'
import { PreviewOverrideStore } from '../preview/preview-override-store'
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
  // Points count frames along the timeline, keys from the start of their item: for an item from
  // 100, the point at 130 belongs to the key at 30.
  const frame = point.frame - item.from
  const vectorKey = positionKeysOf(keyframes).find((key) => key.id === point.keyframeId)
  const scalarAt = (property: string) =>
    keyframes.properties
      .find((lane) => lane.property === property)
      ?.keyframes.find((key) => key.frame === frame)
  const numberAt = (property: string) => Number(scalarAt(property)?.value ?? 0)
  // Separate lanes count as 0 where no key stands at this frame; a vector key's own values go over
  // them.
  const current = { x: numberAt('x'), y: numberAt('y'), z: numberAt('z'), ...vectorKey?.value }
  const place = space.storedPlace(item, point, way, current)
  // x and y are listed here only without a vector key, which otherwise takes them further down. A
  // property left undefined, such as opacity, keeps its lane untouched.
  const moved: Record<string, number | undefined> = {
    z: place.z,
    ...(!vectorKey && { x: place.x, y: place.y }),
  }
  const next = {
    ...keyframes,
    properties: keyframes.properties.map((lane) => {
      const value = moved[lane.property]
      if (value === undefined) return lane
      // Changes only keys that stand exactly at this frame; none is added.
      const keys = lane.keyframes.map((key) =>
        key.frame === frame ? { ...key, value: toStoredValue(value) } : key,
      )
      return { ...lane, keyframes: keys }
    }),
  }
  if (!vectorKey) return next
  const value = { ...vectorKey.value, x: toStoredValue(place.x), y: toStoredValue(place.y) }
  return withVectorKey(next, { ...vectorKey, value })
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
  const tangent = point.spatial?.[side === 'in' ? 'inTangent' : 'outTangent']
  // Gives back the same object when there is no tangent to pull, which storePathKeys then sees as
  // unchanged.
  if (!key?.spatial || !tangent) return keyframes
  // Takes the tangent's end as a place of its own and turns it into stored values; the key's value
  // is subtracted again below, since tangents are relative. With the key at x 100 and the end at
  // 130, the tangent's x is 30.
  const end = space.storedPlace(item, point, { x: tangent.x + way.x, y: tangent.y + way.y }, key.value)
  const spatial: SpatialTangents = isBroken
    ? { ...key.spatial, continuous: false, tangentMode: 'broken' }
    : key.spatial
  const pulled = { x: toStoredValue(end.x - key.value.x), y: toStoredValue(end.y - key.value.y) }
  return withVectorKey(keyframes, { ...key, spatial: withTangent(spatial, side, pulled) })
}

/** Leads the path smoothly through a key, or straight again. */
export function toggleSmoothKey({ item, keyframes }: PathLayer, keyframeId: string): void {
  const keys = positionKeysOf(keyframes)
  const key = keys.find(({ id }) => id === keyframeId)
  if (!key) return
  // Leaving the field out is what makes the key straight, so the rest is kept without it.
  const { spatial, ...straight } = key
  const next = spatial ? straight : { ...key, spatial: autoSmoothTangents(keys, keyframeId)! }
  storePathKeys(item, keyframes, withVectorKey(keyframes, next))
}

export function storePathKeys(item: TimelineItem, before: ItemKeyframes, after: ItemKeyframes): void {
  // An item that can't be edited is left alone, and equal keys make no entry in the history.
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
  // Another preview of this item may be in place already; it is kept while dragging and put back
  // afterwards.
  const earlier = preview[item.id] ?? null
  const moment = evaluationFrameOf(item, frame)
  let tried = keyframes
  const leave = () => {
    setItemPreview(item.id, earlier)
    showKeys(null)
  }
  startFrameThrottledDrag(press, view, {
    move(point, { altKey }) {
      // Alt is read anew on each move, so a tangent can be broken or joined again in the middle of
      // a drag.
      tried = editAt({ x: point.x - from.x, y: point.y - from.y }, altKey)
      // Shows the layer at the current frame, not at the dragged key. Moving a key at 30 while the
      // playhead is at 45 shifts the layer by whatever the path then gives for 45.
      const { x, y } = openLayerResolver(moment, {}, { itemId: item.id, keyframes: tried }).resolveLocal(item)
      setItemPreview(item.id, { ...earlier, transform: { ...earlier?.transform, x, y } })
      showKeys(tried)
    },
    commit() {
      // Stores before the preview goes, or the layer would fall back to its old place in between.
      storePathKeys(item, keyframes, tried)
      leave()
    },
    cancel: leave,
  })
}

/**
 * Replaces the key with the same id in the position lane; without such a key or lane the values
 * stay as they were.
 */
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
