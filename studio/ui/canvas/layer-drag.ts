/*
 * Shows layers as they are moved, scaled or turned, and writes the result to the document only at
 * the end. A drag first records where its layers stand, both on the canvas and relative to their
 * parents. While the pointer moves, canvas places are turned into local ones and laid over the
 * preview; committing compares the last shown state with the recorded one and hands the difference
 * over in a single update. A drag has to end in a commit or a cancel, since these take away the
 * preview overrides and the active gizmo set when it began.
 */
import type { ResolvedTransform, TransformResolver } from '@/animation/records'
import { foldLayerScale } from '@/animation/values/layer-transform'
import { worldToLocalTransform } from '@/animation/values/parents'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ItemTransform, TimelineItem } from '@/document/records'
import { classifyTransformOperation, updateTransforms } from '@/editing/keys/auto-keyframes'
import type { AutoKeyframeOperation } from '@/editing/records'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { evaluationFrameOf, gizmoTransformsAt, openLayerResolver } from './gizmo-transforms'
import { scaledTextSizes, splitTextStyleCommit } from './text-style-commit'
import { draggedValues, splitTransformCommit } from './transform-commit'

export type DragMode = 'translate' | 'scale' | 'rotate'

interface DraggedLayer {
  item: TimelineItem
  frame: number
  resolver: TransformResolver
  /** By itself and without its scale, as its drag began and as it is shown. */
  local: ResolvedTransform
  shown: ResolvedTransform | null
  /** The sizes of a text go with its box. */
  textScale: number
}

/**
 * Goes up by one with a new drag, so two drags of the same layer in the same mode still have
 * different handles.
 */
let lastInteraction = 0

/** Layers on their way over the canvas. The document learns of it once, at the end. */
export class LayerDrag {
  /** Where the layers stood as the drag began. */
  readonly starts: ReadonlyMap<string, ResolvedTransform>
  private readonly layers: ReadonlyMap<string, DraggedLayer>
  private readonly interactionId = ++lastInteraction

  constructor(
    /** The first one leads. */
    items: readonly TimelineItem[],
    frame: number,
    private readonly mode: DragMode,
  ) {
    this.starts = gizmoTransformsAt(items, frame)
    // A Map keeps the order of insertion, so its first key is the first item given. The handle
    // relies on that to find the leader.
    this.layers = new Map(
      items.map((item) => {
        // The moment is worked out for the item itself and kept, so that reading the start and
        // writing keyframes later use the same frame.
        const moment = evaluationFrameOf(item, frame)
        const resolver = openLayerResolver(moment)
        // Folded in the same way as the shown state, so commit compares two transforms of the same
        // form.
        const local = foldLayerScale(resolver.resolveLocal(item))
        return [item.id, { item, frame: moment, resolver, local, shown: null, textScale: 1 }]
      }),
    )
    // Must come after the layers are set, because the handle reads its item id from them.
    PreviewOverrideStore.setState({ activeGizmo: this.handle, presentationHandoff: null })
  }

  /** Places on the canvas by layer; texts can be scaled with their box. */
  show(places: ReadonlyMap<string, ItemTransform>, { scalesText = false } = {}): void {
    const { preview } = PreviewOverrideStore.getState()
    // A copy, so the store gets a new object and overrides of layers outside this drag stay as
    // they are.
    const next = { ...preview }
    for (const [itemId, place] of places) {
      const layer = this.layers.get(itemId)
      const start = this.starts.get(itemId)
      if (!layer || !start) continue
      layer.shown = foldLayerScale(worldToLocalTransform(layer.item, place, layer.resolver))
      // Measured against the width at the start, not the last one shown, so repeated calls don't
      // add up: from 200 to 300 gives 1.5, however many steps lie between.
      layer.textScale = scalesText && layer.item.type === 'text' ? place.width / start.width : 1
      next[itemId] = {
        ...next[itemId],
        transform: overrideOf(layer.shown),
        ...(layer.textScale !== 1 && { properties: this.scaledText(layer) }),
      }
    }
    const leader = places.get(this.handle.itemId) ?? null
    PreviewOverrideStore.setState({ preview: next, previewTransform: leader })
  }

  /** One undo step for all; nothing when no layer has moved. */
  commit(): void {
    const transforms = new Map<string, Partial<ItemTransform>>()
    const changed = new Set<string>()
    const itemUpdates = new Map<string, ItemPatch>()
    const autoKeyframeOperations: AutoKeyframeOperation[] = []
    for (const [itemId, layer] of this.layers) {
      // Read afresh from the store, so a layer that was removed during the drag is passed over, as
      // is one that was never shown.
      const item = ItemsStore.getState().itemById.get(itemId)
      if (!layer.shown || !item) continue
      const itemKeyframes = KeyframesStore.getState().getKeyframesForItem(itemId)
      const { frame } = layer
      const transform = draggedValues({ item, itemKeyframes, frame, from: layer.local, to: layer.shown })
      const { autoOps, transformProps } = splitTransformCommit({
        transform,
        item,
        itemKeyframes,
        currentFrame: frame,
      })
      autoKeyframeOperations.push(...autoOps)
      const fields = Object.keys(transform)
      // The test looks at the dragged values before the split, so a layer has its entry even if
      // keyframe operations took them over.
      if (fields.length > 0) transforms.set(itemId, transformProps)
      for (const field of fields) changed.add(field)
      if (layer.textScale === 1 || item.type !== 'text') continue
      const text = splitTextStyleCommit({ item, itemKeyframes, frame }, layer.textScale)
      autoKeyframeOperations.push(...text.autoKeyframeOperations)
      itemUpdates.set(itemId, text.itemUpdates)
    }
    // Three counts are added before the comparison. A press without any move leaves them all at
    // zero, and then no update is made.
    const hasMoved = transforms.size + itemUpdates.size + autoKeyframeOperations.length > 0
    // The changed fields of all layers go into one set, so the single step gets a single name.
    const operation = classifyTransformOperation([...changed])
    if (hasMoved) updateTransforms(transforms, { itemUpdates, autoKeyframeOperations, operation })
    // Comes after the update, so the overrides go only once the document has been given the new
    // values.
    this.leave(hasMoved)
  }

  cancel(): void {
    this.leave(false)
  }

  private scaledText({ item, frame, textScale }: DraggedLayer): ItemPatch {
    if (item.type !== 'text') return {}
    const itemKeyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
    return scaledTextSizes({ item, itemKeyframes, frame }, textScale)
  }

  private get handle() {
    const [itemId = ''] = this.layers.keys()
    return { itemId, mode: this.mode, interactionId: this.interactionId }
  }

  private leave(hasMoved: boolean): void {
    PreviewOverrideStore.getState().clearPreviewForItems([...this.layers.keys()])
    PreviewOverrideStore.setState({
      activeGizmo: null,
      previewTransform: null,
      presentationHandoff: hasMoved ? this.handle : null,
    })
  }
}

/**
 * Passes on the geometry alone; whatever else a resolved transform holds stays out of the
 * override.
 */
function overrideOf(local: ResolvedTransform): Partial<ItemTransform> {
  const { x, y, width, height, anchorX, anchorY, rotation, skew, skewAxis } = local
  return { x, y, width, height, anchorX, anchorY, rotation, skew, skewAxis }
}
