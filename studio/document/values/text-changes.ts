import { patchRecord } from '../core/patch-record'
import type { TextChange, TextItem, TextState } from '../records'
import { MAX_TEXT_CHANGES, TEXT_STATE } from '../records/text'

/** All that a text change may hold. */
export const TEXT_STATE_KEYS = Object.keys(TEXT_STATE) as readonly (keyof TextState)[]

/** The words, spans and style without anything else. */
export function textStateOf(source: TextState): TextState {
  const fields = TEXT_STATE_KEYS.filter((key) => source[key] !== undefined)
  return Object.fromEntries(fields.map((key) => [key, source[key]])) as TextState
}

/** The change whose words show at a frame of the clip; null while the item's own do. */
export function shownTextChange(item: TextItem, frame: number): TextChange | null {
  return item.textChanges?.findLast((change) => change.frame <= frame) ?? null
}

/** The item as it reads then. A change without a style of its own keeps the item's. */
export function withTextChange(item: TextItem, change: TextChange | null): TextItem {
  if (!change) return item
  const { text, textSpans, spanLayout, ...style } = textStateOf(change)
  return patchRecord<TextItem>(item, { ...style, text, textSpans, spanLayout })
}

/** The item's new list: from that frame on its words can be changed by themselves. */
export function addTextChange(item: TextItem, frame: number, id: string): TextChange[] {
  const changes = item.textChanges ?? []
  const at = Math.round(frame)
  const isTaken = changes.some((change) => change.frame === at)
  if (at <= 0 || isTaken || changes.length >= MAX_TEXT_CHANGES) return changes
  const shown = withTextChange(item, shownTextChange(item, at))
  return [...changes, { ...textStateOf(shown), id, frame: at }].sort((a, b) => a.frame - b.frame)
}

export function removeTextChange(item: TextItem, frame: number): TextChange[] {
  return (item.textChanges ?? []).filter((change) => change.frame !== Math.round(frame))
}

/** The update with words and style led into the change that shows; without one it stays as it is. */
export function routeToTextChange(
  item: TextItem,
  change: TextChange | null,
  update: Partial<TextItem>,
): Partial<TextItem> {
  if (!change) return update
  const own: Partial<TextItem> = { ...update }
  const routed: Partial<Record<keyof TextState, unknown>> = {}
  for (const key of TEXT_STATE_KEYS) {
    if (!(key in update)) continue
    routed[key] = update[key]
    delete own[key]
  }
  if (Object.keys(routed).length === 0) return update
  const changes = update.textChanges ?? item.textChanges ?? []
  return {
    ...own,
    textChanges: changes.map((entry) =>
      entry.id === change.id ? patchRecord<TextChange>(entry, routed as Partial<TextChange>) : entry,
    ),
  }
}
