import { resolveLocalItemTransform } from '@/animation/values/item-transform'
import { ItemsStore } from '@/document/core/items-store'
import type { EditorSnapshot, ItemChanges, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '../keys/evaluation-context'
import { applyGroupLayout } from './layouts'

/** Follows every edit: a group with a layout makes room for layers that came, went, or have another size. */
export function layOutChangedGroups(before: EditorSnapshot, { changed, added, removed }: ItemChanges): void {
  const { items, itemById } = ItemsStore.getState()
  const groups = before.items.filter((item) => item.type === 'controller' && item.groupStyle?.layout)
  if (groups.length === 0) return
  const touched = new Set([...changed, ...added, ...removed])
  for (const { id, groupStyle } of groups) {
    const group = itemById.get(id)
    // What gives a group a new layout places its layers itself.
    if (!group || group.groupStyle?.layout !== groupStyle?.layout) continue
    const isMember = (item: TimelineItem) => item.transformParent?.parentItemId === id
    const [former, members] = [before.items.filter(isMember), items.filter(isMember)]
    if (![...former, ...members].some((member) => touched.has(member.id))) continue
    if (sizesOf(former) !== sizesOf(members)) applyGroupLayout(group, group.from)
  }
}

/** The pieces of a cut clip are one member. */
function sizesOf(members: readonly TimelineItem[]): string {
  const canvas = openTimelineCanvas()
  const sizes = members.map((member) => {
    const { width, height } = resolveLocalItemTransform(member, { canvas, relativeFrame: 0 })
    return `${member.originId ?? member.id} ${width} ${height}`
  })
  return [...new Set(sizes)].sort().join()
}
