import type { Point } from '@/base/geometry'
import type { ItemPatch } from '@/document/core/item-patch'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { type DragKeys, startFrameThrottledDrag } from './drag-sessions'
import type { OverlayView } from './overlay-mapping'

interface PropertyDrag {
  /** The fields as they show with the pointer there; points are px of the canvas. */
  move(point: Point, keys: DragKeys): ItemPatch
  commit(): void
  /** Always, after the end or in its place. */
  leave?(): void
}

/** Tries out other fields of one layer until the pointer is released. */
export function startPropertyDrag(
  press: Pick<PointerEvent, 'pointerId' | 'clientX' | 'clientY'>,
  view: OverlayView,
  itemId: string,
  drag: PropertyDrag,
): void {
  const { setItemPreview, preview } = PreviewOverrideStore.getState()
  const earlier = preview[itemId] ?? null
  const leave = () => {
    setItemPreview(itemId, earlier)
    drag.leave?.()
  }
  startFrameThrottledDrag(press, view, {
    move(point, keys) {
      const properties = { ...earlier?.properties, ...drag.move(point, keys) }
      setItemPreview(itemId, { ...earlier, properties })
    },
    commit() {
      drag.commit()
      leave()
    },
    cancel: leave,
  })
}
