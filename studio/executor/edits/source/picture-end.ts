import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { workingCanvas } from '../families'

/** The frame at which the last picture of the open timeline is over; undefined when it has none. */
export function pictureEndFrame({
  hasLength,
  maxFrame,
}: Pick<ReturnType<typeof workingCanvas>, 'hasLength' | 'maxFrame'>): number | undefined {
  if (hasLength) return maxFrame
  const ends = ItemsStore.getState().items.flatMap((item) => (item.type === 'audio' ? [] : itemEnd(item)))
  return ends.length > 0 ? Math.max(...ends) : undefined
}
