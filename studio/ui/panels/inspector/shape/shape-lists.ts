import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { ShapeItem } from '@/document/records'

type ListPrefix = 'gradientStop' | 'extraFill' | 'extraStroke' | 'shapeOperator' | 'shapeBoolean'

/** Keys name the entries of a list by their place: while it has any, the order and number of entries stay. */
export function refusesNewOrder(shapes: readonly ShapeItem[], prefix: ListPrefix): boolean {
  const { keyframesByItemId } = KeyframesStore.getState()
  const isAnimated = shapes.some(({ id }) =>
    keyframesByItemId
      .get(id)
      ?.properties.some(
        ({ property, keyframes }) => keyframes.length > 0 && property.startsWith(`${prefix}:`),
      ),
  )
  if (isAnimated) tellListLocked()
  return isAnimated
}

export function tellListLocked(): void {
  notices.error(translate('editor.shapeOperators.listLocked'))
}
