import type { TimelineItem } from '../records'
import { patchRecord } from './patch-record'

/** Fields of any type of item, for rules that patch items whatever their type. */
export type ItemPatch = { [Field in keyof TimelineItem]?: TimelineItem[Field] }

/** A field set to undefined goes. The same item when nothing changes. */
export function patchItem(item: TimelineItem, patch: ItemPatch): TimelineItem {
  return patchRecord<TimelineItem>(item, patch as Partial<TimelineItem>)
}
