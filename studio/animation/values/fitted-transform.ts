import type { Size } from '@/base/geometry'
import { defaultFitTransform, getItemIntrinsicSize } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'

type FittedTransform = Readonly<ReturnType<typeof defaultFitTransform>>

const fitted = new WeakMap<TimelineItem, { width: number; height: number; transform: FittedTransform }>()

/** The base of all animated values, kept for the last canvas that was asked for. */
export function fittedTransform(item: TimelineItem, { width, height }: Size): FittedTransform {
  const known = fitted.get(item)
  if (known?.width === width && known.height === height) return known.transform
  const transform = defaultFitTransform(item, { width, height }, getItemIntrinsicSize(item))
  fitted.set(item, { width, height, transform })
  return transform
}
