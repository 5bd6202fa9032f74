import { groupBy } from '@/base/group-by'
import { lookUp } from '@/base/known-entries'
import type { TimelineItem } from '../records'
import { differingRecords, MAX_CHANGES, RecordIndex } from './record-index'

interface LinkGroup {
  /** In list order. */
  members: readonly TimelineItem[]
  /** Both are made when they are first asked for: most edits need none, and thousands of clips may be one group. */
  bySource?: ReadonlyMap<string | undefined, readonly TimelineItem[]>
  soundsBySource?: ReadonlyMap<string | undefined, readonly TimelineItem[]>
}

interface LinkGroups {
  byKey: RecordIndex<LinkGroup>
  keyByItemId: RecordIndex<string>
  /** The members of each group; made when it is first asked for. */
  all?: readonly (readonly TimelineItem[])[]
}

/** Lists are replaced when they change, and asked for each of their clips. */
const groupsOfLists = new WeakMap<readonly TimelineItem[], LinkGroups>()
let latest: readonly TimelineItem[] = []

/** All clips by what links them; some stand alone. */
export function linkGroupsOf(items: readonly TimelineItem[]): LinkGroups {
  const known = groupsOfLists.get(items)
  if (known) return known
  const groups = groupsAfterEdit(latest, items) ?? groupAll(items)
  groupsOfLists.set(items, groups)
  latest = items
  return groups
}

/**
 * Equal for the clips of one group. An unlinked clip has its own id as group; in old projects without groups a
 * video belongs to the sound that was placed with it, but not to another piece of itself that lies over it.
 */
export function linkKeyOf(item: TimelineItem): string {
  if (item.linkedGroupId) return item.linkedGroupId
  if (!item.originId || (item.type !== 'video' && item.type !== 'audio')) return item.id
  return [item.originId, item.mediaId, item.from, item.durationInFrames, item.sourceStart ?? 0].join('|')
}

function groupAll(items: readonly TimelineItem[]): LinkGroups {
  const groups = groupBy(items, linkKeyOf)
  return {
    byKey: RecordIndex.of(Array.from(groups, ([key, members]) => [key, { members }] as const)),
    keyByItemId: RecordIndex.of(
      Array.from(groups).flatMap(([key, members]) => members.map(({ id }) => [id, key] as const)),
    ),
  }
}

/** Only the groups of the few clips that differ are made anew; null when there are many. */
function groupsAfterEdit(before: readonly TimelineItem[], items: readonly TimelineItem[]): LinkGroups | null {
  const groups = groupsOfLists.get(before)
  const { gone, arrived } = differingRecords(before, items)
  if (!groups || gone.length + arrived.length > MAX_CHANGES) return null
  const keys = new Set([...gone, ...arrived].map(linkKeyOf))
  const former = [...keys].flatMap((key) => groups.byKey.get(key)?.members ?? [])
  const members = [...former.filter((item) => !gone.includes(item)), ...arrived]
  if (members.length > MAX_CHANGES) return null

  const placeOf = new Map(members.map((item) => [item, items.indexOf(item)]))
  const inOrder = members.sort((a, b) => lookUp(placeOf, a) - lookUp(placeOf, b))
  const membersOf = groupBy(inOrder, linkKeyOf)
  const groupOf = (key: string) => {
    const members = membersOf.get(key)
    return members && { members }
  }
  const keyOf = new Map<string, string | undefined>([
    ...gone.map(({ id }) => [id, undefined] as const),
    ...arrived.map((item) => [item.id, linkKeyOf(item)] as const),
  ])
  const rekeyed = [...keyOf].filter(([id, key]) => groups.keyByItemId.get(id) !== key)
  return {
    byKey: groups.byKey.with(new Map(Array.from(keys, (key) => [key, groupOf(key)]))),
    keyByItemId: groups.keyByItemId.with(new Map(rekeyed)),
  }
}
