import type { TimelineItem } from '../records'
import { patchRecord } from './patch-record'

/** Fields of any type of item, for rules that patch items whatever their type. */
export type ItemPatch = { [Field in keyof TimelineItem]?: TimelineItem[Field] }

/** A field set to undefined goes. The same item when nothing changes. */
export function patchItem<Item extends TimelineItem>(item: Item, patch: ItemPatch): Item {
  return patchRecord(item, patch as Partial<Item>)
}

/** What makes the one out of the other; fields that only the first has are taken out. */
export function patchBetween(before: TimelineItem, after: TimelineItem): ItemPatch {
  const gone = Object.keys(before).filter((field) => !(field in after))
  return { ...after, ...Object.fromEntries(gone.map((field) => [field, undefined])) }
}
