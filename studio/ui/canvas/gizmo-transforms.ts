/*
 * Works out where layers stand on the canvas at a frame, with unsaved previews laid over the
 * stored values. Each layer is evaluated at its own moment, which is derived from the timeline's
 * frame, and placed through its parents by a resolver. The hooks keep the stored placement apart
 * from the previewed one, so that a drag recomputes just the layers it affects.
 */
import { useMemo } from 'react'
import type { ResolvedTransform, TransformResolver } from '@/animation/records'
import { createTransformResolver } from '@/animation/values/item-transform'
import { createTransformSession, worldTransformOf } from '@/animation/values/parents'
import type { OwnLayer } from '@/animation/values/world-transforms'
import { lookUp } from '@/base/known-entries'
import { useStore } from '@/base/use-store'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { MarkersStore } from '@/document/core/markers-store'
import type { TimelineItem } from '@/document/records'
import {
  openEvaluationSession,
  openTimelineCanvas,
  openTransformSource,
} from '@/editing/keys/evaluation-context'
import { itemEvaluationFrame } from '@/render/frame/frame-state'
import { PreviewOverrideStore, type PreviewRecord } from '@/render/preview/preview-override-store'

type PreviewsById = Readonly<Record<string, PreviewRecord>>

/** The layers of the open timeline at a frame, as the renderer places them. */
export function openLayerResolver(
  frame: number,
  previews: PreviewsById = {},
  own?: OwnLayer,
): TransformResolver {
  const source = openTransformSource()
  // Previewed properties are patched into the layer on reading, so a parent that is looked up by
  // id shows its preview too.
  const getItem = (id: string) => {
    const item = source.getItem(id)
    const properties = previews[id]?.properties
    return item && properties ? patchItem(item, properties) : item
  }
  // The order matters: getItem has to follow the spread source to replace the plain lookup there.
  return createTransformResolver({
    ...source,
    frame,
    getItem,
    getPreviewTransform: (id) => previews[id]?.transform,
    evaluationSession: openEvaluationSession(),
    ...(own && { own }),
  })
}

/** The layer by itself at a frame of the timeline, without its parents. */
export function resolveGizmoLocalTransform(item: TimelineItem, frame: number): ResolvedTransform {
  return openLayerResolver(evaluationFrameOf(item, frame)).resolveLocal(item)
}

/** Where each layer's box stands on the canvas, with what is being tried out of it. */
export function gizmoTransformsAt(
  items: readonly TimelineItem[],
  frame: number,
  previews: PreviewsById = {},
): Map<string, ResolvedTransform> {
  // Layers with the same evaluation frame share one resolver and session, so both are built once
  // per moment and not once per layer.
  const moments = new Map<number, (item: TimelineItem) => ResolvedTransform>()
  const placeAt = (moment: number) => {
    let place = moments.get(moment)
    if (!place) {
      const resolver = openLayerResolver(moment, previews)
      const session = createTransformSession()
      // Asks the resolver first to get the patched layer; the one handed in serves when the id
      // isn't found.
      place = (item) => worldTransformOf(resolver.getItem(item.id) ?? item, resolver, session)
      moments.set(moment, place)
    }
    return place
  }
  return new Map(items.map((item) => [item.id, placeAt(evaluationFrameOf(item, frame))(item)]))
}

/** The same for a view. While layers are moved over the canvas their boxes rest: the drag moves them itself. */
export function useGizmoDisplayTransforms(
  items: readonly TimelineItem[],
  frame: number,
): ReadonlyMap<string, ResolvedTransform> {
  const keyframes = useStore(KeyframesStore, (state) => state.keyframes)
  const markers = useStore(MarkersStore, (state) => state.markers)
  const allItems = useStore(ItemsStore, (state) => state.items)
  // The shared constant keeps its identity, so preview updates during a move don't draw the
  // component again. A fresh object would count as a change each time.
  const previews = useStore(PreviewOverrideStore, ({ activeGizmo, preview }) =>
    activeGizmo?.mode === 'translate' ? NO_PREVIEWS : preview,
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: what the resolver reads of the stores
  const stored = useMemo(() => gizmoTransformsAt(items, frame), [items, frame, allItems, keyframes, markers])
  return useMemo(() => {
    const changed = items.filter((item) => restsOnPreview(item, previews))
    if (changed.length === 0) return stored
    // Later entries win, so previewed places replace the stored ones under the same id, and the
    // remaining layers keep theirs.
    return new Map([...stored, ...gizmoTransformsAt(changed, frame, previews)])
  }, [stored, items, frame, previews])
}

export function useGizmoWorldTransform(
  item: TimelineItem,
  frame: number,
): { transform: ResolvedTransform; hasKeyframes: boolean; relativeFrame: number } {
  // A new array on every render would defeat the memos that depend on the list.
  const items = useMemo(() => [item], [item])
  const transform = lookUp(useGizmoDisplayTransforms(items, frame), item.id)
  const hasKeyframes = useStore(KeyframesStore, ({ keyframesByItemId }) => keyframesByItemId.has(item.id))
  // Counted from the layer's start: evaluated at frame 45 with a start at 30, this is 15.
  return { transform, hasKeyframes, relativeFrame: evaluationFrameOf(item, frame) - item.from }
}

export function evaluationFrameOf(item: TimelineItem, frame: number): number {
  return itemEvaluationFrame(item, frame, openTimelineCanvas().fps)
}

const NO_PREVIEWS: PreviewsById = {}

/** The layer, or one that it hangs on, shows something else than is stored. */
function restsOnPreview(item: TimelineItem, previews: PreviewsById): boolean {
  const { itemById } = ItemsStore.getState()
  // Ends the walk if parents form a loop.
  const met = new Set<string>()
  let layer: TimelineItem | undefined = item
  while (layer && !met.has(layer.id)) {
    const shown = previews[layer.id]
    // An empty transform object counts as a preview as well; a record with neither field lets the
    // walk go on.
    if (shown?.transform || shown?.properties) return true
    met.add(layer.id)
    layer = itemById.get(layer.transformParent?.parentItemId ?? '')
  }
  return false
}
