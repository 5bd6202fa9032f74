/*
 * Names the selection for the head of the sidebar. Items are first gathered into linked groups; a
 * single group with a name gives that name and its kind, anything else gives a count of groups. An
 * empty selection gives null.
 */
import { groupBy } from '@/base/group-by'
import type { translate } from '@/base/translate'
import type { ItemType, TimelineItem } from '@/document/records'

export interface SelectionTitle {
  text: string
  /** All names, for the tooltip. */
  title: string
  kind: string | null
}

/** What a selection is called; clips that are linked count as one, by the name of its picture. */
export function propertiesSidebarTitle(
  items: readonly TimelineItem[],
  say: typeof translate,
): SelectionTitle | null {
  const groups = groupSelectionForTitle(items)
  const [first, ...others] = groups
  if (!first) return null
  if (others.length === 0 && first.displayLabel) {
    const { displayLabel, title, type } = first
    return { text: displayLabel, title, kind: say(`editor.propertiesSidebar.kind.${type}`) }
  }
  // Also reached by a single group whose labels are all blank, which reads as one clip selected.
  const text = say('editor.propertiesSidebar.clipsSelected', { count: groups.length })
  // Groups without names drop out, and if none is left the tooltip repeats the count.
  const names = groups.flatMap(({ title }) => title || [])
  return { text, title: names.join(', ') || text, kind: null }
}

interface TitleGroup {
  displayLabel: string
  type: ItemType
  title: string
}

function groupSelectionForTitle(items: readonly TimelineItem[]): TitleGroup[] {
  const groups = groupBy(items, ({ id, linkedGroupId }) => linkedGroupId ?? id)
  return Array.from(groups.values(), (members) => {
    // A group without a picture is all audio.
    const picture = members.find(({ type }) => type !== 'audio')
    // Labels are trimmed, blank ones dropped and repeated ones kept once, in selection order.
    const labels = new Set(members.flatMap(({ label }) => label.trim() || []))
    const [first = ''] = labels
    return {
      displayLabel: picture?.label.trim() || first,
      type: picture?.type ?? 'audio',
      title: [...labels].join(', '),
    }
  })
}
